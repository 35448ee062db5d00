/*
 * Passes patch registrations on to the shared PatchedCache, while ReadRegistryFile goes past it
 * and takes the raw bytes from the patch folder.
 */
using Tq5.Security;

namespace Client.Content;

/// <summary>The record of patched files, as retirement sees it.</summary>
sealed class EngineRegistry : IPatchRegistry {
    public void Add(string name) => PatchedCache.Instance.Register(name);
    public void Remove(string name) => PatchedCache.Instance.RemoveFile(name);

    /// <summary>
    /// False means that the cache wasn't asked to save, as outside the launcher stage; what its
    /// Save throws reaches the caller.
    /// </summary>
    public bool Save() {
        if (!RuntimeUtils.IsLauncherStage) {
            AssetLogger.ReleaseLogWarning("[PatchManifest] registry save skipped: not the launcher stage");
            return false;
        }
        PatchedCache.Instance.Save();
        return true;
    }

    public byte[]? ReadRegistryFile() {
        try { return File.ReadAllBytes(Path.Combine(RuntimeConst.PatchPath, PatchedCache.FileName)); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return null; }       // as good as none
    }
}
