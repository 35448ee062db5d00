using System.Numerics;

namespace Tq5.Security;

/// <summary>Verifies RSA signatures over SHA-256 digests (RFC 8017, RSASSA-PKCS1-v1_5). Whatever is malformed doesn't verify; nothing throws.</summary>
public static class RsaPkcs1Sha256 {
    const int LeastPadding = 11;

    /// <summary>What stands before the digest in a signed message, and says that it is one of SHA-256.</summary>
    public static ReadOnlySpan<byte> Sha256DigestInfoPrefix =>
        [0x30, 0x31, 0x30, 0x0d, 0x06, 0x09, 0x60, 0x86, 0x48, 0x01, 0x65, 0x03, 0x04, 0x02, 0x01, 0x05, 0x00, 0x04, 0x20];

    public static bool Verify(RsaPublicKey? key, byte[]? message, byte[]? signature) =>
        message != null && VerifyDigest(key, Sha256Util.Hash(message), signature);

    public static bool VerifyDigest(RsaPublicKey? key, byte[]? sha256Digest, byte[]? signature) {
        if (key == null || signature == null || sha256Digest?.Length != Sha256Util.DigestLength) return false;
        int length = key.ModulusBytes;
        if (signature.Length != length || length < Sha256DigestInfoPrefix.Length + Sha256Util.DigestLength + LeastPadding) return false;
        var number = Os2Ip(signature, 0, length);
        return number < key.Modulus
            && TryI2Osp(BigInteger.ModPow(number, key.Exponent, key.Modulus), length, out byte[] signed)
            && Sha256Util.FixedTimeEquals(signed, EncodeEmsaPkcs1V15(sha256Digest, length));
    }

    /// <summary>The message of k bytes that a signature of this digest must give.</summary>
    public static byte[] EncodeEmsaPkcs1V15(byte[] sha256Digest, int k) {
        var message = new byte[k];
        int digestAt = k - Sha256Util.DigestLength, prefixAt = digestAt - Sha256DigestInfoPrefix.Length;
        message[1] = 1;
        message.AsSpan(2, prefixAt - 3).Fill(0xff);
        Sha256DigestInfoPrefix.CopyTo(message.AsSpan(prefixAt));
        sha256Digest.CopyTo(message, digestAt);
        return message;
    }

    public static BigInteger Os2Ip(byte[] bytes, int offset, int count) => new(bytes.AsSpan(offset, count), isUnsigned: true, isBigEndian: true);

    /// <summary>False when it doesn't fit.</summary>
    public static bool TryI2Osp(BigInteger value, int length, out byte[] bytes) {
        int needed = value.Sign > 0 ? value.GetByteCount(isUnsigned: true) : 0;
        bytes = [];
        if (value.Sign < 0 || needed > length) return false;
        bytes = new byte[length];
        if (needed > 0) value.TryWriteBytes(bytes.AsSpan(length - needed), out _, isUnsigned: true, isBigEndian: true);
        return true;
    }
}
