/*
 * Turns the bytes of a list and its signature into an EdgeSet, or into a short reason for refusing
 * them. The constructor fixes region, key id and RSA key, which every later call uses unchanged.
 * Verify leaves the work to Check, which tests sizes, then the signature, and only then lets Parse
 * read the text. The parsed terms are compared last, and the first that fails gives the reason.
 */
using System.Globalization;
using System.Text;
using Tq5.Security;

namespace TQ5.EdgeGuard;

/// <summary>Reads signed lists of endpoints. A list that isn't right in every way gives none, and the reason.</summary>
public sealed class EdgeSetVerifier {
    public const string Schema = "tq5-edge-set/v1";
    /// <summary>
    /// The 384 bytes of a signature are the 3072 bits of the key's modulus.
    /// </summary>
    public const int MaxDocumentBytes = 8192, MaxEdges = 64, MaxLifetimeDays = 400, ClockSkewMinutes = 10, SignatureBytes = 384;

    /// <summary>Stands before the document where it is signed, so that no other signature of the same key fits.</summary>
    public const string Domain = Schema + "\n";

    /// <summary>
    /// Schema, region, key_id, version, published_utc, expires_utc and mode make the seven; Parse
    /// reads them by index.
    /// </summary>
    const int LongestLine = 96, LinesBeforeEdges = 7;

    readonly string region, keyId;
    readonly RsaPublicKey key;

    /// <summary>Throws when this is not the key whose digest is pinned.</summary>
    public EdgeSetVerifier(string region, string keyId, byte[] spkiDer, string spkiSha256) {
        if (region is not ("na" or "asia")) throw new ArgumentException("region");
        if (string.IsNullOrEmpty(keyId) || keyId.Length > 64) throw new ArgumentException("keyId");
        if (spkiDer is not { Length: >= 64 and <= 2048 }) throw new ArgumentException("spkiDer");
        // Compared as exact text, so the pin must have the form that ToHex gives. It comes before
        // the key is parsed, so other bytes don't get that far.
        if (Sha256Util.ToHex(Sha256Util.Hash(spkiDer)) != spkiSha256) throw new ArgumentException("SPKI does not match the pinned fingerprint");
        key = RsaPublicKey.FromSpkiDer(spkiDer);
        if (key.ModulusBytes != SignatureBytes) throw new ArgumentException("origins key must be RSA-3072");
        (this.region, this.keyId) = (region, keyId);
    }

    /// <summary>None, with the reason, unless the list is signed, newer than the floor, and valid at this time.</summary>
    public EdgeSet? Verify(byte[]? document, byte[]? signature, long versionFloor, DateTime utcNow, out string? reason) {
        // Check may leave a set behind even when it refuses, as for an expired list, so the reason
        // decides.
        reason = Check(document, signature, versionFloor, utcNow, out var set);
        return reason == null ? set : null;
    }

    string? Check(byte[]? document, byte[]? signature, long versionFloor, DateTime utcNow, out EdgeSet? set) {
        set = null;
        if (document is not { Length: > 0 and <= MaxDocumentBytes }) return "size";
        if (signature?.Length != SignatureBytes) return "signature_size";
        try {
            if (!RsaPkcs1Sha256.Verify(key, [.. Encoding.ASCII.GetBytes(Domain), .. document], signature)) return "signature";
            if (Parse(document, out set) is { } broken) return broken;
            // A version equal to the floor passes, and a floor below 1 counts as 1. With the clock
            // at 12:00, a list published at 12:10 passes and one from 12:11 doesn't; expiry has no
            // such allowance.
            return set!.Region != region ? "region"
                : set.KeyId != keyId ? "key_id"
                : set.Version < Math.Max(1, versionFloor) ? "version_floor"
                : set.ExpiresUtc <= set.PublishedUtc ? "window"
                : set.ExpiresUtc - set.PublishedUtc > TimeSpan.FromDays(MaxLifetimeDays) ? "lifetime"
                : set.PublishedUtc - utcNow > TimeSpan.FromMinutes(ClockSkewMinutes) ? "not_yet_valid"
                : set.ExpiresUtc <= utcNow ? "expired" : null;
        } catch (Exception e) {
            Engine.Log.Exception(e);
            return "exception";
        }
    }

    // One record a line, each in its place; of every list there is one valid form only.
    static string? Parse(byte[] document, out EdgeSet? set) {
        set = null;
        // The last byte can be read because Check has refused empty documents.
        if (document[^1] != '\n' || document.AsSpan().ContainsAnyExcept(allowed)) return "format";
        var lines = Encoding.ASCII.GetString(document, 0, document.Length - 1).Split('\n');
        if (lines.Length <= LinesBeforeEdges || lines.Length > LinesBeforeEdges + MaxEdges) return "format";
        if (lines[0] != Schema) return "schema";
        if (Field(lines[1], "region") is not { } region || Field(lines[2], "key_id") is not { } keyId
            || !TryPositiveLong(Field(lines[3], "version"), out long version)
            || !TryUtc(Field(lines[4], "published_utc"), out var published) || !TryUtc(Field(lines[5], "expires_utc"), out var expires)
            || Field(lines[6], "mode") is not { } mode || mode is not ("enforce" or "observe")) return "format";
        var edges = new string[lines.Length - LinesBeforeEdges];
        for (int i = 0; i < edges.Length; i++) {
            if (Field(lines[LinesBeforeEdges + i], "edge") is not { } edge || !EdgeDigest.IsDigest(edge)) return "format";
            // Strictly ascending order also rules out duplicates.
            if (i > 0 && string.CompareOrdinal(edge, edges[i - 1]) <= 0) return "format";
            edges[i] = edge;
        }
        set = new(edges, region, keyId, version, published, expires, mode == "enforce" ? EdgeMode.Enforce : EdgeMode.Observe);
        return null;
    }

    /// <summary>
    /// Covers 0x20 to 0x7E and the newline, so tabs, carriage returns and non-ASCII bytes are
    /// refused before decoding could alter them.
    /// </summary>
    static readonly System.Buffers.SearchValues<byte> allowed =
        System.Buffers.SearchValues.Create([(byte)'\n', .. Enumerable.Range(0x20, 0x5F).Select(static c => (byte)c)]);

    /// <summary>
    /// "version=12" gives "12"; "version=" and "version=1=2" give null.
    /// </summary>
    static string? Field(string line, string name) {
        if (line.Length > LongestLine || !line.StartsWith(name + "=", StringComparison.Ordinal)) return null;
        string value = line[(name.Length + 1)..];
        return value.Length == 0 || value.AsSpan().ContainsAny('=', ' ') ? null : value;
    }

    /// <summary>
    /// Fifteen digits can't overflow a long. Reading the first character relies on Field, which
    /// gives null rather than empty text.
    /// </summary>
    static bool TryPositiveLong(string? text, out long value) {
        value = 0;
        return text is { Length: <= 15 } && text[0] != '0' && !text.AsSpan().ContainsAnyExceptInRange('0', '9')
            && long.TryParse(text, CultureInfo.InvariantCulture, out value);
    }

    /// <summary>
    /// The quoted Z is mere text to the parser, so the styles are what make the result UTC. Null
    /// gives false.
    /// </summary>
    static bool TryUtc(string? text, out DateTime time) =>
        DateTime.TryParseExact(text, "yyyy-MM-dd'T'HH:mm:ss'Z'",
            CultureInfo.InvariantCulture, DateTimeStyles.AssumeUniversal | DateTimeStyles.AdjustToUniversal, out time)
        && time.Year is >= 2026 and <= 2100;
}
