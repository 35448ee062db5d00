using System.Buffers.Binary;
using System.Text;
using Engine;
using Tq5.Security;
using Vexmoor.Base;
using ZkAsset;

namespace Client.Content;

/// <summary>
/// Records of content files, by the number of their name in <see cref="FileNameCache"/>. A file of records stays as it is:
/// loading it finds the names, and a record is decoded when somebody wants it. Main thread.
/// </summary>
public sealed class PatchMetaContainer {
    /// <summary>What the delivery network has, what came with the program, and what lies in the patch folder.</summary>
    public const string FileName = "remotePatchMeta.data", BuiltInFileName = "builtinMeta.data", LocalFileName = "localPatchMeta.data";

    // A record: name, size, checksum (two halves), two versions, package name, offset, group. Each name has its length before it.
    const int LengthSize = 2, ComparedSize = 20, ToPackage = 28, AfterPackage = 6, LeastRecord = LengthSize + ToPackage + LengthSize + AfterPackage;
    const int WriteBuffer = 10 * 1024 * 1024;

    /// <summary>Decoded records. They go before the others.</summary>
    public Dictionary<int, PatchMeta> PatchMetas;

    /// <summary>Records that still lie in their file, which may be that of another container.</summary>
    public Dictionary<int, PatchMetaSummary> PathMetaSummaries;

    UnmanagedDataView _unmanagedData;
    MMapPtr _mmapPtr;
    bool _useUnmanagedData, _ownsMMap = true;
    string _containerTag;

    public PatchMetaContainer(string tag = "", int summaryCapacity = 0, int recordCapacity = 0) {
        _containerTag = tag;
        PathMetaSummaries = new(Math.Max(summaryCapacity, 0));
        PatchMetas = new(Math.Max(recordCapacity, 0));
    }

    public bool IsEmpty => PatchMetas.Count + PathMetaSummaries.Count == 0;

    bool HasData => _mmapPtr.mmapPtr != 0;

    unsafe ReadOnlySpan<byte> Data => new((void*)_mmapPtr.mmapPtr, _mmapPtr.size);

    // ---- files ----

    /// <summary>Maps the file, or reads it into memory. A broken one gives no record at all.</summary>
    public void Load(string fullPath, bool useMapping, string tag) {
        Clear();
        _containerTag = tag;
        _ownsMMap = true;
        _useUnmanagedData = !useMapping;
        if (useMapping) {
            _mmapPtr = LoadBytesUtils.ApplyMMapPtrByPath(fullPath, true);
            if (_mmapPtr.IsInvalid) AssetLogger.ReleaseLogError($"[PatchMetaContainer:{tag}] Failed to MMap: {fullPath}");
        } else {
            _unmanagedData = LoadBytesUtils.LoadDataFromFilePath(fullPath, false);
            if (_unmanagedData.IsNull()) AssetLogger.ReleaseLogError($"[PatchMetaContainer:{tag}] Failed to load: {fullPath}");
            else _mmapPtr = new MMapPtr(0, _unmanagedData.pointer, _unmanagedData.length);
        }
        BuildMetaIndex();
    }

    /// <summary>Finds the names of all records. One whose name must not become a path is left out.</summary>
    public void BuildMetaIndex() => Read(0, static (self, _) => {
        var data = self.Data;
        uint count = self.SafeReadUInt32(data, 0);
        if (count > (data.Length - sizeof(uint)) / LeastRecord)
            throw new InvalidDataException($"[PatchMetaContainer:{self._containerTag}] {count} records don't fit in {data.Length} bytes");
        (self.PathMetaSummaries, self.PatchMetas) = (new((int)count), new((int)count));
        for (int position = sizeof(uint); count > 0; count--) {
            int nameLength = self.SafeReadUInt16(data, position);
            string name = self.SafeReadString(data, position + LengthSize, nameLength);
            int packageLength = self.SafeReadUInt16(data, position + LengthSize + nameLength + ToPackage);
            // Names become paths in the patch folder. The signed list and its signature come like any other file.
            if (name is PatchPathRules.ManifestFileName or PatchPathRules.SignatureFileName || PatchPathRules.IsAllowed(name))
                self.PathMetaSummaries[FileNameCache.GetOrRegisterIndex(name)] = new(position, self);
            else AssetLogger.ReleaseLogError($"[PatchMetaContainer:{self._containerTag}] a record is left out, its name leads elsewhere: {name}");
            position += nameLength + packageLength + LeastRecord;
        }
        return true;
    });

    /// <summary>Writes all records. The file that is there stays until the new one is whole; a failure throws.</summary>
    public void SaveToPath(string path) {
        PatchMeta[] all = [.. PatchMetas.Keys.Union(PathMetaSummaries.Keys).ToArray().Select(DeserializePatchMeta).OfType<PatchMeta>()];
        var writer = new ByteBufferWriter(WriteBuffer);
        writer.WriteUInt32((uint)all.Length);
        foreach (var meta in all) {
            writer.WriteAscii(meta.FileName);
            writer.WriteUInt32(meta.FileSize);
            writer.WriteUInt64(meta.Checksum1);
            writer.WriteUInt64(meta.Checksum2);
            writer.WriteUInt32(meta.Version);
            writer.WriteUInt32(meta.PatchVersion);
            writer.WriteAscii(meta.PackageName);
            writer.WriteUInt32(meta.Offset);
            writer.WriteUInt16(meta.DynamicId);
        }
        WholeFile.Update(path, writer.GetOutByteBuffer());
    }

    // ---- records ----

    /// <summary>The record, decoded each time; none for an unknown name.</summary>
    public PatchMeta? DeserializePatchMeta(int fileNameIndex) =>
        PatchMetas.TryGetValue(fileNameIndex, out var meta) ? meta
        : PathMetaSummaries.TryGetValue(fileNameIndex, out var summary) ? summary.Container?.DeserializePatchMetaFromOffset(summary.Offset) : null;

    /// <summary>The record, which stays decoded from now on; none for an unknown name.</summary>
    public PatchMeta? GetOrDeserializePatchMeta(int fileNameIndex) {
        if (PatchMetas.TryGetValue(fileNameIndex, out var known)) return known;
        if (DeserializePatchMeta(fileNameIndex) is not { } meta) return null;
        PatchMetas[fileNameIndex] = meta;
        PathMetaSummaries.Remove(fileNameIndex);
        return meta;
    }

    public PatchMeta? DeserializePatchMetaFromOffset(int offset) => Read(offset, static (self, offset) => {
        var data = self.Data;
        int nameLength = self.SafeReadUInt16(data, offset), fields = offset + LengthSize + nameLength;
        int packageLength = self.SafeReadUInt16(data, fields + ToPackage), end = fields + ToPackage + LengthSize + packageLength;
        return new PatchMeta {
            FileName = self.SafeReadString(data, offset + LengthSize, nameLength),
            FileSize = self.SafeReadUInt32(data, fields),
            Checksum1 = self.SafeReadUInt64(data, fields + 4),
            Checksum2 = self.SafeReadUInt64(data, fields + 12),
            Version = self.SafeReadUInt32(data, fields + 20),
            PatchVersion = self.SafeReadUInt32(data, fields + 24),
            PackageName = self.SafeReadString(data, fields + ToPackage + LengthSize, packageLength),
            Offset = self.SafeReadUInt32(data, end),
            DynamicId = self.SafeReadUInt16(data, end + 4)
        };
    });

    public void AddData(PatchMeta meta) => PatchMetas[meta.FileNameIndex] = meta;

    public void RemoveData(string? fileName) {
        int index = FileNameCache.TryGetIndex(fileName);
        PatchMetas.Remove(index);
        PathMetaSummaries.Remove(index);
        if (IsEmpty) Clear();
    }

    // ---- single fields, read in place ----

    public string ReadFileNameAt(int offset) =>
        Read(offset, static (self, offset) => self.SafeReadString(self.Data, offset + LengthSize, self.SafeReadUInt16(self.Data, offset))) ?? "";

    public uint ReadFileSizeAt(int offset) => Read(offset, static (self, offset) => self.SafeReadUInt32(self.Data, self.FieldsOf(offset)));

    public ushort ReadDynamicIdAt(int offset) => Read(offset, static (self, offset) => {
        int package = self.FieldsOf(offset) + ToPackage;
        return self.SafeReadUInt16(self.Data, package + LengthSize + self.SafeReadUInt16(self.Data, package) + 4);
    });

    /// <summary>Size and checksum of both records are equal, byte for byte.</summary>
    public bool CompareChecksumBytes(int offset, PatchMetaContainer other, int otherOffset) {
        var own = Read(offset, static (self, offset) => self.ComparedAt(offset));
        return own.Length > 0 && own.SequenceEqual(other.Read(otherOffset, static (self, offset) => self.ComparedAt(offset)));
    }

    ReadOnlySpan<byte> ComparedAt(int offset) {
        int fields = FieldsOf(offset);
        ValidateReadRange(fields, ComparedSize);
        return Data.Slice(fields, ComparedSize);
    }

    int FieldsOf(int offset) => offset + LengthSize + SafeReadUInt16(Data, offset);

    // ---- several containers ----

    /// <summary>Takes over all records of another one, which has to stay open for them.</summary>
    public void Merge(PatchMetaContainer other) {
        foreach (var (index, summary) in other.PathMetaSummaries) PathMetaSummaries[index] = summary;
        foreach (var (index, meta) in other.PatchMetas) PatchMetas[index] = meta;
    }

    /// <summary>Forgets what is the same here as there.</summary>
    public void RemoveSameMeta(PatchMetaContainer local) {
        foreach (var (index, summary) in local.PathMetaSummaries) {
            if (!PathMetaSummaries.TryGetValue(index, out var own) || !own.IsSame(summary)) continue;
            PathMetaSummaries.Remove(index);
            PatchMetas.Remove(index);
        }
    }

    /// <summary>Decodes the records that lie in files of other containers, so that those can be closed.</summary>
    public void DeserializeOtherContainerSummaries() {
        var others = PathMetaSummaries.Where(pair => pair.Value.Container != this).ToList();
        foreach (var (index, summary) in others) {
            if (summary.Container?.DeserializePatchMetaFromOffset(summary.Offset) is not { } meta) {
                Clear();
                return;
            }
            PatchMetas[index] = meta;
            PathMetaSummaries.Remove(index);
        }
        AssetLogger.ReleaseLog($"[PatchMetaContainer:{_containerTag}] 反序列化完成: {others.Count}个");
    }

    /// <summary>Takes over the open file of another container, whose own records there are good as long as this one lives.</summary>
    public void TransferMMapFrom(PatchMetaContainer? sourceContainer) {
        if (sourceContainer == null) {
            AssetLogger.ReleaseLogError("[PatchMetaContainer] TransferMMapFrom: sourceContainer is null");
            return;
        }
        ClearMMap();
        (_mmapPtr, _unmanagedData, _useUnmanagedData) = (sourceContainer._mmapPtr, sourceContainer._unmanagedData, sourceContainer._useUnmanagedData);
        (_ownsMMap, sourceContainer._ownsMMap) = (true, false);
        AssetLogger.ReleaseLog($"[PatchMetaContainer:{_containerTag}] 转移 MMap 所有权来自 [{sourceContainer._containerTag}]");
    }

    /// <summary>Only these records of another container, whose file was taken over before.</summary>
    public void CopySummariesAndMetasFrom(PatchMetaContainer source, List<int> summaries, List<int> metas) {
        (PathMetaSummaries, PatchMetas) = (new(summaries.Count), new(metas.Count));
        foreach (int index in summaries) if (source.PathMetaSummaries.TryGetValue(index, out var summary)) PathMetaSummaries[index] = new(summary.Offset, this);
        foreach (int index in metas) if (source.PatchMetas.TryGetValue(index, out var meta)) PatchMetas[index] = meta;
    }

    // ---- the end ----

    public void Clear() {
        PatchMetas.Clear();
        PathMetaSummaries.Clear();
        ClearMMap();
    }

    public void ClearMMap() {
        if (_ownsMMap && HasData) {
            if (_useUnmanagedData) LoadBytesUtils.ReleaseUnmanagedView(ref _unmanagedData);
            else LoadBytesUtils.ReleaseMMapPtr(_mmapPtr);
        }
        (_mmapPtr, _unmanagedData) = (MMapPtr.Zero, UnmanagedDataView.NullValue);
    }

    // ---- reads that stay inside the file ----

    public ushort SafeReadUInt16(ReadOnlySpan<byte> data, int offset) => BinaryPrimitives.ReadUInt16LittleEndian(At(data, offset, sizeof(ushort)));
    public uint SafeReadUInt32(ReadOnlySpan<byte> data, int offset) => BinaryPrimitives.ReadUInt32LittleEndian(At(data, offset, sizeof(uint)));
    public ulong SafeReadUInt64(ReadOnlySpan<byte> data, int offset) => BinaryPrimitives.ReadUInt64LittleEndian(At(data, offset, sizeof(ulong)));
    public string SafeReadString(ReadOnlySpan<byte> data, int offset, int length) => length == 0 ? "" : Encoding.ASCII.GetString(At(data, offset, length));

    ReadOnlySpan<byte> At(ReadOnlySpan<byte> data, int offset, int length) {
        ValidateReadRange(offset, length);
        return data.Slice(offset, length);
    }

    /// <summary>Throws unless the range lies in the file.</summary>
    public void ValidateReadRange(int offset, int length) {
        if ((long)offset + length > _mmapPtr.size)
            throw new InvalidDataException($"[PatchMetaContainer:{_containerTag}] 读取越界: offset={offset}, length={length}, size={_mmapPtr.size}");
        if (offset < 0) throw new InvalidDataException($"[PatchMetaContainer:{_containerTag}] offset 为负: offset={offset}");
        if (length < 0) throw new InvalidDataException($"[PatchMetaContainer:{_containerTag}] length 为负: length={length}");
    }

    // A file that is broken in one place is not to be trusted in the others.
    T? Read<T>(int offset, Func<PatchMetaContainer, int, T> read) where T : allows ref struct {
        if (!HasData) return default;
        try { return read(this, offset); } catch (InvalidDataException e) {
            AssetLogger.ReleaseLogError(e.Message);
            Clear();
            return default;
        }
    }
}
