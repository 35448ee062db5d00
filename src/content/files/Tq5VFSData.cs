/*
 * Keeps the directory of one pack in memory: a map from file hash to the position where that file
 * begins. Load checks the header, reads the table block into native memory and has ReadTable parse
 * it into a new map, which replaces the old one only when the whole table has been read. Until a
 * load succeeds, look-ups return false. The table holds no sizes, so the first GetBundleSize after
 * a load derives them from the sorted offsets, under the lock that ReadTable also takes to swap
 * the map.
 */
using System.Collections.Concurrent;
using System.Text;
using Vexmoor;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Content;

/// <summary>Where each file lies inside a pack. Any thread.</summary>
public sealed unsafe class Tq5VFSData {
    public const string Magic = "TQ5V";
    /// <summary>
    /// Of the header, bytes 0 to 3 are the magic, 8 to 15 the position of the table and 16 to 23
    /// its size. An entry is a hash and an offset, 8 bytes each.
    /// </summary>
    const int HeaderBytes = 24, EntryBytes = 16;

    readonly Lock _initLock = new();
    volatile ConcurrentDictionary<ulong, ulong> _bundleOffset = new();
    volatile ConcurrentDictionary<ulong, ulong>? _bundleSize;
    ulong _totalSize;

    /// <summary>Reads the table of a pack. One that can't be read leaves this as it was, and the log says why.</summary>
    public void Load(string filePath, string forLogPath) {
        nint file = 0, block = 0;
        try {
            file = FileStreamNI.OpenFile(filePath, 0);
            if (file == 0) { Fail("Failed to open VFS file: " + filePath); return; }
            int length = FileStreamNI.GetFilesize(file);
            if (length < HeaderBytes) { Fail($"VFS file is too small: {filePath}, length: {length}"); return; }
            byte* header = stackalloc byte[HeaderBytes];
            if (!VFSLoader.TryReadExactly(file, (nint)header, HeaderBytes)) { Fail("Failed to read header from: " + filePath); return; }
            string magic = Encoding.UTF8.GetString(header, 4);
            if (magic != Magic) { Fail($"Invalid VFS file format: {filePath}, magic: {magic}"); return; }
            ulong at = *(ulong*)(header + 8), size = *(ulong*)(header + 16);
            if (!VFSLoader.TryValidateNativeReadRange(at, size, length, out int start, out int count)) {
                Fail($"Invalid metadata range: {filePath}, offset: {at}, size: {size}, fileLength: {length}, nativeLimit: {int.MaxValue}");
                return;
            }
            if (FileStreamNI.SeekTo(file, start, 0) < 0) { Fail($"Failed to seek metadata: {filePath}, offset: {at}"); return; }
            block = FileStreamNI.Alloc(count);
            if (block == 0) { Fail($"Failed to allocate memory for metadata, size: {size}"); return; }
            if (!VFSLoader.TryReadExactly(file, block, count)) { Fail($"Failed to read metadata from: {filePath}, expected: {size}"); return; }
            // Parsing copies the values into the map, so nothing points into the block when it is
            // freed below.
            ReadTable(new UnmanagedDataView(block, count), filePath);
        } catch (Exception e) {
            Fail($"Load CombineManifest {filePath} ({forLogPath}) failed: {e}");
        } finally {
            FileStreamNI.Free(block);
            if (file != 0) FileStreamNI.CloseFile(file);
        }
    }

    void ReadTable(UnmanagedDataView table, string filePath) {
        using var reader = new PtrBufferReader(table);
        uint count = reader.ReadUInt32();
        if (count > int.MaxValue) { Fail($"Invalid metadata entry count: {filePath}, count: {count}"); return; }
        // Around the entries lie 12 more bytes: the count (4) in front and the total size (8)
        // behind. Two entries thus need 2 * 16 + 12 = 44 bytes. The multiplication is done in
        // long, so a large count can't wrap, and the capacity reserved below stays bounded by the
        // bytes really read.
        if (count * (long)EntryBytes + 12 > table.length) {
            Fail($"Metadata entry count exceeds the managed limit: {filePath}, count: {count}, metaSize: {table.length}");
            return;
        }
        var offsets = new ConcurrentDictionary<ulong, ulong>(Environment.ProcessorCount, (int)count);
        for (uint i = 0; i < count; i++) {
            ulong key = reader.ReadUInt64();
            // A hash that occurs twice keeps the later offset.
            offsets[key] = reader.ReadUInt64();
        }
        // The sizes depend on both offsets and total, so they change together under the lock, and
        // clearing the old sizes makes the next GetBundleSize work them out anew.
        lock (_initLock) {
            _totalSize = reader.ReadUInt64();
            _bundleOffset = offsets;
            _bundleSize = null;
        }
    }

    static void Fail(string text) => AssetLogger.ReleaseLogError("[Tq5VFSData] " + text);

    public bool GetBundleOffset(ulong hash, out ulong offset) => _bundleOffset.TryGetValue(hash, out offset);

    /// <summary>The first call works out all sizes. Others see them only once they are complete.</summary>
    public bool GetBundleSize(ulong hash, out ulong size) {
        if (_bundleSize == null)
            lock (_initLock)
                if (_bundleSize == null) {
                    var sizes = new ConcurrentDictionary<ulong, ulong>();
                    CalculateBundleSizes(sizes);
                    _bundleSize = sizes;
                }
        return _bundleSize!.TryGetValue(hash, out size);
    }

    /// <summary>Files lie back to back: each ends where the next begins.</summary>
    public void CalculateBundleSizes(ConcurrentDictionary<ulong, ulong> bundleSizeDict) {
        var entries = _bundleOffset.ToArray();
        Array.Sort(entries, static (a, b) => a.Value.CompareTo(b.Value));
        for (int i = 0; i < entries.Length; i++) {
            // The total serves as the end position of the last file. With offsets 24 and 100 and a
            // total of 250, the sizes are 76 and 150. Two files at the same offset give the first
            // of them size 0 and a log entry.
            ulong from = entries[i].Value, to = i + 1 < entries.Length ? entries[i + 1].Value : _totalSize;
            if (to <= from) AssetLogger.ReleaseLogError("CalculateBundleSizes error!, size is 0");
            bundleSizeDict.TryAdd(entries[i].Key, to <= from ? 0 : to - from);
        }
    }
}
