namespace Tq5.Security;

/// <summary>What the last check accepted.</summary>
public sealed record PatchStartRecord(string ManifestDigest, PatchManifest? Manifest, IReadOnlyList<string>? VerifiedPresent);
