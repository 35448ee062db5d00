/*
 * Finds files inside packs and reads them through native file handles. A load by meta gets the
 * pack's table from FastGetVfsData, looks up offset and size by the file's hash, and passes them
 * to ReadDataView or ReadBytes; bundles need only the offset and are opened by the engine. Both
 * readers go through TryOpenRange, which checks the range against the real file length before
 * seeking, and then TryReadExactly. Each read opens and closes its own handle, so the cached
 * tables are the only state that calls share.
 */
using System.Collections.Concurrent;
using System.Runtime.CompilerServices;
using System.Text;
using Engine;
using Engine.Assets;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>Reads files and bundles out of packs. Any thread, but for the bundles.</summary>
public static unsafe class VFSLoader {
    /// <summary>
    /// Keyed weakly by the folders object: while RuntimeConst.Folders stays the same instance its
    /// tables are reused, and a new instance starts with none, so packs are read again from there.
    /// </summary>
    static readonly ConditionalWeakTable<ContentFolders, ConcurrentDictionary<string, Tq5VFSData>> tables = [];

    /// <summary>The same for all spellings of a path.</summary>
    public static string GetVFSCacheKey(string? vfsFullPath) {
        if (string.IsNullOrWhiteSpace(vfsFullPath)) return "";
        // Only rooted paths are resolved further, so that "/a/b/../c" and "/a/c" share a key. A
        // relative path just gets uniform separators, and letter case still tells keys apart.
        string path = vfsFullPath.Replace(Path.AltDirectorySeparatorChar, Path.DirectorySeparatorChar);
        try { return Path.IsPathRooted(path) ? Path.GetFullPath(path) : path; } catch (ArgumentException) { return path; }
    }

    /// <summary>The table of a pack, which is read once and kept, whatever came of it.</summary>
    public static Tq5VFSData FastGetVfsData(string vfsFullPath, string vfsName, string bundleName) {
        var all = tables.GetValue(RuntimeConst.Folders, static _ => new(StringComparer.Ordinal));
        if (all.TryGetValue(vfsFullPath, out var known)) return known;      // nearly always asked for by the same spelling
        string key = GetVFSCacheKey(vfsFullPath);
        if (!all.TryGetValue(key, out var data)) {
            // Two threads may both get here and read the same pack; GetOrAdd keeps one table and
            // hands it to both. A failed load is stored as an empty table, so later look-ups in
            // that pack fail without opening it again.
            var read = new Tq5VFSData();
            read.Load(vfsFullPath, bundleName);
            data = all.GetOrAdd(key, read);
        }
        return data;
    }

    // ---- bundles ----

    public static Bundle? LoadBundleFromVFS(BundleFileMeta meta) =>
        DataOf(meta).GetBundleOffset(meta.FileNameHash, out ulong offset) ? Bundle.Open(meta.VFSFullPath, (long)offset) : null;

    /// <summary>
    /// Null when the hash isn't in the table, which is not logged here.
    /// </summary>
    public static Bundle.Opening? LoadBundleFromVFSAsync(BundleFileMeta meta) =>
        DataOf(meta).GetBundleOffset(meta.FileNameHash, out ulong offset) ? Bundle.OpenAsync(meta.VFSFullPath, (long)offset) : null;

    static Tq5VFSData DataOf(StoredFileMeta meta) => FastGetVfsData(meta.VFSFullPath, meta.VFSFileName, meta.FileName);

    // ---- files ----

    /// <summary>In new memory that belongs to the caller; the null view when it can't be read.</summary>
    public static UnmanagedDataView LoadDataViewFromVFS(StoredFileMeta meta) =>
        Find(meta, out ulong offset, out ulong size) ? ReadDataView(meta.VFSFullPath, offset, size) : UnmanagedDataView.NullValue;

    public static byte[]? LoadBytesFromVFS(StoredFileMeta meta) =>
        Find(meta, out ulong offset, out ulong size) ? ReadBytes(meta.VFSFullPath, offset, size) : null;

    /// <summary>As UTF-8 text.</summary>
    public static string? LoadFileFromVFS(StoredFileMeta meta) => LoadBytesFromVFS(meta) is { } bytes ? Encoding.UTF8.GetString(bytes) : null;

    static bool Find(StoredFileMeta meta, out ulong offset, out ulong size) {
        var data = DataOf(meta);
        // The size must be set even when the offset look-up fails and the second look-up is never
        // reached.
        size = 0;
        if (!data.GetBundleOffset(meta.FileNameHash, out offset)) AssetLogger.ReleaseLogError($"Failed to get offset for file hash: {meta.FileNameHash}");
        else if (!data.GetBundleSize(meta.FileNameHash, out size)) AssetLogger.ReleaseLogError($"Failed to get size for file hash: {meta.FileNameHash}");
        else return true;
        return false;
    }

    // ---- ranges ----

    public static UnmanagedDataView ReadDataView(string filePath, ulong offset, ulong size) {
        if (!TryOpenRange(filePath, offset, size, out nint file, out int count)) return UnmanagedDataView.NullValue;
        try {
            // An empty file yields the null view, the same as a failure but without a log entry;
            // ReadBytes returns an empty array for it instead.
            if (count == 0) return UnmanagedDataView.NullValue;
            nint block = FileStreamNI.Alloc(count);
            // From here the block belongs to the caller; on the failing path below it is freed at
            // once.
            if (block != 0 && TryReadExactly(file, block, count)) return new UnmanagedDataView(block, count);
            FileStreamNI.Free(block);
            AssetLogger.ReleaseLogError($"Failed to read VFS range. path={filePath}, offset={offset}, size={size}");
            return UnmanagedDataView.NullValue;
        } finally { FileStreamNI.CloseFile(file); }
    }

    public static byte[]? ReadBytes(string filePath, ulong offset, ulong size) {
        if (!TryOpenRange(filePath, offset, size, out nint file, out int count)) return null;
        try {
            // The array starts with arbitrary contents, which is acceptable because it is returned
            // only after every byte has been filled.
            var bytes = GC.AllocateUninitializedArray<byte>(count);
            // For an empty array the fixed pointer is null; TryReadExactly accepts that when the
            // size is 0, so the empty array is returned.
            fixed (byte* start = bytes) if (TryReadExactly(file, (nint)start, count)) return bytes;
            AssetLogger.ReleaseLogError($"Failed to read VFS range. path={filePath}, offset={offset}, size={size}");
            return null;
        } finally { FileStreamNI.CloseFile(file); }
    }

    /// <summary>An open file that stands at the range, all of which lies inside it. The caller closes it.</summary>
    public static bool TryOpenRange(string filePath, ulong offset, ulong size, out nint file, out int nativeSize) {
        nativeSize = 0;
        file = FileStreamNI.OpenFile(filePath, 0);
        if (file == 0) {
            AssetLogger.ReleaseLogError("Failed to open VFS file: " + filePath);
            return false;
        }
        int length = FileStreamNI.GetFilesize(file);
        if (!TryValidateNativeReadRange(offset, size, length, out int start, out int count))
            AssetLogger.ReleaseLogError($"Invalid VFS read range. path={filePath}, offset={offset}, size={size}, "
                + $"fileLength={length}, nativeLimit={int.MaxValue}");
        else if (FileStreamNI.SeekTo(file, start, 0) < 0)
            AssetLogger.ReleaseLogError($"Failed to seek VFS file. path={filePath}, offset={offset}");
        else {
            nativeSize = count;
            return true;
        }
        // Both failing branches end here. The handle is closed and set to 0, so the caller has
        // something to close only after a true result.
        FileStreamNI.CloseFile(file);
        file = 0;
        return false;
    }

    /// <summary>Positions and sizes of files have 31 bits.</summary>
    public static bool TryValidateNativeReadRange(ulong offset, ulong size, long fileLength, out int nativeOffset, out int nativeSize) {
        nativeOffset = nativeSize = 0;
        // The order matters: a negative length is refused before it is cast to unsigned, and the
        // offset is known to be within the file before it is subtracted, so the difference can't
        // wrap. In a file of 100 bytes, offset 90 with size 10 passes, size 11 doesn't, and offset
        // 100 passes only with size 0.
        if (fileLength < 0 || offset > int.MaxValue || size > int.MaxValue || offset > (ulong)fileLength || size > (ulong)fileLength - offset) return false;
        (nativeOffset, nativeSize) = ((int)offset, (int)size);
        return true;
    }

    /// <summary>All of it, however many reads that takes.</summary>
    public static bool TryReadExactly(nint file, nint buffer, int size) {
        if (file == 0 || size < 0) return false;
        if (size > 0 && buffer == 0) return false;
        for (int got = 0; got < size;) {
            // A read may return less than asked for: of 10 bytes, 6 may come first and the next
            // call asks for 4 at buffer + 6. A result of 0 or less before the end means failure,
            // and the buffer may then be partly filled.
            int count = FileStreamNI.ReadFile(file, buffer + got, size - got);
            if (count <= 0) return false;
            got += count;
        }
        return true;
    }
}
