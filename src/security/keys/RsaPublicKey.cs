/*
 * Turns PEM text or the binary form of a public key into a modulus and an exponent. FromPem cuts
 * out and decodes the base64 and hands the bytes to FromSpkiDer, which opens a DerReader for each
 * nested level, checks that it was read to its end, and finishes in Create, where the numbers
 * themselves are judged. DerReader reports trouble as FormatException, which FromSpkiDer turns
 * into the KeyInvalid exception that FromPem raises too.
 */
using System.Numerics;

namespace Tq5.Security;

/// <summary>A public RSA key, read strictly: of each key there is one valid form only.</summary>
public sealed class RsaPublicKey {
    const string Begin = "-----BEGIN PUBLIC KEY-----", End = "-----END PUBLIC KEY-----";
    const byte Integer = 0x02, BitString = 0x03, Null = 0x05, ObjectIdentifier = 0x06, Sequence = 0x30;

    /// <summary>
    /// Compared with what Read returns, so it holds the content alone, without tag and length.
    /// </summary>
    static readonly byte[] rsaEncryption = [0x2a, 0x86, 0x48, 0x86, 0xf7, 0x0d, 0x01, 0x01, 0x01];

    RsaPublicKey(BigInteger modulus, BigInteger exponent, byte[]? spki) {
        (Modulus, Exponent) = (modulus, exponent);
        // Leading zero bytes don't count: a modulus of 3072 bits gives 3072 here and 384 in
        // ModulusBytes, the two numbers SignedLuaHotfix insists on.
        ModulusBits = (int)modulus.GetBitLength();
        SpkiSha256 = spki == null ? null : Sha256Util.Hash(spki);
    }

    public BigInteger Modulus { get; }
    public BigInteger Exponent { get; }
    public int ModulusBits { get; }

    /// <summary>The length of its signatures.</summary>
    public int ModulusBytes => (ModulusBits + 7) / 8;

    /// <summary>Digest of the file form that the key was read from, by which it is known; none when it was made from numbers.</summary>
    public byte[]? SpkiSha256 { get; }

    /// <summary>Whatever stands before or after the key is ignored.</summary>
    public static RsaPublicKey FromPem(string? text) {
        if (text == null) throw Invalid("no PEM");
        int begin = text.IndexOf(Begin, StringComparison.Ordinal), end = text.IndexOf(End, StringComparison.Ordinal);
        // A missing end marker gives -1, which is less than begin and so is refused by the second
        // test.
        if (begin < 0 || end < begin) throw Invalid("not a SubjectPublicKeyInfo PEM");
        string body = string.Concat(text[(begin + Begin.Length)..end].Where(static c => !char.IsWhiteSpace(c)));
        byte[] der;
        try { der = Convert.FromBase64String(body); } catch (FormatException) { throw Invalid("bad base64"); }
        return FromSpkiDer(der);
    }

    public static RsaPublicKey FromSpkiDer(byte[]? bytes) {
        try {
            var outer = new DerReader(bytes, 0, bytes?.Length ?? 0);
            var info = outer.ReadNested(Sequence);
            // Bytes left over at any level are refused; they would change SpkiSha256 without
            // changing the key.
            outer.ExpectEnd();
            var algorithm = info.ReadNested(Sequence);
            if (!algorithm.Read(ObjectIdentifier).AsSpan().SequenceEqual(rsaEncryption)) throw new FormatException("not rsaEncryption");
            if (algorithm.Read(Null).Length != 0) throw new FormatException("parameters not NULL");
            algorithm.ExpectEnd();
            byte[] bits = info.Read(BitString);
            info.ExpectEnd();
            // The first byte of a bit string counts the unused bits at its end. The key is made of
            // whole bytes, so it must be 0, and reading goes on at index 1.
            if (bits.Length == 0 || bits[0] != 0) throw new FormatException("unused bits");
            var content = new DerReader(bits, 1, bits.Length - 1);
            var key = content.ReadNested(Sequence);
            content.ExpectEnd();
            BigInteger modulus = key.ReadUnsigned(), exponent = key.ReadUnsigned();
            key.ExpectEnd();
            return Create(modulus, exponent, bytes);
        } catch (FormatException e) { throw Invalid(e.Message); }
    }

    /// <summary>
    /// Only the sign, the parity and the least exponent are judged here, not the size;
    /// SignedLuaHotfix.Verify compares ModulusBits itself.
    /// </summary>
    public static RsaPublicKey Create(BigInteger modulus, BigInteger exponent, byte[]? spki) =>
        modulus.Sign <= 0 || modulus.IsEven ? throw Invalid("modulus")
        : exponent < 3 || exponent.IsEven ? throw Invalid("exponent")
        : new(modulus, exponent, spki);

    static PatchManifestException Invalid(string detail) => new(PatchManifestError.KeyInvalid, detail);

    // Reads the binary form in which keys are written. Lengths and numbers must be written in the shortest way.
    sealed class DerReader {
        readonly byte[] buffer;
        readonly int end;
        int at;

        public DerReader(byte[]? buffer, int offset, int count) {
            // Subtracting instead of adding offset and count keeps the test from overflowing. A
            // null buffer ends here too, as a FormatException.
            if (buffer == null || offset < 0 || count < 0 || count > buffer.Length - offset) throw new FormatException("range");
            (this.buffer, at, end) = (buffer, offset, offset + count);
        }

        /// <summary>
        /// The new reader shares the buffer but has its own end, while this one already stands
        /// behind the nested element.
        /// </summary>
        public DerReader ReadNested(byte tag) {
            var (start, length) = Next(tag);
            return new(buffer, start, length);
        }

        public byte[] Read(byte tag) {
            var (start, length) = Next(tag);
            return buffer[start..(start + length)];
        }

        public BigInteger ReadUnsigned() {
            byte[] content = Read(Integer);
            if (content.Length == 0) throw new FormatException("empty integer");
            if (content[0] >= 0x80) throw new FormatException("negative integer");
            // A leading zero is allowed only where the next byte would otherwise look negative: 00
            // 80 passes, 00 7F doesn't. A lone 00 passes as zero and is left to Create.
            if (content is [0, < 0x80, ..]) throw new FormatException("non-minimal integer");
            return new(content, isUnsigned: true, isBigEndian: true);
        }

        public void ExpectEnd() { if (at != end) throw new FormatException("trailing data"); }

        (int Start, int Length) Next(byte tag) {
            if (at >= end || buffer[at] != tag) throw new FormatException("tag");
            at++;
            // ReadLength moves at, so start must be taken after it.
            int length = ReadLength(), start = at;
            if (length > end - at) throw new FormatException("truncated");
            at += length;
            return (start, length);
        }

        int ReadLength() {
            if (at >= end) throw new FormatException("truncated");
            int first = buffer[at++];
            if (first < 0x80) return first;
            int count = first & 0x7f;
            // At most three length bytes keep the result below 2^24, so the shifts can't overflow
            // an int.
            if (count is 0 or > 3) throw new FormatException("length form");
            if (count > end - at) throw new FormatException("truncated");
            int length = 0;
            for (int i = 0; i < count; i++) length = length << 8 | buffer[at++];
            // The least length that needs this many bytes is 0x80, 0x100 or 0x10000. So 81 7F is
            // refused, 82 00 FF too, and 82 01 00 gives 256.
            return length < (count == 1 ? 0x80 : 1 << 8 * (count - 1)) ? throw new FormatException("non-minimal length") : length;
        }
    }
}
