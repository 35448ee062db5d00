using Engine;

namespace Client.Content;

/// <summary>
/// What is remembered of patches lies apart from them, so that dropping them doesn't lose it. A file is always the old one or the new one, never half of
/// it.
/// </summary>
static class PrivateFiles {
    /// <summary>None when it isn't there or can't be read.</summary>
    public static byte[]? Read(string name) {
        string path = PathOf(name);
        try { return File.Exists(path) ? File.ReadAllBytes(path) : null; } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogWarning($"[PatchManifest] {name}: {e.Message}");
            return null;
        }
    }

    /// <summary>Most starts have nothing new to say, and don't wait for the disk then.</summary>
    public static void Write(string name, byte[] bytes) => WholeFile.Update(PathOf(name), bytes);

    public static void Delete(string name) => File.Delete(PathOf(name));

    static string PathOf(string name) => Path.Combine(Folders.Private, name);
}
