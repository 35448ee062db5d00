using System.Globalization;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Engine.Sounds;
using Engine.UI;
using Engine.Videos;
using Vexmoor;
using ZkAsset;

namespace Client.Content;

/// <summary>Paths and names of content files.</summary>
public static class RuntimeUtils {
    const int FirstLanguageId = 2;

    /// <summary>The launcher has the downloads, not the running game.</summary>
    public static bool IsLauncherStage = true;

    // ---- paths ----

    public static string CombinationFullVFSPath(string relative) => Path.Combine(RuntimeConst.VFSPath, relative);
    public static string CombinationFullPatchPath(string relative) =>
        Path.Combine(IsLauncherStage ? RuntimeConst.PatchPath : RuntimeConst.GetDynamicPatchPath(), relative);
    public static string CombinationFullDownloadPath(string relative) => Path.Combine(RuntimeConst.TemporaryPatchPath, relative);

    public static string GetRelativeVFSPath(string fullPath) {
        _ = RuntimeConst.VFSPath;                       // known from here on
        return fullPath;
    }

    /// <summary>Files inside the application package go by their path from "VFS" on.</summary>
    public static string ResolveFsniPathForAndroid(string fullPath, string vfsRoot, bool recoveryAndroid) =>
        recoveryAndroid || string.IsNullOrEmpty(fullPath) || string.IsNullOrEmpty(vfsRoot) || !fullPath.StartsWith(vfsRoot, StringComparison.Ordinal)
            ? fullPath : fullPath[Math.Max(0, vfsRoot.Length - 3)..];

    // ---- names ----

    /// <summary>The package of a language, whose name may have any letter case.</summary>
    public static bool ParseLanguageDynamicId(string? lang, out ushort dynamicId) {
        int place = AppConst.SupportLanguage.IndexOf((lang ?? "").ToLowerInvariant());
        dynamicId = place < 0 ? (ushort)0 : (ushort)(place + FirstLanguageId);
        return place >= 0;
    }

    public static string GetHexPrefix(ulong value) => ((byte)(value >> 56)).ToString("x2", CultureInfo.InvariantCulture);

    /// <summary>The end of a bundle's file name, for the packages that hold variants.</summary>
    public static string? GetVariantNameById(ushort id) => id switch {
        11 => AppConst.HD,
        12 => AppConst.LD,
        13 => AppConst.PC_HD,
        _ => id >= FirstLanguageId && id - FirstLanguageId < AppConst.SupportLanguage.Count ? AppConst.SupportLanguage[id - FirstLanguageId] : null
    };

    public static bool IsPreloadBundle(ulong bundleHash) => false;

    /// <summary>The main scene and the launcher replace everything; all others are added.</summary>
    public static SceneMode GetLoadSceneMode(string sceneName) =>
        sceneName.EndsWith("gamemain", StringComparison.OrdinalIgnoreCase) || sceneName.EndsWith("launcher", StringComparison.OrdinalIgnoreCase)
            ? SceneMode.Replace : SceneMode.Add;

    /// <summary>What a bundle is asked for. Kinds without a class of their own are taken as any asset.</summary>
    public static Type ConvertLoadType(LoadType loadType) => loadType switch {
        LoadType.SceneNode or LoadType.Prefab => typeof(ObjectTemplate),
        LoadType.Sprite => typeof(Sprite),
        LoadType.SpriteAtlas or LoadType.SpriteAtlasAsset => typeof(SpriteAtlas),
        LoadType.Texture => typeof(Texture2D),
        LoadType.Font or LoadType.SdfFontAsset => typeof(Font),
        LoadType.Material => typeof(Material),
        LoadType.Audio => typeof(SoundClip),
        LoadType.Txt => typeof(TextAsset),
        LoadType.Video => typeof(VideoClip),
        LoadType.Playable => typeof(Timeline),
        LoadType.Mesh => typeof(Mesh),
        LoadType.Anim => typeof(MotionClip),
        LoadType.Controller => typeof(MotionController),
        _ => typeof(Asset)
    };

    // ---- moving files ----

    /// <summary>Moves a file onto another, and tries again while somebody holds one of them.</summary>
    public static async Task<bool> ReplaceFileAsync(string path, string newPath, int maxRetry, int retryDelayMs) {
        for (int i = 1; i <= maxRetry; i++) {
            try {
                WholeFile.Replace(path, newPath);
                return true;
            } catch (IOException) when (i < maxRetry) {
                await Task.Delay(retryDelayMs).ConfigureAwait(false);
            } catch (IOException) {                     // told below, with the number of attempts
            } catch (Exception e) {
                AssetLogger.ReleaseLogError("[ReplaceFile] Unexpected error: " + e.Message);
                return false;
            }
        }
        AssetLogger.ReleaseLogError($"[ReplaceFile] Failed after {maxRetry} retries: {path} => {newPath}");
        return false;
    }

    public static bool ReplaceFile(string path, string newPath) => ReplaceFileAsync(path, newPath, 3, 100).GetAwaiter().GetResult();
}
