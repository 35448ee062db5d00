namespace Brenk.Common.Security;

/// <summary>What compressed data are made of (RFC 2118): bytes, copies of what came before, and ends of blocks. The first bit is the greatest.</summary>
static class MppcCodes {
    /// <summary>How far back a copy may reach.</summary>
    public const int History = 8192;

    const int EndOfBlock = 0x3C0, EndBits = 10;

    /// <summary>Adds bits to bytes.</summary>
    public struct Writer(List<byte> into) {
        int free;                                       // of the last byte

        public void Byte(byte value) { if (value < 0x80) Add(value, 8); else Add(0x100 | value & 0x7F, 9); }

        public void Copy(int offset, int length) {
            if (offset < 64) Add(0x3C0 | offset, 10);
            else if (offset < 320) Add(0xE00 | offset - 64, 12);
            else Add(0xC000 | offset - 320, 16);
            if (length == 3) { Add(0, 1); return; }
            int size = int.Log2(length);                // as many ones less one, a zero, and the rest of the number
            Add((1 << size) - 2, size);
            Add(length - (1 << size), size);
        }

        /// <summary>What follows begins with a new byte.</summary>
        public void End() {
            Add(EndOfBlock, EndBits);
            free = 0;
        }

        void Add(int bits, int count) {
            while (count > 0) {
                if (free == 0) { into.Add(0); free = 8; }
                int take = Math.Min(free, count);
                into[^1] |= (byte)((bits >> count - take & (1 << take) - 1) << free - take);
                (free, count) = (free - take, count - take);
            }
        }
    }

    /// <summary>Reads one code. Offset 0: a byte, which the length is then; -1: the end of a block. Answers how many bits it takes.</summary>
    public static int Read(ReadOnlySpan<byte> from, int at, out int offset, out int length) {
        int start = at;
        offset = length = 0;
        if (Take(from, ref at, 1) == 0) { length = Take(from, ref at, 7); return at - start; }
        if (Take(from, ref at, 1) == 0) { length = 0x80 | Take(from, ref at, 7); return at - start; }
        if (Take(from, ref at, 1) == 0) offset = Take(from, ref at, 13) + 320;
        else if (Take(from, ref at, 1) == 0) offset = Take(from, ref at, 8) + 64;
        else if ((offset = Take(from, ref at, 6)) == 0) { offset = -1; return at - start; }
        int size = 1;
        while (size < 13 && Take(from, ref at, 1) == 1) size++;
        length = size == 1 ? 3 : (1 << size) + Take(from, ref at, size);
        return at - start;
    }

    // Behind the end there are zeros.
    static int Take(ReadOnlySpan<byte> from, ref int at, int count) {
        int value = 0;
        for (; count > 0; count--, at++) value = value << 1 | (at >> 3 < from.Length ? from[at >> 3] >> 7 - (at & 7) & 1 : 0);
        return value;
    }
}
