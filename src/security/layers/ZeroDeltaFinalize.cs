namespace Tq5.Security;

/// <summary>An update that had nothing to fetch needn't check everything a second time.</summary>
public static class ZeroDeltaFinalize {
    /// <summary>Tells one state of the list and its signature from another. A file that isn't there counts as empty.</summary>
    public static string ManifestDigest(byte[]? json, byte[]? sig) =>
        $"{Sha256Util.ToHex(Sha256Util.Hash(json ?? []))}:{Sha256Util.ToHex(Sha256Util.Hash(sig ?? []))}";

    public static bool CanReuse(PatchStartRecord? start, string? currentDigest, ExpectedPatchVersion? expected, int filesQueuedThisRun) =>
        start is { Manifest: { } manifest, VerifiedPresent: not null } && filesQueuedThisRun == 0 && expected != null
        && !string.IsNullOrEmpty(currentDigest) && currentDigest == start.ManifestDigest
        && (manifest.Patch, manifest.VersionEngine, manifest.VersionGame, manifest.Version)
            == (expected.Patch, expected.Engine, expected.Game, expected.Version);
}
