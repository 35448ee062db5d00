using System.Buffers.Binary;
using System.Globalization;
using System.Text;

namespace Tq5.Security;

/// <summary>
/// A piece of script with its number and signature in one file. The signature covers the number, so that nobody can pass
/// one hotfix off as another.
/// </summary>
public static class SignedLuaHotfix {
    public const string Domain = "tq5-lua-hotfix/v1\n";
    public const int SignatureLength = 384, ModulusBits = 3072;
    const int NumberAt = 8, SignatureAt = 12, ChunkAt = SignatureAt + SignatureLength;

    public static ReadOnlySpan<byte> EnvelopeMagic => "TQ5HFS1\n"u8;

    /// <summary>The bytes that are signed.</summary>
    public static byte[] SignedMessage(int fixNum, byte[] hotfix) {
        ArgumentOutOfRangeException.ThrowIfLessThan(fixNum, 1);
        ArgumentNullException.ThrowIfNull(hotfix);
        return [.. Encoding.ASCII.GetBytes(string.Create(CultureInfo.InvariantCulture, $"{Domain}{fixNum}\n")), .. hotfix];
    }

    public static bool Verify(RsaPublicKey? key, int fixNum, byte[]? hotfix, byte[]? signature) =>
        fixNum >= 1 && hotfix != null && key?.ModulusBits == ModulusBits && signature?.Length == SignatureLength
        && RsaPkcs1Sha256.Verify(key, SignedMessage(fixNum, hotfix), signature);

    public static byte[] WrapEnvelope(int fixNum, byte[] hotfix, byte[]? signature) {
        if (signature?.Length != SignatureLength) throw new ArgumentException("signature length");
        ArgumentNullException.ThrowIfNull(hotfix);
        var envelope = new byte[ChunkAt + hotfix.Length];
        EnvelopeMagic.CopyTo(envelope);
        BinaryPrimitives.WriteInt32LittleEndian(envelope.AsSpan(NumberAt), fixNum);
        signature.CopyTo(envelope, SignatureAt);
        hotfix.CopyTo(envelope, ChunkAt);
        return envelope;
    }

    /// <summary>The script and its number, or none and 0 when anything is wrong with it. An expected number of 0 accepts all.</summary>
    public static byte[]? OpenEnvelope(RsaPublicKey? key, byte[]? envelope, int expectedFixNum, out int fixNum) {
        fixNum = 0;
        if (envelope == null || envelope.Length < ChunkAt || !envelope.AsSpan().StartsWith(EnvelopeMagic)) return null;
        int number = BinaryPrimitives.ReadInt32LittleEndian(envelope.AsSpan(NumberAt));
        if (number < 1 || expectedFixNum > 0 && number != expectedFixNum) return null;
        byte[] chunk = envelope[ChunkAt..];
        if (!Verify(key, number, chunk, envelope[SignatureAt..ChunkAt])) return null;
        fixNum = number;
        return chunk;
    }
}
