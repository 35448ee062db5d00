using System.Buffers;
using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;

namespace Client.Content;

/// <summary>The 64-bit key of a path, by which all content is found.</summary>
public static class MurmurHash {
    const ulong C1 = 0x87c37b91114253d5, C2 = 0x4cf5ad432745937f;
    const int MaxOnStack = 1024;

    /// <summary>Only A to Z are lowered first; none and the empty text give 0.</summary>
    [SkipLocalsInit]
    public static ulong GetLowerHashCode(string? input) {
        if (string.IsNullOrEmpty(input)) return 0;
        if (input.Length > MaxOnStack) return LongKey(input);
        Span<byte> bytes = stackalloc byte[MaxOnStack * 3];
        return KeyOf(input, bytes);
    }

    static ulong LongKey(string input) {
        byte[] bytes = ArrayPool<byte>.Shared.Rent(input.Length * 3);
        try { return KeyOf(input, bytes); } finally { ArrayPool<byte>.Shared.Return(bytes); }
    }

    // No letter outside A to Z has one of their codes among its UTF-8 bytes, so the bytes can be lowered.
    static ulong KeyOf(string input, Span<byte> buffer) {
        var bytes = buffer[..Encoding.UTF8.GetBytes(input, buffer)];
        foreach (ref byte b in bytes) if ((uint)(b - 'A') <= 'Z' - 'A') b += 32;
        return MurmurHash3_x64_64(bytes, 0);
    }

    /// <summary>The first half of MurmurHash3 x64-128.</summary>
    public static ulong MurmurHash3_x64_64(ReadOnlySpan<byte> data, ulong seed) {
        ulong h1 = seed, h2 = seed;
        var blocks = MemoryMarshal.Cast<byte, ulong>(data[..(data.Length & ~15)]);
        for (int i = 0; i < blocks.Length; i += 2) {
            h1 ^= Rotl64(blocks[i] * C1, 31) * C2;
            h1 = (Rotl64(h1, 27) + h2) * 5 + 0x52dce729;
            h2 ^= Rotl64(blocks[i + 1] * C2, 33) * C1;
            h2 = (Rotl64(h2, 31) + h1) * 5 + 0x38495ab5;
        }
        var tail = data[(data.Length & ~15)..];
        ulong k1 = 0, k2 = 0;
        for (int i = tail.Length - 1; i >= 8; i--) k2 = k2 << 8 | tail[i];
        for (int i = Math.Min(tail.Length, 8) - 1; i >= 0; i--) k1 = k1 << 8 | tail[i];
        h2 ^= Rotl64(k2 * C2, 33) * C1;
        h1 ^= Rotl64(k1 * C1, 31) * C2;
        h1 ^= (ulong)data.Length;
        h2 ^= (ulong)data.Length;
        h1 += h2;
        h2 += h1;
        return FMix64(h1) + FMix64(h2);
    }

    public static ulong Rotl64(ulong x, int r) => BitOperations.RotateLeft(x, r);

    public static ulong FMix64(ulong k) {
        k = (k ^ k >> 33) * 0xff51afd7ed558ccd;
        k = (k ^ k >> 33) * 0xc4ceb9fe1a85ec53;
        return k ^ k >> 33;
    }
}
