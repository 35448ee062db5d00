using Engine.Graphics;

namespace Vexmoor.TerrainColliderBake;

/// <summary>A slot for each region of the ground. Those with work under way are also in a list, and those that wait are counted.</summary>
public sealed class BakeSlotManager(int maxActiveSlots, int arraySize) {
    readonly int _arraySize = arraySize;
    readonly MeshBakeInfo[] _bakeSlots = new MeshBakeInfo[arraySize];
    readonly IndexArray _activeSlotIndices = new(maxActiveSlots, arraySize);
    int pending, first;                                 // no slot before this one waits

    /// <summary>An empty one when there is no such slot.</summary>
    public MeshBakeInfo GetSlot(int slotIndex) => IsSlot(slotIndex) ? _bakeSlots[slotIndex] : default;

    public void SetSlot(int slotIndex, MeshBakeInfo info) {
        if (!IsSlot(slotIndex)) return;
        var old = _bakeSlots[slotIndex].bakeState;
        _bakeSlots[slotIndex] = info;
        UpdateActiveSlotIndex(slotIndex, old, info.bakeState);
    }

    public void UpdateSlotState(int slotIndex, MeshBakeState newState) {
        if (!IsSlot(slotIndex)) return;
        var old = _bakeSlots[slotIndex].bakeState;
        _bakeSlots[slotIndex].bakeState = newState;
        UpdateActiveSlotIndex(slotIndex, old, newState);
    }

    public void UpdateSlotState(int slotIndex, MeshBakeState newState, bool isDone, Action<Mesh>? callback) {
        if (!IsSlot(slotIndex)) return;
        (_bakeSlots[slotIndex].bIsDone, _bakeSlots[slotIndex]._DoneCallback) = (isDone, callback);
        UpdateSlotState(slotIndex, newState);
    }

    public void ClearSlot(int slotIndex) => UpdateSlotState(slotIndex, MeshBakeState.Empty, false, null);

    public void ClearAll() {
        for (int i = 0; i < _arraySize; i++) ClearSlot(i);
        _activeSlotIndices.Clear();
    }

    /// <summary>This one if it waits, else the lowest that does; -1 when none waits.</summary>
    public int FindPendingSlot(int preferred = -1) {
        if (pending == 0) return -1;
        if (IsSlot(preferred) && _bakeSlots[preferred].bakeState == MeshBakeState.Pending) return preferred;
        while (_bakeSlots[first].bakeState != MeshBakeState.Pending) first++;
        return first;
    }

    public void UpdateActiveSlotIndex(int slotIndex, MeshBakeState oldState, MeshBakeState newState) {
        if (newState == MeshBakeState.Pending) first = Math.Min(first, slotIndex);
        pending += (newState == MeshBakeState.Pending ? 1 : 0) - (oldState == MeshBakeState.Pending ? 1 : 0);
        if (IsActive(oldState) == IsActive(newState)) return;
        if (IsActive(newState)) _activeSlotIndices.Allocate(slotIndex); else _activeSlotIndices.Release(slotIndex);
    }

    public int[] GetActiveSlotIndices() => _activeSlotIndices.ActiveIndices;
    public int GetActiveSlotCount() => _activeSlotIndices.ActiveCount;
    public int GetExternalIndex(int internalIndex) => _activeSlotIndices.GetExternalIndex(internalIndex);

    /// <summary>The slot at a place of that list. Whoever lets slots leave it goes through it from the end.</summary>
    internal int ActiveSlot(int place) => GetExternalIndex(GetActiveSlotIndices()[place]);

    bool IsSlot(int index) => (uint)index < (uint)_arraySize;
    static bool IsActive(MeshBakeState state) => state is MeshBakeState.Baking or MeshBakeState.PhysicsBaking;
}
