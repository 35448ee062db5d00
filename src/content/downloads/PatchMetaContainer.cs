/*
 * Reads the list of remote files from a binary file and keeps it by name index. Load checks the
 * record count against the size of the data, then reads record after record and passes those with
 * a name to Add, which fills both dictionaries. The loaded bytes are released on each way out,
 * after the reader.
 */
using Engine;
using ZkAsset;

namespace Client.Content;

/// <summary>All files that the delivery network has, by their index in <see cref="FileNameCache"/>.</summary>
public sealed class PatchMetaContainer {
    public const string FileName = "remotePatchMeta.data";
    /// <summary>
    /// The fixed numbers of a record take 4 + 8 + 8 + 4 + 4 + 4 + 2 = 34 bytes, which leaves 4 for
    /// the two texts.
    /// </summary>
    const int LeastRecord = 38;

    public readonly Dictionary<int, PatchMeta> PatchMetas = [];
    public readonly Dictionary<int, PatchMetaSummary> PathMetaSummaries = [];

    public void Add(PatchMeta meta) {
        int index = FileNameCache.GetOrRegisterIndex(meta.FileName);
        // A later record with the same name replaces the earlier one, in both dictionaries.
        PatchMetas[index] = meta;
        PathMetaSummaries[index] = new(meta.FileName, meta.DynamicId, meta.FileSize);
    }

    /// <summary>None when the file isn't there or is broken.</summary>
    public static PatchMetaContainer? Load(string path) {
        if (!File.Exists(path)) return null;
        var data = LoadBytesUtils.LoadDataFromFilePath(path, false);
        if (data.IsNull()) return null;
        try {
            using var reader = new PtrBufferReader(data);
            uint count = reader.ReadUInt32();
            // 100 bytes can hold at most (100 - 4) / 38 = 2 records, so a count of 3 is refused
            // before anything is built.
            if (count > (data.length - 4) / LeastRecord) {
                Log.Error($"{path} is broken: it can't hold {count} records");
                return null;
            }
            var all = new PatchMetaContainer();
            for (; count > 0; count--) {
                // The fields are read in the order in which they are written here, so moving one
                // would shift all that follow.
                var meta = new PatchMeta { FileName = reader.ReadAscii(), FileSize = reader.ReadUInt32() };
                reader.ReadUInt64();                    // two halves of a checksum; the signed list has a better one
                reader.ReadUInt64();
                (meta.Version, meta.PatchVersion, meta.PackageName, meta.Offset, meta.DynamicId) =
                    (reader.ReadUInt32(), reader.ReadUInt32(), reader.ReadAscii(), reader.ReadUInt32(), reader.ReadUInt16());
                if (meta.FileName.Length > 0) all.Add(meta);
            }
            return all;
        } finally { LoadBytesUtils.ReleaseUnmanagedView(ref data); }
    }
}
