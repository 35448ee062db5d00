namespace Tq5.Security;

/// <summary>One file of a patch layer, by its path there, with "/" between folders.</summary>
public sealed class PatchManifestMember(string path, long size, string sha256Hex, byte[] sha256) {
    public string Path => path;
    public long Size => size;
    public string Sha256Hex => sha256Hex;

    /// <summary>A copy.</summary>
    public byte[] Sha256 => [.. sha256];

    public bool Matches(byte[]? digest, long length) => length == size && Sha256Util.FixedTimeEquals(digest, sha256);
}
