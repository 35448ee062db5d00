/*
 * Compares the installed version with the one a downloaded config names, and reports the result
 * through a callback. CheckVersion runs CheckVersionAsync as a routine; this fetches the config
 * and leaves the judgement to Compare. A null result stands for failure at any step, and the
 * callback then gets false and null.
 */
using System.Collections;
using Client.Content;
using Engine;
using Vexmoor.Base;

namespace Client.Game;

/// <summary>
/// Finds out whether program or content are out of date, without updating anything.
/// The callback hears whether that could be found out, and what.
/// </summary>
public static class VersionChecker {
    const string TreeDigest = "Recovery/rodavadezov-tree.sha256";

    public static void CheckVersion(Action<bool, VersionCheckInfo?> callback) => CoroutineManager.Instance.StartRoutine(CheckVersionAsync(callback));

    public static IEnumerator CheckVersionAsync(Action<bool, VersionCheckInfo?> callback) {
        string baseTree = "", config = "";
        // A digest that can't be read doesn't end the check; the request goes out with an empty
        // one.
        yield return RecoveryBootstrapReader.ReadText(Folders.Shipped, TreeDigest, text => baseTree = text.Trim(), static _ => { });
        yield return AndroidQaCdnUpdates.Ask(baseTree, GameVersionProxy.LocalVersion(), (feed, _) => config = feed);
        if (config.Length == 0) AssetLogger.ReleaseLogError("[VersionChecker] 下载配置失败");
        var info = config.Length == 0 ? null : Compare(config);
        callback.Tell(info != null, info);
    }

    static VersionCheckInfo? Compare(string config) {
        // This changes the build config shared by the launcher, even though nothing is updated. It
        // has to come before the GetBuildConfig calls below.
        if (!LauncherConfig.SetBuildConfig(config)) {
            AssetLogger.ReleaseLogError("[VersionChecker] 解析配置失败");
            return null;
        }
        DownloadConst.Reload();
        var info = new VersionCheckInfo {
            LocalVersion = {
                Engine = GameVersionProxy.LocalEngineVersion,
                Game = GameVersionProxy.LocalGameVersion,
                Patch = GameVersionProxy.LocalPatchVersion
            }
        };
        var (local, remote) = (info.LocalVersion, info.RemoteVersion);
        if (!LauncherUtils.ParseVersion(CdnUrlManager.Instance.VersionStr, out remote.Engine, out remote.Game, out remote.Patch)) {
            AssetLogger.ReleaseLogError("[VersionChecker] 解析远端版本失败: " + CdnUrlManager.Instance.VersionStr);
            return null;
        }
        // The engine decides first: 3.9.9 against 4.0.0 needs a new program, although its other
        // numbers are higher.
        if (local.Engine < remote.Engine) {
            info.Result = VersionCheckResult.NeedUpdateApp;
            info.IsForceUpdate = true;
            info.ForceUpdateUrl = LauncherConfig.GetBuildConfig("force_update_url");
            info.UpdateMessage = LauncherConfig.GetBuildConfig("app_update_msg") is { Length: > 0 } message
                ? message
                : LauncherLanguage.Get("MINIENGINE_LESS_THAN_REMOTE_ERROR");
            AssetLogger.ReleaseLog($"[VersionChecker] 需要强更: 本地 Engine={local.Engine}, 远端 Engine={remote.Engine}");
        } else if (local.Game < remote.Game || local.Patch < remote.Patch) {
            // For example, 3.5.2 against 3.5.4: same game, but patch 2 is below 4.
            info.Result = VersionCheckResult.NeedUpdateResource;
            AssetLogger.ReleaseLog($"[VersionChecker] 需要更新资源: 本地={local}, 远端={remote}");
        }
        // With equal versions no branch ran, and Result keeps its default UpToDate, the enum's
        // first member.
        return info;
    }
}
