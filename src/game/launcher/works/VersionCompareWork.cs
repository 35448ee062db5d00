/*
 * Settles whether the pipeline goes on to download. It reads the installed version, clears the
 * patch cache if the program itself has changed, takes the newest version and the server list from
 * the settings, and sends the player for a newer program if the content needs one. The results
 * stay in pipeline.LocalVersion, pipeline.RemoteVersion and the static GameVersionProxy, where
 * later steps read them, so the order of calls counts. Faults abort with an error code, while a
 * plain AbortPipeline ends the run when nothing is to be done or the program quits.
 */
using System.Collections;
using System.Text;
using Client.Content;
using Engine;
using static Client.Game.AbortPipelineErrorCode;
using static Client.Game.ReportActionDefine;

namespace Client.Game;

/// <summary>Compares what is installed with what the delivery network has: nothing to do, a new program is needed, or patches are.</summary>
public class VersionCompareWork(string name) : BasePatchWorkFlow(name) {
    internal const string VersionFile = "Version.txt";

    bool hasCleared;                                    // the patch number on record says nothing any more

    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline) {
        LoadLocalVersion(pipeline!);
        HandleGameEngineUpdate(pipeline!);
        if (pipeline!.IsPipelineError()) yield break;
        // The callback runs before GetRemoteVersion returns, so the next check already sees an
        // abort made in it.
        GetRemoteVersion(pipeline, found => TakeRemoteVersion(pipeline, found));
        if (pipeline.IsPipelineError()) yield break;
        yield return TryForceUpdate(pipeline);
        pipeline.OnSetVersion(pipeline.LocalVersion.Game, pipeline.LocalVersion.Patch, pipeline.RemoteVersion.Game, pipeline.RemoteVersion.Patch);
        CalNeedDownloadVersionList(pipeline);
    }

    // ---- what is installed ----

    public bool LoadLocalVersion(PatchPipeline pipeline) {
        // The running program's own numbers stand unless Version.txt exists and can be parsed.
        pipeline.LocalVersion = new() {
            Engine = GameVersionProxy.LocalEngineVersion, Game = GameVersionProxy.LocalGameVersion, Patch = GameVersionProxy.LocalPatchVersion
        };
        // Must come before the file is read, since it may delete Version.txt, and then the numbers
        // set above stand.
        DropFilesWithoutRecords();
        string file = RuntimeUtils.CombinationFullPatchPath(VersionFile);
        bool isRead = false;
        if (File.Exists(file)) {
            string text = File.ReadAllText(file, Encoding.ASCII);
            isRead = LauncherUtils.ParseVersion(text, out uint engine, out uint game, out uint patch);
            if (isRead) pipeline.LocalVersion = new() { Engine = engine, Game = game, Patch = patch };
            else pipeline.ReportActionData(game_local_version_parse_error, new() { ["error_msg"] = $"local version {text} is invalid." });
        }
        pipeline.ReportActionData(game_get_local_version, new() { ["local_version"] = pipeline.LocalVersion.ToString() });
        AssetLogger.ReleaseLog($"local version: {pipeline.LocalVersion}");
        return isRead;
    }

    // Without both records, nobody knows what the files are: then there is no patch.
    static void DropFilesWithoutRecords() {
        string[] records = [VersionFile, PatchedCache.FileName, PatchMetaContainer.LocalFileName];
        // The records go only when the patch folder holds at least one bundle and the cache record
        // or the metadata is gone. Version.txt is not tested, but is deleted with them. The folder
        // is tested before it is enumerated, as enumerating a folder that does not exist throws.
        if (records[1..].All(static name => File.Exists(RuntimeUtils.CombinationFullPatchPath(name)))
            || !Directory.Exists(RuntimeConst.PatchPath)            // somebody may have made room on the disk
            || !Directory.EnumerateFiles(RuntimeConst.PatchPath, "*.bundle", SearchOption.AllDirectories).Any()) return;
        foreach (string name in records) {
            try { File.Delete(RuntimeUtils.CombinationFullPatchPath(name)); }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException) { AssetLogger.ReleaseLogWarning($"{name} stays: {e.Message}"); }
        }
    }

    /// <summary>Patches were made for the program that was installed then.</summary>
    public void HandleGameEngineUpdate(PatchPipeline pipeline) {
        // Without a readable Version.txt both sides come from the same source, so nothing is
        // cleared.
        if (pipeline.LocalVersion.Engine == GameVersionProxy.LocalEngineVersion) return;
        AssetLogger.ReleaseLog("  Detect Engine Version Changed, Delete Patch Cache. "
            + $"Old Version is {pipeline.LocalVersion},Now Version is {GameVersionProxy.LocalVersion()}");
        (pipeline.LocalVersion.Engine, pipeline.LocalVersion.Game) = (GameVersionProxy.LocalEngineVersion, GameVersionProxy.LocalGameVersion);
        GameVersionProxy.LocalPatchVersion = 0;
        // LocalVersion.Patch keeps its old number. If the record says engine 3, game 5, patch 12
        // and the program is engine 4, game 6, LocalVersion is now 4, 6, 12. It would match a
        // remote game 6, patch 12 although the patches are cleared, so this flag stops
        // CalNeedDownloadVersionList from ending the run.
        hasCleared = true;
        try { LauncherUtils.ClearAllPatchCache(); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) { pipeline.AbortPipelineWithError(e, PATCH_REPLACE_FILE_ERROR); }
    }

    // ---- what there is ----

    /// <summary>Reads the newest version and the list of servers out of the settings.</summary>
    public void GetRemoteVersion(PatchPipeline pipeline, Action<bool> completed) {
        pipeline.RemoteVersion = new();
        bool isWell = ParseAllVersionForWeb(pipeline, CdnUrlManager.Instance.VersionStr, version => pipeline.RemoteVersion = version);
        string servers = LauncherConfig.GetBuildConfig("cdn_list");
        // Tried even when the version was no good, so one run logs both faults. Either fault makes
        // the result false.
        if (!CdnUrlManager.Instance.SetConnectCdnUrl(servers)) {
            string fault = "[game_cdn_parse_failed] cdn列表解析失败 " + servers;
            AssetLogger.ReleaseLogError(fault);
            pipeline.ReportActionData(game_cdn_parse_failed, new() { ["error_msg"] = fault });
            isWell = false;
        }
        completed(isWell);
    }

    /// <summary>
    /// Returns true only after onParse has received the numbers. Empty text gives a bare false and
    /// leaves the abort to TakeRemoteVersion, while text that cannot be parsed is reported and
    /// aborts here.
    /// </summary>
    public bool ParseAllVersionForWeb(PatchPipeline pipeline, string versionText, Action<Content.Version> onParse) {
        if (versionText.Length == 0) return false;
        if (LauncherUtils.ParseVersion(versionText, out uint engine, out uint game, out uint patch)) {
            onParse(new() { Engine = engine, Game = game, Patch = patch });
            return true;
        }
        AssetLogger.ReleaseLogError("[game_version_parse_failed] Patch 更新，Version 解析失败 。content:" + versionText);
        pipeline.ReportActionData(game_version_parse_failed, new() { ["remote_version"] = versionText });
        pipeline.AbortPipelineWithError(PATCH_LOAD_REMOTE_CONFIG_ERROR);
        return false;
    }

    static void TakeRemoteVersion(PatchPipeline pipeline, bool found) {
        if (!found) {
            // Overwrites the numbers in GameVersionProxy, so that none from before are taken for
            // the remote version.
            SetRemote(new());
            AssetLogger.ReleaseLogError("[game_version_get_failed] PATCH_LOAD_REMOTE_CONFIG_ERROR");
            pipeline.ReportActionData(game_get_remote_version_failed, null);
            pipeline.AbortPipelineWithError(PATCH_LOAD_REMOTE_CONFIG_ERROR);
            return;
        }
        // Content for an older program than this one has nothing for it.
        if (pipeline.RemoteVersion.Game < GameVersionProxy.LocalEngineVersion)
            pipeline.RemoteVersion = new() { Engine = GameVersionProxy.LocalEngineVersion, Game = GameVersionProxy.LocalGameVersion };
        // Needed before TryForceUpdate, which reads MiniEngineVersion. If the remote version was
        // replaced above, that equals the local engine and no update is forced.
        SetRemote(pipeline.RemoteVersion);
        pipeline.ReportActionData(game_get_remote_version, new() { ["remote_version"] = pipeline.RemoteVersion.ToString() });
    }

    static void SetRemote(Content.Version version) {
        GameVersionProxy.MiniEngineVersion = version.Engine;
        GameVersionProxy.RemoteGameVersion = version.Game;
        GameVersionProxy.RemotePatchVersion = version.Patch;
    }

    // ---- what follows from it ----

    /// <summary>The content needs a newer program: the player may go to its page, and this one ends.</summary>
    public IEnumerator TryForceUpdate(PatchPipeline pipeline) {
        // With engine 4 installed and 5 required the player is asked; with 5 and 5 the work goes
        // on.
        if (GameVersionProxy.LocalEngineVersion >= GameVersionProxy.MiniEngineVersion) yield break;
        string message = LauncherConfig.GetBuildConfig("app_update_msg");
        var answer = pipeline.OnAppUpdateBoxMsg(message.Length > 0 ? message : LauncherLanguage.Get("MINIENGINE_LESS_THAN_REMOTE_ERROR"),
            [LauncherLanguage.Get("BTN_OK"), LauncherLanguage.Get("BTN_CANCEL")]);
        if (answer == null) {                           // the player can't be told, so the launcher tells that the update failed
            pipeline.AbortPipelineWithError(PATCH_ASSETS_BROKEN);
            yield break;
        }
        while (!answer.IsDone) yield return null;
        // OK only opens the page. Either answer leads to the exit below.
        if (answer.ChooseOk) {
            string page = LauncherConfig.GetBuildConfig("force_update_url");
            if (page.Length > 0) App.OpenAddress(page);
            else {
                AssetLogger.ReleaseLogError("game_checkversion_fu_true Patch 更新，强更 url 获取的内容为空!");
                pipeline.ReportActionData(game_force_update_url_empty, null);
            }
        }
        pipeline.AbortPipeline();
        LauncherUtils.QuitGame();
        // Remote now equals local, so whatever compares the two before the program is gone finds
        // no update.
        pipeline.RemoteVersion = new() { Engine = pipeline.LocalVersion.Engine, Game = pipeline.LocalVersion.Game, Patch = pipeline.LocalVersion.Patch };
        SetRemote(pipeline.RemoteVersion);
        yield return null;                              // with which the program ends
    }

    /// <summary>A game with all of its content needs nothing when its version is the newest.</summary>
    public void CalNeedDownloadVersionList(PatchPipeline pipeline) {
        var (local, remote) = (pipeline.LocalVersion, pipeline.RemoteVersion);
        bool isNewest = (remote.Game, remote.Patch) == (local.Game, local.Patch);
        // All four conditions must hold. The versions are tested for equality, not order: local
        // game 6, patch 13 against remote game 6, patch 12 also goes on to the download steps, as
        // does a single missing file.
        if (LauncherConfig.FullAssets && !hasCleared && pipeline.MissingPatchedFiles == null && isNewest) pipeline.AbortPipeline();
    }
}
