/*
 * Works out the vertices of regions in jobs on the processor, with one job and one native array of
 * positions per slot. StartBake starts the job, CheckCompletion goes through the active slots and
 * turns finished positions into meshes, and Cancel waits and frees, after success too. The
 * positions therefore belong to the slot from StartBake to Cancel, and a slot has to be cancelled
 * before it is baked again.
 */
using Engine.Graphics;
using Engine.Jobs;

namespace Vexmoor.TerrainColliderBake;

/// <summary>A job for each region.</summary>
public sealed class CPUBakeStrategy(
    HeightmapDataViewer heightmapDataViewer, MeshFactory meshFactory, BakeSlotManager slotManager, int arraySize) : IBakeStrategy {
    readonly HeightmapDataViewer _heightmapDataViewer = heightmapDataViewer;
    readonly MeshFactory _meshFactory = meshFactory;
    readonly BakeSlotManager _slotManager = slotManager;
    readonly int _arraySize = arraySize;
    readonly JobHandle[] _jobHandles = new JobHandle[arraySize];
    readonly CPUBakeJob[] _jobs = new CPUBakeJob[arraySize];

    public void StartBake(MeshBakeInfo meshBakeInfo, int slotIndex) {
        if (_heightmapDataViewer.IsEmptyData()) return;
        var area = meshBakeInfo.pixelRect;
        var job = _jobs[slotIndex] = new() {
            heightMapPixels = _heightmapDataViewer.CachedHeightMapPixels,
            heightMapWidth = _heightmapDataViewer.HeightmapWidth, heightMapHeight = _heightmapDataViewer.HeightmapHeight,
            pixelRectX = area.X, pixelRectY = area.Y, pixelRectWidth = area.Width, pixelRectHeight = area.Height, vertexSpacing = 1,
            gridWidth = area.Width + 1, gridHeight = area.Height + 1, scale = meshBakeInfo.scale, positions = new((area.Width + 1) * (area.Height + 1))
        };
        _jobHandles[slotIndex] = Job.Run(job);
    }

    public void CheckCompletion(Action<int, Mesh?> onMeshCreated) {
        for (int i = _slotManager.GetActiveSlotCount() - 1; i >= 0; i--) {
            int slot = _slotManager.ActiveSlot(i);
            if (_slotManager.GetSlot(slot).bakeState != MeshBakeState.Baking || !_jobHandles[slot].IsDone) continue;
            var mesh = _jobs[slot].positions.Length > 0 ? _meshFactory.CreateMeshFromCPUJob(_jobs[slot]) : null;
            // The mesh has to be made before this, as it frees the positions. The callback comes
            // after, since it may set the slot waiting for another try.
            Cancel(slot);
            onMeshCreated(slot, mesh);
        }
    }

    public void Cancel(int slotIndex) {
        if ((uint)slotIndex >= (uint)_arraySize) return;
        // A running job still writes to the positions, so they can't be freed before it ends.
        _jobHandles[slotIndex].Wait();
        _jobs[slotIndex].positions.Dispose();
        (_jobHandles[slotIndex], _jobs[slotIndex]) = (default, default);
    }

    public void Clear() { for (int i = 0; i < _slotManager.GetActiveSlotCount(); i++) Cancel(_slotManager.ActiveSlot(i)); }
}
