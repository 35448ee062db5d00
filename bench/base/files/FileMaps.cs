/*
 * Times opening, mapping, reading and releasing a 1 GiB file, through FileStreamNI and through
 * MemoryMappedFile. Both sides read with the same Sum, so the difference lies in the mapping.
 * Their results agree when both see the whole file.
 */
using System.IO.MemoryMappedFiles;
using System.Numerics;
using System.Runtime.InteropServices;
using Vexmoor;

namespace Bench;

public static unsafe class FileMaps {
    const int Size = 1 << 30;

    [Bench("base/files", "reading a file of 1 GiB through our map, beside the base library's")]
    public static void Run(BenchReport report) {
        string path = Path.GetTempFileName();
        try {
            // The rest is a hole and takes no room on the disk.
            using (var file = File.OpenHandle(path, FileMode.Open, FileAccess.Write)) RandomAccess.Write(file, [1, 2, 3, 4], Size - 4);
            report.Compare("open, map, read 1 GiB, release", () => Ours(path), "MemoryMappedFile", () => Theirs(path));
        } finally { File.Delete(path); }
    }

    static ulong Ours(string path) {
        var map = FileStreamNI.ApplyMMapPtr(path, true);
        ulong sum = Sum((byte*)map.mmapPtr);
        FileStreamNI.ReleaseMMapPtr(map);
        return sum;
    }

    static ulong Theirs(string path) {
        using var map = MemoryMappedFile.CreateFromFile(path, FileMode.Open, null, 0, MemoryMappedFileAccess.Read);
        using var view = map.CreateViewAccessor(0, 0, MemoryMappedFileAccess.Read);
        byte* start = null;
        // Takes a reference on the view's handle, which must be released before the view can be
        // unmapped; hence the finally.
        view.SafeMemoryMappedViewHandle.AcquirePointer(ref start);
        try { return Sum(start); } finally { view.SafeMemoryMappedViewHandle.ReleasePointer(); }
    }

    /// <summary>
    /// Touches the whole file in vector steps. Size is a power of two, so the cast leaves no tail,
    /// and it still fits the int length of a span. Lanes wrap on overflow.
    /// </summary>
    static ulong Sum(byte* start) {
        var sum = Vector<ulong>.Zero;
        foreach (var part in MemoryMarshal.Cast<byte, Vector<ulong>>(new ReadOnlySpan<byte>(start, Size))) sum += part;
        return Vector.Sum(sum);
    }
}
