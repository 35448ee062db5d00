/*
 * Has a compute program place the vertices of a region in a GPU buffer and reads them back while
 * frames go on. StartBake sets the values, dispatches and asks for the read; CheckCompletion goes
 * through the active slots and makes meshes from the reads that are done; Cancel destroys the
 * buffer and forgets the read. A slot holds one buffer and one read at most, so it has to be
 * cancelled before it is baked again.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Graphics;

namespace Vexmoor.TerrainColliderBake;

/// <summary>The graphics card places the vertices, and they are read back when it is done.</summary>
public sealed class GPUBakeStrategy(
    ComputeProgram computeShader, HeightmapDataViewer heightmapDataViewer, MeshFactory meshFactory,
    BakeSlotManager slotManager, int arraySize) : IBakeStrategy {
    const int GroupSide = 8;
    static readonly ValueName
        heightMap = "HeightMap", heightMapWidth = "HeightMapWidth", heightMapHeight = "HeightMapHeight",
        pixelRectX = "PixelRectX", pixelRectY = "PixelRectY", pixelRectWidth = "PixelRectWidth", pixelRectHeight = "PixelRectHeight",
        vertexSpacing = "VertexSpacing", gridWidth = "GridWidth", gridHeight = "GridHeight",
        positionOffset = "PositionOffset", scale = "Scale", vertices = "Vertices";

    readonly ComputeProgram _computeShader = computeShader;
    readonly int _kernelIndex = computeShader.FindKernel("CSMain");
    readonly HeightmapDataViewer _heightmapDataViewer = heightmapDataViewer;
    readonly MeshFactory _meshFactory = meshFactory;
    readonly BakeSlotManager _slotManager = slotManager;
    readonly int _arraySize = arraySize;
    readonly Operation<byte[]>?[] _readbackRequests = new Operation<byte[]>?[arraySize];
    readonly GpuBuffer?[] _buffers = new GpuBuffer?[arraySize];

    public void StartBake(MeshBakeInfo meshBakeInfo, int slotIndex) {
        // Without a kernel or a map the slot stays without a read. CheckCompletion doesn't take
        // that for unfinished work but reports no mesh, so that the baker counts a failed try.
        if (_kernelIndex < 0 || !_heightmapDataViewer.HeightMap.Alive()) return;
        var area = meshBakeInfo.pixelRect;
        // One vertex more than there are pixels along each side, so that neighbours meet: 64 by 64
        // pixels need 65 by 65, or 4225 vertices.
        int across = area.Width + 1, along = area.Height + 1;
        _computeShader.SetTexture(heightMap, _heightmapDataViewer.HeightMap);
        _computeShader.SetInt(pixelRectX, area.X);
        _computeShader.SetInt(pixelRectY, area.Y);
        _computeShader.SetInt(pixelRectWidth, area.Width);
        _computeShader.SetInt(pixelRectHeight, area.Height);
        _computeShader.SetInt(heightMapWidth, _heightmapDataViewer.HeightmapWidth);
        _computeShader.SetInt(heightMapHeight, _heightmapDataViewer.HeightmapHeight);
        _computeShader.SetInt(vertexSpacing, 1);
        _computeShader.SetInt(gridWidth, across);
        _computeShader.SetInt(gridHeight, along);
        _computeShader.SetVector(positionOffset, new(meshBakeInfo.positionOffset, 0));
        _computeShader.SetVector(scale, new(meshBakeInfo.scale, 0));
        var buffer = _buffers[slotIndex] = new(across * along, Marshal.SizeOf<Vector3>(), "Ground to touch");
        _computeShader.SetBuffer(vertices, buffer);
        // Rounded up so that the last vertices get a group too: 65 need 9 groups, while plain
        // division gives 8 and ends at 64.
        CommandList.Now.Dispatch(_computeShader, _kernelIndex, (across + GroupSide - 1) / GroupSide, (along + GroupSide - 1) / GroupSide);
        _readbackRequests[slotIndex] = buffer.ReadAsync();
    }

    public void CheckCompletion(Action<int, Mesh?> onMeshCreated) {
        for (int i = _slotManager.GetActiveSlotCount() - 1; i >= 0; i--) {
            int slot = _slotManager.ActiveSlot(i);
            var info = _slotManager.GetSlot(slot);
            if (info.bakeState != MeshBakeState.Baking || _readbackRequests[slot] is { IsDone: false }) continue;
            int across = info.pixelRect.Width + 1, along = info.pixelRect.Height + 1;
            var mesh = _readbackRequests[slot]?.Result is { } bytes
                ? _meshFactory.CreateMeshFromGPUData(MemoryMarshal.Cast<byte, Vector3>(bytes), across, along, across * along)
                : null;
            Cancel(slot);
            onMeshCreated(slot, mesh);
        }
    }

    public void Cancel(int slotIndex) {
        if ((uint)slotIndex >= (uint)_arraySize) return;
        _buffers[slotIndex]?.DestroyNow();
        (_buffers[slotIndex], _readbackRequests[slotIndex]) = (null, null);
    }

    /// <summary>
    /// Goes through all slots rather than the active ones, so it doesn't depend on their states;
    /// slots without a buffer pass without effect.
    /// </summary>
    public void Clear() { for (int i = 0; i < _arraySize; i++) Cancel(i); }
}
