/*
 * Walks the tree of boxes in an MP4 file until it meets the sound entry, and takes the sample rate
 * from there. Read turns away addresses and missing files and starts Scan at the root. Scan goes
 * from box to box and calls itself for those that hold others; RateAt then reads the number. A 0
 * from an inner box lets the search go on behind it.
 */
using System.Buffers.Binary;

namespace Vexmoor.Base;

/// <summary>Finds out how many samples a second the sound of an MP4 file has. The file is made of boxes, some of which hold others.</summary>
static class Mp4SampleRate {
    const int MostDepth = 8;

    /// <summary>0 when the file doesn't tell, is no such file, or isn't there.</summary>
    public static int Read(string? path) {
        if (string.IsNullOrEmpty(path) || path.Contains("://", StringComparison.Ordinal) || !File.Exists(path)) return 0;
        try {
            using var file = File.OpenRead(path);
            return Scan(file, 0, file.Length, 0);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return 0; }
    }

    static int Scan(Stream file, long start, long end, int depth) {
        if (depth > MostDepth) return 0;
        Span<byte> head = stackalloc byte[8], large = stackalloc byte[8];
        while (end - start >= 8) {
            file.Position = start;
            if (file.ReadAtLeast(head, 8, false) < 8) return 0;
            long size = BinaryPrimitives.ReadUInt32BigEndian(head), before = 8;
            // 0 means that the box runs to the end of its holder; 1 means that the size follows in
            // 64 bits, so the content begins after 16 bytes.
            if (size == 0) size = end - start;
            else if (size == 1) {
                if (file.ReadAtLeast(large, 8, false) < 8) return 0;
                (size, before) = (BinaryPrimitives.ReadInt64BigEndian(large), 16);
            }
            // A size smaller than its header would keep the loop from moving on. Only at the root
            // may a box reach past the end; its content is then cut off there.
            if (size < before || size > end - start && depth > 0) return 0;
            long content = start + before, next = size > long.MaxValue - start ? end : start + size;
            var kind = head[4..];
            if (kind.SequenceEqual("mp4a"u8)) return RateAt(file, content + 24);
            bool isList = kind.SequenceEqual("stsd"u8);
            if (isList || HoldsOthers(kind))
                if (Scan(file, content + (isList ? 8 : 0), Math.Min(next, end), depth + 1) is > 0 and var rate) return rate;
            start = next;
        }
        return 0;
    }

    static int RateAt(Stream file, long place) {
        Span<byte> rate = stackalloc byte[4];
        file.Position = place;
        // The rate is a 16.16 number, and its upper half is enough: BB 80 00 00 gives 48000.
        return file.ReadAtLeast(rate, 4, false) < 4 ? 0 : BinaryPrimitives.ReadUInt16BigEndian(rate);
    }

    static bool HoldsOthers(ReadOnlySpan<byte> kind) =>
        kind.SequenceEqual("moov"u8) || kind.SequenceEqual("trak"u8) || kind.SequenceEqual("mdia"u8)
        || kind.SequenceEqual("minf"u8) || kind.SequenceEqual("stbl"u8) || kind.SequenceEqual("udta"u8);
}
