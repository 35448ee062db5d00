/*
 * Computes a CRC-32 by table lookup: MakeTables fills eight tables once, and Append takes eight
 * bytes at a step through them, then the rest singly.
 */
using System.Runtime.InteropServices;

namespace Engine.Maths;

/// <summary>The checksum that pictures and archives have, eight bytes at a step.</summary>
public static class Crc32 {
    static readonly uint[][] tables = MakeTables();

    /// <summary>Goes on from the checksum of what came before, 0 at the start.</summary>
    public static uint Append(uint checksum, ReadOnlySpan<byte> data) {
        var t = tables;
        // Undoes the inversion made on return, so data can come in pieces; empty data gives the
        // checksum back unchanged.
        uint crc = ~checksum;
        var words = MemoryMarshal.Cast<byte, ulong>(data);
        foreach (ulong word in words) {
            // Needs little-endian order: the first byte, lowest in the word, has seven after it
            // and so uses table 7.
            uint low = (uint)word ^ crc, high = (uint)(word >> 32);
            crc = t[7][(byte)low] ^ t[6][(byte)(low >> 8)] ^ t[5][(byte)(low >> 16)] ^ t[4][low >> 24]
                ^ t[3][(byte)high] ^ t[2][(byte)(high >> 8)] ^ t[1][(byte)(high >> 16)] ^ t[0][high >> 24];
        }
        foreach (byte b in data[(words.Length * 8)..]) crc = t[0][(byte)(crc ^ b)] ^ crc >> 8;
        return ~crc;
    }

    static uint[][] MakeTables() {
        var made = new uint[8][];
        for (int row = 0; row < 8; row++) {
            made[row] = new uint[256];
            for (uint i = 0; i < 256; i++) {
                // Row n holds what a byte leaves after n more zero bytes.
                uint value = row == 0 ? i : made[row - 1][i];
                for (int bit = 0; bit < 8; bit++) value = (value & 1) != 0 ? 0xEDB88320 ^ value >> 1 : value >> 1;
                made[row][i] = value;
            }
        }
        return made;
    }
}
