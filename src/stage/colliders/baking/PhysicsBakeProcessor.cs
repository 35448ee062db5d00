/*
 * Runs the collision bake of each slot as a job and keeps the mesh beside its handle until that
 * job has ended. StartPhysicsBake fills a slot, repeated calls of CheckCompletion pass finished
 * meshes to the callback, and Cancel gives an unfinished one back to the pool. CheckCompletion and
 * Clear look only at active slots, so a slot has to stay active while its bake runs.
 */
using Engine.Graphics;
using Engine.Jobs;

namespace Vexmoor.TerrainColliderBake;

/// <summary>Has meshes prepared for collisions. Until that is done, nobody else touches them.</summary>
public sealed class PhysicsBakeProcessor(BakeSlotManager slotManager, MeshPool meshPool, int arraySize) {
    readonly int _arraySize = arraySize;
    readonly JobHandle[] _jobHandles = new JobHandle[arraySize];
    readonly PhysicsBakeMeshJob[] _jobs = new PhysicsBakeMeshJob[arraySize];
    readonly Mesh?[] _pendingMeshes = new Mesh?[arraySize];
    readonly BakeSlotManager _slotManager = slotManager;
    readonly MeshPool _meshPool = meshPool;

    public void StartPhysicsBake(int slotIndex, Mesh mesh) {
        if ((uint)slotIndex >= (uint)_arraySize) return;
        _pendingMeshes[slotIndex] = mesh;
        _jobs[slotIndex] = new() { meshInstanceID = mesh.Id };
        _jobHandles[slotIndex] = Job.Run(_jobs[slotIndex]);
    }

    public void CheckCompletion(Action<int, Mesh> onComplete) {
        for (int i = _slotManager.GetActiveSlotCount() - 1; i >= 0; i--) {
            int slot = _slotManager.ActiveSlot(i);
            if (_pendingMeshes[slot] is not { } mesh || !_jobHandles[slot].IsDone) continue;
            (_pendingMeshes[slot], _jobHandles[slot]) = (null, default);
            // The slot is already empty here, so the callback may start another bake in it.
            onComplete(slot, mesh);
        }
    }

    public void Cancel(int slotIndex) {
        if ((uint)slotIndex >= (uint)_arraySize) return;
        // The job works on the mesh and Release clears it, so the wait must come first.
        _jobHandles[slotIndex].Wait();
        _meshPool.Release(_pendingMeshes[slotIndex]);
        (_pendingMeshes[slotIndex], _jobHandles[slotIndex]) = (null, default);
    }

    public void Clear() { for (int i = 0; i < _slotManager.GetActiveSlotCount(); i++) Cancel(_slotManager.ActiveSlot(i)); }
}
