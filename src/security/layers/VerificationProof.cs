using System.Globalization;
using System.Text;

namespace Tq5.Security;

/// <summary>
/// Which files were hashed and found right, with the size and time they had then. As long as both stay the same, bundles
/// needn't be read again. Any thread.
/// </summary>
public sealed class VerificationProof {
    public const string Header = "tq5-patch-proof/v1";

    readonly Dictionary<string, (string Digest, long Size, long Ticks)> entries = new(StringComparer.Ordinal);

    public int Count { get { lock (entries) return entries.Count; } }

    public void Record(PatchManifestMember member, long ticks) { lock (entries) entries[member.Path] = (member.Sha256Hex, member.Size, ticks); }

    /// <summary>It was found right once, whatever has become of it.</summary>
    public bool Knows(PatchManifestMember member) { lock (entries) return entries.TryGetValue(member.Path, out var known) && known.Digest == member.Sha256Hex; }

    /// <summary>Nobody misses it from now on.</summary>
    public void Forget(string path) { lock (entries) entries.Remove(path); }

    /// <summary>It was found right, and hasn't changed since.</summary>
    public bool Covers(PatchManifestMember member, TreeEntry entry) {
        lock (entries) {
            if (!entries.TryGetValue(member.Path, out var known)) return false;
            return known == (member.Sha256Hex, member.Size, entry.MTimeTicks) && entry.Size == member.Size;
        }
    }

    /// <summary>Forgets what this list doesn't have, or has with another content.</summary>
    public void RetainOnly(PatchManifest manifest) {
        lock (entries) {
            foreach (var (path, known) in entries)
                if (!manifest.TryGet(path, out var member) || member.Sha256Hex != known.Digest) entries.Remove(path);
        }
    }

    public byte[] Serialize() {
        var text = new StringBuilder(Header).Append('\n');
        lock (entries)
            foreach (var (path, known) in entries.OrderBy(static entry => entry.Key, StringComparer.Ordinal))
                text.Append(CultureInfo.InvariantCulture, $"{known.Digest} {known.Size} {known.Ticks} {path}\n");
        return Encoding.ASCII.GetBytes(text.ToString());
    }

    /// <summary>A file that is damaged in any place proves nothing: everything is hashed again.</summary>
    public static VerificationProof Parse(byte[]? bytes) {
        var proof = new VerificationProof();
        string[] lines = bytes == null ? [] : Encoding.ASCII.GetString(bytes).Split('\n');
        if (lines.Length == 0 || lines[0] != Header) return proof;
        foreach (string line in lines.AsSpan(1)) {
            if (line.Length == 0) continue;
            if (line.Split(' ', 4) is not [{ Length: 64 } digest, var size, var ticks, { Length: > 0 } path]
                || !long.TryParse(size, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out long length)
                || !long.TryParse(ticks, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out long time)) return new();
            proof.entries[path] = (digest, length, time);
        }
        return proof;
    }
}
