/*
 * Loads a waypoint file and answers which waypoint a cell belongs to. ReadFromFile takes the map's
 * size from the head, leaves the grid of layer 0 in the file, and hands what follows to ReadLayers
 * and then ReadNodes, which fill the two dictionaries. GetWayPointRef afterwards goes to the file
 * for layer 0 and to GridLayerDict for the others. Nodes come from a pool and go back through
 * DropNodes. Reads of single cells share one small buffer, so they must not run at the same time.
 */
using System.Runtime.InteropServices;
using Client.Content;
using Vexmoor;
using Vexmoor.Base;

namespace Client.Navigation;

/// <summary>
/// The waypoints of a scene, and which of them serves each cell. Those of the lowest layer are read from the file whenever somebody asks, so it stays
/// open until <see cref="Dispose"/>.
/// </summary>
public sealed unsafe partial class WayPointMapRuntimeData : IWayPointNet, IDisposable {
    /// <summary>
    /// These limits belong to the bit layout of BuildGridLayerKey: an x of 2048 would reach the
    /// sign bit, and a layer of 256 would spill into z.
    /// </summary>
    public static int MAX_INDEX_NUM = 2048, MAX_LAYER_NUM = 256;
    public readonly int BASE_INFO_OFFSET_BYTES = 8, NORMAL_DATA_LEN_BYTES = 4, NORMAL_GRID_DATA_READ_SIZE = 4;

    public uint Width, Height;
    public readonly Dictionary<uint, WayPointNode> WayPointNodeDict = [];
    public readonly Dictionary<int, uint> GridLayerDict = [];
    public FilePtrInfo? GridDataFilePtr;

    readonly WayPointSearch search;
    nint m_kReadBufferDataPtr;
    string m_kFileName = "";

    /// <summary>
    /// The search keeps this map and asks it for links while it runs, so it can be made before
    /// there are any waypoints.
    /// </summary>
    public WayPointMapRuntimeData() => search = new(this);

    /// <summary>A file that is damaged is told in the log, and the map has no waypoints: half a net leads long ways round, or nowhere.</summary>
    public void ReadFromFile(FilePtrInfo? filePtr, string fileName) {
        if (filePtr == null) {
            GS_Debug.LogError("WayPointMapRuntimeData ReadFromFile filePtr is null!");
            return;
        }
        m_kFileName = fileName;
        Width = (uint)ReadIntFromFile(filePtr, filePtr.StartOffset);
        Height = (uint)ReadIntFromFile(filePtr, filePtr.StartOffset + 4);
        GridDataFilePtr = filePtr;
        // The grid begins at byte 12 and takes 4 bytes a cell, so a map of 100 x 50 has its layers
        // and nodes from byte 20012 on.
        long tail = BASE_INFO_OFFSET_BYTES + NORMAL_DATA_LEN_BYTES + 4L * Width * Height, left = filePtr.FileSize - tail;
        // A negative size has become a huge one by the cast to uint and fails here as well. Within
        // the limit the product above can't overflow a long.
        if (Width > ushort.MaxValue || Height > ushort.MaxValue || left < 0) {
            GS_Debug.LogError("{0} has no waypoints for {1} x {2} cells: it is {3} bytes long", fileName, Width, Height, filePtr.FileSize);
            Width = Height = 0;
            return;
        }
        // Without a tail the map still knows its size and file, so layer 0 can be asked.
        if (left == 0) {
            GS_Debug.LogWarning("路点数据为空");
            return;
        }
        nint buffer = MemoryBufferFactory.Instance.AllocateBlock((int)left, MemoryTag.WayPointMap);
        if (buffer == 0) {
            GS_Debug.LogError("WayPointMapRuntimeData ReadFromFile tempReadBuffer is null! allocSize:{0}, sceneName:{1}", left, fileName);
            return;
        }
        try {
            int readSize = MapFiles.Read(filePtr, (int)tail, buffer, (int)left);
            // The layers come first because their count tells where the nodes begin. Both readers
            // work on spans over the buffer, which is freed below, so they have to copy out what
            // they keep.
            if (readSize == left && ReadLayers(new((void*)buffer, (int)left / 4), out var nodes) && ReadNodes(nodes)) return;
            if (readSize < left)
                GS_Debug.LogError("WayPointMapRuntimeData ReadFromFile Error! readSize:{0}, leftSizeBytes:{1}, fileSize:{2}", readSize, left, filePtr.FileSize);
            else GS_Debug.LogError("{0} ends in the middle of its waypoints", fileName);
            DropNodes();
            GridLayerDict.Clear();
            // With no width and height LoadNormalLayerData answers 0 for any cell, though the file
            // stays attached.
            Width = Height = 0;
        } finally { MemoryBufferFactory.Instance.FreeBlock(buffer); }
    }

    /// <summary>
    /// Expects a count and then that many pairs of key and waypoint number; rest is what follows
    /// them. The first of two equal keys wins.
    /// </summary>
    bool ReadLayers(ReadOnlySpan<int> words, out ReadOnlySpan<int> rest) {
        GridLayerDict.Clear();
        rest = default;
        int count = words.Length > 0 ? words[0] : -1;
        // Counted as long, so that a damaged count can't overflow and pass. Seven words have room
        // for 3 pairs, while a count of 4 would need 9.
        if (count < 0 || 1 + 2L * count > words.Length) return false;
        GridLayerDict.EnsureCapacity(count);
        for (int i = 1; i < 1 + 2 * count; i += 2) {
            if (GridLayerDict.TryAdd(words[i], (uint)words[i + 1])) continue;
            GetLayerDataKeyInfo(words[i], out int x, out int z, out int layer);
            GS_Debug.Log("GridLayerDict添加重复的key:{0}, x:{1}, z:{2}, layer:{3}", words[i], x, z, layer);
        }
        rest = words[(1 + 2 * count)..];
        return true;
    }

    /// <summary>
    /// On false the nodes read so far remain in the dictionary, and the caller has to drop them.
    /// </summary>
    bool ReadNodes(ReadOnlySpan<int> words) {
        DropNodes();
        int count = words.Length > 0 ? words[0] : -1;
        if (count < 0) return false;
        words = words[1..];
        for (int i = 0; i < count; i++) {
            // Serialize reads through a bare pointer without knowing where the data ends, so the
            // record's length is checked before.
            long size = WayPointNode.SizeOf(words);
            if (size < 0) return false;
            var node = HObjectPool<WayPointNode>.Pop();
            fixed (int* start = words) node.Serialize((nint)start, out _, false);
            // Moves on before the test for duplicates, so that a repeated waypoint is skipped as a
            // whole record.
            words = words[(int)(size / 4)..];
            if (WayPointNodeDict.TryAdd(node.Id, node)) continue;
            GS_Debug.LogError("WayPointNodeDict添加重复的key! id:{0}, i:{1}, wayPointNode:{2}", node.Id, i, node);
            HObjectPool<WayPointNode>.Push(node);
        }
        return true;
    }

    // ---- which waypoint serves a cell ----

    /// <summary>Its number; 0 when there is none.</summary>
    public uint GetWayPointRef(int x, int z, int layer) {
        if (layer == 0) return LoadNormalLayerData(x, z);
        if (GridLayerDict.TryGetValue(BuildGridLayerKey(x, z, layer), out uint id)) return id;
        GS_Debug.LogError("GetWayPointRef failed! x:{0}, z:{1}, layer:{2}", x, z, layer);
        return 0;
    }

    public int BuildGridLayerKey(int x, int z, int layer) {
        // Twelve bits for x, twelve for z and eight for the layer: x 3, z 5 and layer 2 give
        // 3147010, which GetLayerDataKeyInfo takes apart again. The casts to uint turn negative
        // values away.
        if ((uint)x < MAX_INDEX_NUM && (uint)z < MAX_INDEX_NUM && (uint)layer < MAX_LAYER_NUM) return x << 20 | z << 8 | layer;
        GS_Debug.LogError("BuildGridLayerKey params Error! x:{0}, z:{1}, MAX_INDEX_NUM:{2}, layer:{3}, MAX_LAYER_NUM:{4}",
            x, z, MAX_INDEX_NUM, layer, MAX_LAYER_NUM);
        return 0;
    }

    public void GetLayerDataKeyInfo(int key, out int x, out int z, out int layer) => (x, z, layer) = (key >> 20, key >> 8 & 0xFFF, key & 0xFF);

    public uint LoadNormalLayerData(int x, int z) {
        if (GridDataFilePtr is not { } file) {
            GS_Debug.LogError("LoadNormalLayerData m_kGridDataFilePtr is null!");
            return 0;
        }
        // Cells outside the map, negative ones included, belong to no waypoint, and that is not
        // logged.
        if ((uint)x >= Width || (uint)z >= Height) return 0;
        if (m_kReadBufferDataPtr == 0) m_kReadBufferDataPtr = MemoryBufferFactory.Instance.AllocateBlock(NORMAL_GRID_DATA_READ_SIZE, MemoryTag.WayPointMap);
        // With a Height of 50 the cell x 2, z 3 has index 103 and lies at byte 424.
        int place = BASE_INFO_OFFSET_BYTES + NORMAL_DATA_LEN_BYTES + 4 * CalcGridIndex(x, z);
        return MapFiles.Read(file, place, m_kReadBufferDataPtr, NORMAL_GRID_DATA_READ_SIZE) < NORMAL_GRID_DATA_READ_SIZE ? 0 : *(uint*)m_kReadBufferDataPtr;
    }

    public int ReadIntFromFile(FilePtrInfo filePtr, int offsetPos) {
        if (filePtr.FilePtr == 0) {
            GS_Debug.LogError("filePtr is null!");
            return 0;
        }
        int value;
        FileStreamNI.SeekTo(filePtr.FilePtr, offsetPos, 0);
        return FileStreamNI.ReadFile(filePtr.FilePtr, (nint)(&value), sizeof(int)) < sizeof(int) ? 0 : value;
    }

    /// <summary>
    /// Cells with the same x lie next to each other, so the factor is Height and not Width.
    /// </summary>
    public int CalcGridIndex(int x, int z) => z + x * (int)Height;
    public int CalcNormalGridDataStartPos() => BASE_INFO_OFFSET_BYTES;
    /// <summary>
    /// Counted in words, not bytes: 3 entries give 7, the index at which ReadLayers finds the nodes
    /// if no key came twice.
    /// </summary>
    public int CalcGridLayerDictStartPos() => 2 * GridLayerDict.Count + 1;

    // ---- its file ----

    public void OpenFilePtr() { if (GridDataFilePtr == null && m_kFileName != "") GridDataFilePtr = MapFiles.Open(m_kFileName); }

    /// <summary>
    /// Keeps the name, so OpenFilePtr can open the file again. Until then layer 0 answers 0 with an
    /// error, while the higher layers still work from memory.
    /// </summary>
    public void CloseFilePtr() {
        if (GridDataFilePtr != null && m_kFileName != "") MapFiles.Close(m_kFileName);
        GridDataFilePtr = null;
    }

    public void Dispose() {
        if (m_kReadBufferDataPtr != 0) MemoryBufferFactory.Instance.FreeBlock(m_kReadBufferDataPtr);
        m_kReadBufferDataPtr = 0;
        GridLayerDict.Clear();
        DropNodes();
        CloseFilePtr();
    }

    /// <summary>
    /// Whoever still holds one of these nodes must let go of it, as the pool may hand it out for
    /// another waypoint.
    /// </summary>
    void DropNodes() {
        foreach (var node in WayPointNodeDict.Values) HObjectPool<WayPointNode>.Push(node);
        WayPointNodeDict.Clear();
    }
}
