using System.Buffers;
using System.Security.Cryptography;

namespace Tq5.Security;

/// <summary>SHA-256 of memory and files, and its text form; any thread.</summary>
public static class Sha256Util {
    public const int DigestLength = 32;
    const int Block = 65_536;

    public static byte[] Hash(byte[] data) {
        ArgumentNullException.ThrowIfNull(data);
        return SHA256.HashData(data);
    }

    public static byte[] Hash(byte[] data, int offset, int count) => SHA256.HashData(data.AsSpan(offset, count));

    /// <summary>Of native memory, which may be larger than 2 GB.</summary>
    public static unsafe byte[] Hash(nint pointer, long length) {
        if (pointer == 0 || length < 0) throw new ArgumentException("null pointer or negative length");
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        for (long at = 0; at < length; at += int.MaxValue)
            hash.AppendData(new ReadOnlySpan<byte>((byte*)pointer + at, (int)Math.Min(int.MaxValue, length - at)));
        return hash.GetHashAndReset();
    }

    /// <summary>The digest, and how many bytes were read for it.</summary>
    public static (byte[] Digest, long Length) HashFile(string path) {
        using var file = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.Read, 1, FileOptions.SequentialScan);
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        byte[] block = ArrayPool<byte>.Shared.Rent(Block);
        try {
            long length = 0;
            for (int count; (count = file.Read(block, 0, Block)) > 0; length += count) hash.AppendData(block, 0, count);
            return (hash.GetHashAndReset(), length);
        } finally { ArrayPool<byte>.Shared.Return(block); }
    }

    public static string ToHex(byte[] bytes) => Convert.ToHexStringLower(bytes);

    /// <summary>Upper-case letters are refused, so that a digest has one form only.</summary>
    public static bool TryParseLowerHex(string? text, int expectedLength, out byte[] bytes) {
        bytes = [];
        if (text?.Length != 2 * expectedLength) return false;
        var read = new byte[expectedLength];
        for (int i = 0; i < read.Length; i++) {
            int high = LowerHexValue(text[2 * i]), low = LowerHexValue(text[2 * i + 1]);
            if (high < 0 || low < 0) return false;
            read[i] = (byte)(high << 4 | low);
        }
        bytes = read;
        return true;
    }

    /// <summary>-1 for anything but 0 to 9 and a to f.</summary>
    public static int LowerHexValue(char c) => c is >= '0' and <= '9' ? c - '0' : c is >= 'a' and <= 'f' ? c - 'a' + 10 : -1;

    /// <summary>Takes as long for a wrong first byte as for a wrong last one.</summary>
    public static bool FixedTimeEquals(byte[]? a, byte[]? b) => a != null && b != null && CryptographicOperations.FixedTimeEquals(a, b);
}
