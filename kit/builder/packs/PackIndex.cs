using System.Buffers.Binary;
using System.Text;
using Client.Content;
using ZkAsset;

namespace Builder;

/// <summary>The files that an index names, as tools want them: all in a row.</summary>
static class PackIndex {
    const int RecordBytes = 27;

    /// <summary>The records of bundles and of single files. Throws when the index is broken.</summary>
    public static List<StoredFileMeta> Read(string vfs) => Read(vfs, out _);

    /// <summary>The same, and the files that go by their own paths.</summary>
    public static List<StoredFileMeta> Read(string vfs, out List<string> paths) {
        byte[] data = File.ReadAllBytes(Path.Combine(vfs, AssetMetaMapper.FileName));
        var all = new List<StoredFileMeta>();
        int at = 0;
        ReadSection(static () => new BundleFileMeta());
        ReadSection(static () => new BytesFileMeta());
        using var rest = new BinaryReader(new MemoryStream(data, at, data.Length - at));
        paths = new(rest.ReadInt32());
        for (int i = paths.Capacity; i > 0; i--) {
            paths.Add(Encoding.ASCII.GetString(rest.ReadBytes(rest.ReadUInt16())));
            rest.ReadUInt16();                          // its package
        }
        return all;

        void ReadSection(Func<StoredFileMeta> make) {
            if (at > data.Length - 4) throw new InvalidDataException("the index ends too early");
            uint count = BinaryPrimitives.ReadUInt32LittleEndian(data.AsSpan(at));
            at += 4;
            if (count > (data.Length - at) / RecordBytes) throw new InvalidDataException($"the index can't hold {count} records");
            for (; count > 0; count--, at += RecordBytes) {
                var record = data.AsSpan(at, RecordBytes);
                var meta = make();
                meta.AssetHash = BinaryPrimitives.ReadUInt64LittleEndian(record);
                meta.LoadType = (LoadType)record[8];
                meta.DynamicResId = BinaryPrimitives.ReadUInt16LittleEndian(record[9..]);
                meta.FileNameHash = BinaryPrimitives.ReadUInt64LittleEndian(record[11..]);
                meta.VFSNameHash = BinaryPrimitives.ReadUInt64LittleEndian(record[19..]);
                all.Add(meta);
            }
        }
    }

    /// <summary>The bytes of the file that holds a resource; none when they aren't there.</summary>
    public static byte[]? FileOf(string vfs, StoredFileMeta meta) {
        string path = Path.Combine(vfs, meta.VFSFileName);
        if (!File.Exists(path)) return null;
        if (!meta.CombineVfs) return File.ReadAllBytes(path);
        var table = VFSLoader.FastGetVfsData(path, meta.VFSFileName, meta.FileName);
        return table.GetBundleOffset(meta.FileNameHash, out ulong offset) && table.GetBundleSize(meta.FileNameHash, out ulong size)
            ? VFSLoader.ReadBytes(path, offset, size)
            : null;
    }
}
