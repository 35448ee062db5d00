/*
 * Turns the bytes of a patch list into a PatchManifest, or throws a PatchManifestException at the
 * first thing that doesn't fit. Parse goes through the text once, front to back, with a Cursor
 * whose position ReadMembers moves on as well. Each member is checked as soon as it is read, but
 * the version is judged only after the end of the text was reached. The accepted form is a narrow
 * part of JSON: ASCII only, no escapes, and no signs or fractions in numbers.
 */
using System.Globalization;
using System.Text;

namespace Tq5.Security;

/// <summary>Reads the list of a patch layer. Keys, their order and the form of every value are fixed; anything else is refused.</summary>
public static class PatchManifestParser {
    /// <summary>
    /// 67,108,864 bytes; exactly that many still pass.
    /// </summary>
    public const int MaxManifestBytes = 64 << 20;
    public const long MaxMemberSize = uint.MaxValue;

    /// <summary>Doesn't look at the signature: whoever calls this has done so.</summary>
    public static PatchManifest Parse(byte[]? bytes) {
        if (bytes == null) throw new PatchManifestException(PatchManifestError.ManifestMissing, "null");
        if (bytes.Length > MaxManifestBytes) throw new PatchManifestException(PatchManifestError.TooLarge, Text(bytes.Length));
        var json = new Cursor(bytes);
        json.Expect('{');
        json.Key("schema");
        string schema = json.String();
        if (schema != PatchManifest.SchemaV1) throw new PatchManifestException(PatchManifestError.SchemaMismatch, schema);
        json.Expect(',');
        json.Key("version");
        string version = json.String();
        json.Expect(',');
        json.Key("patch");
        long patch = json.Integer();
        json.Expect(',');
        json.Key("members");
        // Cursor is a class, so the closing brace is looked for where ReadMembers stopped, not
        // where it began.
        var members = ReadMembers(json);
        json.Expect('}');
        json.ExpectEnd();

        if (!TryParseVersion(version, out uint engine, out uint game, out uint number))
            throw new PatchManifestException(PatchManifestError.VersionInvalid, version);
        // Version "1.2.7" needs patch 7. Zero is refused here, since TryParseVersion lets "1.2.0"
        // through.
        if (patch <= 0 || patch != number)
            throw new PatchManifestException(PatchManifestError.VersionInvalid, $"patch field {Text(patch)} vs version {version}");
        return new(version, engine, game, patch, members, Sha256Util.Hash(bytes));
    }

    static List<PatchManifestMember> ReadMembers(Cursor json) {
        var members = new List<PatchManifestMember>();
        var seen = new HashSet<string>(StringComparer.OrdinalIgnoreCase);
        json.Expect('[');
        // An empty list is allowed. After a comma another member must follow, so "},]" is refused.
        if (json.TryConsume(']')) return members;
        do {
            json.Expect('{');
            json.Key("path");
            string path = json.String();
            json.Expect(',');
            json.Key("size");
            long size = json.Integer();
            json.Expect(',');
            json.Key("sha256");
            string sha256 = json.String();
            json.Expect('}');

            PatchPathRules.ValidateMemberPath(path);
            if (size > MaxMemberSize) throw new PatchManifestException(PatchManifestError.JsonInvalid, "size " + path);
            if (!Sha256Util.TryParseLowerHex(sha256, Sha256Util.DigestLength, out byte[] digest))
                throw new PatchManifestException(PatchManifestError.JsonInvalid, "sha256 " + path);
            // Paths must rise strictly by ordinal value, so an exact repeat is already refused
            // here, as MemberOrder.
            if (members.Count > 0 && string.CompareOrdinal(members[^1].Path, path) >= 0) throw new PatchManifestException(PatchManifestError.MemberOrder, path);
            // Catches what the order lets pass: "A.txt" before "a.txt" does rise, but only the
            // case differs.
            if (!seen.Add(path)) throw new PatchManifestException(PatchManifestError.MemberDuplicate, path);
            members.Add(new(path, size, sha256, digest));
        } while (json.TryConsume(','));
        json.Expect(']');
        return members;
    }

    /// <summary>Three plain numbers with dots between them.</summary>
    public static bool TryParseVersion(string? text, out uint engine, out uint game, out uint patch) {
        engine = game = patch = 0;
        if (text?.Split('.') is [var first, var second, var third] && Read(first, out uint a) && Read(second, out uint b) && Read(third, out uint c)) {
            (engine, game, patch) = (a, b, c);
            return true;
        }
        return false;

        // Refuses signs, spaces, empty fields, leading zeros and overflow: "0" and "10" pass, "01"
        // and "4294967296" don't.
        static bool Read(string field, out uint number) =>
            uint.TryParse(field, NumberStyles.None, CultureInfo.InvariantCulture, out number) && field.Length <= 10 && (field.Length == 1 || field[0] != '0');
    }

    static string Text(long number) => number.ToString(CultureInfo.InvariantCulture);

    sealed class Cursor {
        readonly byte[] bytes;
        int at;

        /// <summary>
        /// Looks at all bytes up front. Tabs, carriage returns and anything above 0x7f are refused,
        /// so decoding as ASCII later loses nothing.
        /// </summary>
        public Cursor(byte[] bytes) {
            this.bytes = bytes;
            if (bytes.AsSpan().StartsWith(Encoding.UTF8.Preamble)) throw Invalid("BOM");
            for (int i = 0; i < bytes.Length; i++)
                if (bytes[i] is not ((byte)'\n' or >= 0x20 and <= 0x7f)) throw Invalid($"byte 0x{bytes[i]:x2} at {Text(i)}");
        }

        public void Expect(char c) { if (!TryConsume(c)) throw Invalid($"expected '{c}' at {Text(at)}"); }

        /// <summary>
        /// Skips spaces and newlines even when it returns false; the character itself is passed
        /// only on a match.
        /// </summary>
        public bool TryConsume(char c) {
            SkipSpace();
            if (at >= bytes.Length || bytes[at] != c) return false;
            at++;
            return true;
        }

        public void Key(string name) {
            string read = String();
            if (read != name) throw Invalid($"expected key {name} got {read}");
            Expect(':');
        }

        // Nothing can be escaped, so the text is what stands there.
        public string String() {
            Expect('"');
            for (int start = at; at < bytes.Length; at++) {
                // The length is worked out before the position steps over the closing quote. With
                // "ab" from byte 0, start is 1 and the quote is at 3: length 2, new position 4.
                if (bytes[at] == '"') return Encoding.ASCII.GetString(bytes, start, at++ - start);
                if (bytes[at] is < 0x20 or (byte)'\\') throw Invalid("escape or control in string at " + Text(at));
            }
            throw Invalid("unterminated string");
        }

        public long Integer() {
            SkipSpace();
            int start = at;
            while (at < bytes.Length && bytes[at] is >= (byte)'0' and <= (byte)'9') at++;
            int digits = at - start;
            if (digits == 0) throw Invalid("expected integer at " + Text(start));
            // With 15 digits at most, the sum below can't overflow a long.
            if (digits > 15) throw Invalid("integer too long at " + Text(start));
            if (digits > 1 && bytes[start] == '0') throw Invalid("leading zero at " + Text(start));
            long value = 0;
            // "407" grows as 4, 40, 407.
            for (int i = start; i < at; i++) value = value * 10 + bytes[i] - '0';
            return value;
        }

        /// <summary>
        /// Only spaces and newlines may follow the closing brace.
        /// </summary>
        public void ExpectEnd() {
            SkipSpace();
            if (at != bytes.Length) throw Invalid("trailing data at " + Text(at));
        }

        void SkipSpace() { while (at < bytes.Length && bytes[at] is (byte)' ' or (byte)'\n') at++; }

        static PatchManifestException Invalid(string detail) => new(PatchManifestError.JsonInvalid, detail);
    }
}
