namespace Vexmoor.CustomScene.Runtime.Utility;

/// <summary>Numbers from 0 on; one that is free again is given out first.</summary>
public sealed class IdAllocator {
    int _nextID;
    Stack<int>? _usedIDs;

    public int Allocate() => _usedIDs != null && _usedIDs.TryPop(out int id) ? id : _nextID++;

    public void Free(int id) { if (id >= 0) (_usedIDs ??= new()).Push(id); }
}
