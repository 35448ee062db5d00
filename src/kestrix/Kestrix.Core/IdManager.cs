using System.Buffers.Binary;
using System.Security.Cryptography;
using System.Text;

namespace Kestrix.Core;

/// <summary>
/// Entity ids are texts. On the wire they travel as one byte per character, never as the bytes that the text spells in hexadecimal. Those with letters that
/// one byte doesn't hold, such as the name of a space's class in Japanese, have a zero in front and are UTF-8.
/// </summary>
public static class IdManager {
    static readonly Encoding s_enconding = Encoding.Latin1;
    static readonly byte[] process = RandomNumberGenerator.GetBytes(5);
    static int counter = RandomNumberGenerator.GetInt32(1 << 24);

    /// <summary>A new 12-byte object id (seconds, process, counter) as 24 lower-case hexadecimal characters.</summary>
    public static string GenerateId() {
        Span<byte> id = stackalloc byte[12];
        BinaryPrimitives.WriteUInt32BigEndian(id, (uint)DateTimeOffset.UtcNow.ToUnixTimeSeconds());
        BinaryPrimitives.WriteInt32BigEndian(id[8..], Interlocked.Increment(ref counter));
        process.CopyTo(id[4..]);
        return ToHexStringLower(id);
    }

    public static byte[] StrToBin(string text) => IsWide(text) ? [0, .. Encoding.UTF8.GetBytes(text)] : s_enconding.GetBytes(text);

    static bool IsWide(string text) => text.AsSpan().ContainsAnyExceptInRange('\0', '\xFF');

    /// <summary>Writes the text's bytes at <paramref name="offset"/> and returns their number.</summary>
    public static int StrToBin(string text, byte[] buffer, int offset) {
        if (!IsWide(text)) return s_enconding.GetBytes(text, 0, text.Length, buffer, offset);
        buffer[offset] = 0;
        return 1 + Encoding.UTF8.GetBytes(text, 0, text.Length, buffer, offset + 1);
    }

    public static string BinToStr(ReadOnlySpan<byte> bytes) => bytes is [0, .. var rest] ? Encoding.UTF8.GetString(rest) : s_enconding.GetString(bytes);

    public static void SpanToHex(ReadOnlySpan<byte> data, Span<char> chars) {
        if (!Convert.TryToHexStringLower(data, chars, out _)) throw new ArgumentException("The text needs two characters per byte.", nameof(chars));
    }

    public static string ToHexStringLower(ReadOnlySpan<byte> data) => Convert.ToHexStringLower(data);
}
