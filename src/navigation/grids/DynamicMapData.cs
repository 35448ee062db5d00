/*
 * Opens the grid map of a scene and owns its memory, blocks and file until Dispose.
 * ParseFromFilePtr takes one of two ways: ReadAll brings the whole file into AllDataPtr and
 * decodes the blocks that exist, while ReadHead reads the head alone and leaves the blocks to
 * DoLoadMapBlock. Both pass the head through SetHead before any block is decoded. The records of
 * cells come from the shared GridDataPool, whose Resetting event the map listens to from its
 * constructor until Dispose.
 */
using System.Numerics;
using Client.Content;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>
/// The grid map of a scene out of its file: all of it at once, or in blocks round the player. It has its file to itself until <see cref="Dispose"/>.
/// </summary>
public sealed unsafe partial class DynamicMapData : IDisposable {
    public string SceneName = "";
    public bool m_bIsLoadAll;
    public MapHeadInfo MapHeadInfo = new();
    public Dictionary<int, MapBlock> MapBlockDict = new(256);
    /// <summary>The whole file, when all of it was read.</summary>
    public nint AllDataPtr;
    /// <summary>
    /// Stays 0 in a map read all at once, whose head lies at the start of AllDataPtr.
    /// </summary>
    public nint MapHeadPtr;
    public int MapHeadLen;
    /// <summary>Its blocks follow the player.</summary>
    public bool IsUpdateAOI = true;

    FilePtrInfo? m_kFilePtr;
    string m_kFileName = "";
    bool isOpenedByPath;

    DynamicMapData(FilePtrInfo file, bool isLoadAll) {
        (m_kFilePtr, m_bIsLoadAll) = (file, isLoadAll);
        // The subscription keeps the map reachable from the pool, so a map that is dropped without
        // Dispose stays in memory.
        GridDataPool.Instance.Resetting += TryRemoveAllUseGridData;
    }

    /// <summary>None when the file is no whole grid map; the log then says why.</summary>
    public static DynamicMapData? ParseFromFilePtr(string fileName, FilePtrInfo? filePtr, bool isLoadAll) {
        if (filePtr == null) {
            GS_Debug.LogError("ParseFromFilePtr ClientMapData.ParseFrom filePtr is zero! fileName:" + fileName);
            return null;
        }
        var map = new DynamicMapData(filePtr, isLoadAll) { SceneName = fileName };
        if (isLoadAll ? map.ReadAll() : map.ReadHead()) return map;
        (map.m_kFilePtr, map.IsUpdateAOI) = (null, false);              // the file stays with the caller
        // With IsUpdateAOI off, this frees what the failed map had allocated but leaves out ReInit
        // on the pool, which other maps may be using.
        map.Dispose();
        return null;
    }

    /// <summary>The same out of a file anywhere.</summary>
    public static DynamicMapData? ParseFromFilePath(string filePath, bool isLoadAll) {
        nint handle = FileStreamNI.OpenFile(filePath, 0);
        if (handle == 0) return null;
        var map = ParseFromFilePtr(filePath, new(handle, 0, 0), isLoadAll);
        // A failed map has let go of the file without closing it, so the handle is closed here.
        if (map == null) FileStreamNI.CloseFile(handle);
        else map.isOpenedByPath = true;
        return map;
    }

    bool ReadAll() {
        int size = m_kFilePtr!.FileSize;
        AllDataPtr = FileStreamNI.Alloc(size);
        if (AllDataPtr == 0) {
            GS_Debug.LogError("dynamicMapData.AllDataPtr is null! fileName:" + SceneName);
            return false;
        }
        int length = ReadAt(0, AllDataPtr, size);
        // The number of bytes really read also stands in for the file size, so the head is judged
        // by what is in memory.
        if (!SetHead(AllDataPtr, length, length)) return false;
        MapBlockDict.EnsureCapacity(MapHeadInfo.BlockHeadInfoCount);
        for (int i = 0; i < MapHeadInfo.BlockHeadInfoCount; i++)
            if (!MapHeadInfo.BlockHeadInfoList![i].IsNull) MapBlockDict.Add(i, Decode(new(), i, AllDataPtr + MapHeadInfo.BlockHeadInfoList[i].NormalDataPos));
        // Has to wait for all blocks, because a cell at the edge of one has neighbours in the
        // next.
        CalcGridCorner();
        return true;
    }

    bool ReadHead() {
        int size = 0;
        // The file starts with the size of its head, these four bytes included. A short read, or a
        // size outside 1 to FileSize, leaves MapHeadPtr at 0 and so ends in the error below.
        if (ReadAt(0, (nint)(&size), sizeof(int)) == sizeof(int) && size > 0 && size <= m_kFilePtr!.FileSize)
            MapHeadPtr = MemoryBufferFactory.Instance.AllocateBlock(size, MemoryTag.DynamicMap);
        if (MapHeadPtr == 0) {
            GS_Debug.LogError("ParseFromFilePtr read error! readSize:{0}, mapHeadLen:{1}", m_kFilePtr!.FileSize, size);
            return false;
        }
        MapHeadLen = size;
        // Passes the size of the whole file, as the blocks lie beyond the bytes read here.
        return SetHead(MapHeadPtr, ReadAt(0, MapHeadPtr, size), m_kFilePtr!.FileSize);
    }

    bool SetHead(nint start, int length, int fileSize) {
        if (MapHeadInfo.Read(start, length, fileSize, out string fault) is { } head) {
            MapHeadInfo = head;
            return true;
        }
        GS_Debug.LogError("{0} is no whole grid map: {1}", SceneName, fault);
        return false;
    }

    int ReadAt(int place, nint to, int size) => MapFiles.Read(m_kFilePtr!, place, to, size);

    MapBlock Decode(MapBlock block, int blockIndex, nint from) {
        (block.DynamicMapData, block.BlockHeadInfo) = (this, MapHeadInfo.BlockHeadInfoList![blockIndex]);
        block.Serialize(from, out _, false);
        return block;
    }

    // ---- its file ----

    public void SetFileName(string name) {
        if (m_kFileName != "") GS_Debug.LogError("之前的FileRelativePath不为空! m_kFileRelativePath:" + m_kFileName);
        m_kFileName = name;
    }

    public void OpenFilePtr() { if (m_kFilePtr == null && m_kFileName != "") m_kFilePtr = MapFiles.Open(m_kFileName); }

    /// <summary>
    /// A file opened by path is closed through its own handle, a named one through MapFiles; one
    /// with neither is only forgotten, as its closing is left to others.
    /// </summary>
    public void CloseFilePtr() {
        if (m_kFilePtr == null) return;
        if (isOpenedByPath) m_kFilePtr.CloseFile();
        else if (m_kFileName != "") MapFiles.Close(m_kFileName);
        m_kFilePtr = null;
    }

    /// <summary>Gives back the file, all blocks, and the records of its cells.</summary>
    public void Dispose() {
        if (IsUpdateAOI) LocalPlayerPos = Vector3.Zero;
        FileStreamNI.Free(AllDataPtr);
        AllDataPtr = 0;
        foreach (var block in MapBlockDict.Values) block.Dispose();
        MapBlockDict.Clear();
        CloseFilePtr();
        if (MapHeadPtr != 0) MemoryBufferFactory.Instance.FreeBlock(MapHeadPtr);
        (MapHeadPtr, MapHeadLen) = (0, 0);
        // Comes before ReInit, so that a reset raised there can't make this map write to slots of
        // blocks it has just disposed.
        GridDataPool.Instance.Resetting -= TryRemoveAllUseGridData;
        if (IsUpdateAOI) GridDataPool.Instance.ReInit();
    }

    public string DataToString() => "";
}
