using Engine;
using ZkAsset;

/// <summary>A file that the delivery network has, and where its bytes lie there.</summary>
public sealed class PatchMeta {
    public string FileName = "", PackageName = "";
    public uint FileSize, Version, PatchVersion, Offset;
    public ushort DynamicId;
}

/// <summary>What package sizes are summed up from.</summary>
public readonly record struct PatchMetaSummary(string FileName, ushort DynamicId, uint FileSize);

/// <summary>All files that the delivery network has, by their index in <see cref="FileNameCache"/>.</summary>
public sealed class PatchMetaContainer {
    const int LeastRecord = 38;

    public readonly Dictionary<int, PatchMeta> PatchMetas = [];
    public readonly Dictionary<int, PatchMetaSummary> PathMetaSummaries = [];

    public void Add(PatchMeta meta) {
        int index = FileNameCache.GetOrRegisterIndex(meta.FileName);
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
            if (count > (data.length - 4) / LeastRecord) {
                Log.Error($"{path} is broken: it can't hold {count} records");
                return null;
            }
            var all = new PatchMetaContainer();
            for (; count > 0; count--) {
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

public static class PatchMetaCalculateUtils {
    /// <summary>The records of those files that are not here yet, and the sum of their sizes.</summary>
    public static List<PatchMeta> CalculateNeedDownloadMetas(int[]? fileNames, PatchMetaContainer? container, out uint totalSize, bool checkLocalPath, bool checkCachePath) {
        var need = new List<PatchMeta>();
        totalSize = 0;
        foreach (int name in container == null ? [] : fileNames ?? []) {
            if (name <= 0 || !container!.PatchMetas.TryGetValue(name, out var meta)) continue;
            if (checkCachePath && LauncherUtils.IsFilePatched(meta.FileName)) continue;
            if (checkLocalPath && File.Exists(RuntimeUtils.CombinationFullVFSPath(meta.FileName))) continue;
            need.Add(meta);
            totalSize += meta.FileSize;
        }
        return need;
    }
}

/// <summary>Files that lie next to each other in one package.</summary>
public sealed class DownloadMetaGroup {
    public string PackageName = "";
    public readonly List<PatchMeta> PatchMetas = [];
    public uint TotalSize;

    /// <summary>Sorts and sums up, before the download.</summary>
    public void BuildRemoteMeta() {
        PatchMetas.Sort(static (a, b) => a.Offset.CompareTo(b.Offset));
        TotalSize = 0;
        foreach (var meta in PatchMetas) TotalSize += meta.FileSize;
    }
}
