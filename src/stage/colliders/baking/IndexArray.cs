namespace Vexmoor.TerrainColliderBake;

/// <summary>A few of many numbers, as a list without an order: each gets a small number of its own while it is in.</summary>
public sealed class IndexArray {
    readonly int _externalArraySize, _internalArraySize;
    readonly int[] _externalToInternalMap, _internalToExternalMap, _activeInternalIndices;
    readonly Stack<int> _freeInternalIndices;
    int _activeCount;

    public IndexArray(int internalArraySize, int externalArraySize) {
        if (internalArraySize < 1) throw new ArgumentException("internalArraySize must be greater than 0", nameof(internalArraySize));
        if (externalArraySize < 1) throw new ArgumentException("externalArraySize must be greater than 0", nameof(externalArraySize));
        (_internalArraySize, _externalArraySize) = (internalArraySize, externalArraySize);
        _externalToInternalMap = new int[externalArraySize];
        _internalToExternalMap = new int[internalArraySize];
        _activeInternalIndices = new int[internalArraySize];
        _freeInternalIndices = new(internalArraySize);
        Clear();
    }

    public int ActiveCount => _activeCount;
    /// <summary>The small numbers in use come first.</summary>
    public int[] ActiveIndices => _activeInternalIndices;

    /// <summary>The small number, the same as before if it has one; -1 when there is none left, or no such index.</summary>
    public int Allocate(int externalIndex) {
        if ((uint)externalIndex >= (uint)_externalArraySize) return -1;
        if (_externalToInternalMap[externalIndex] is >= 0 and var known) return known;
        if (!_freeInternalIndices.TryPop(out int free)) return -1;
        (_externalToInternalMap[externalIndex], _internalToExternalMap[free]) = (free, externalIndex);
        _activeInternalIndices[_activeCount++] = free;
        return free;
    }

    /// <summary>False when it had none.</summary>
    public bool Release(int externalIndex) {
        if ((uint)externalIndex >= (uint)_externalArraySize || _externalToInternalMap[externalIndex] < 0) return false;
        int known = _externalToInternalMap[externalIndex];
        _externalToInternalMap[externalIndex] = -1;
        _activeInternalIndices[Array.IndexOf(_activeInternalIndices, known, 0, _activeCount)] = _activeInternalIndices[--_activeCount];
        _freeInternalIndices.Push(known);
        return true;
    }

    public int GetExternalIndex(int internalIndex) => (uint)internalIndex < (uint)_internalArraySize ? _internalToExternalMap[internalIndex] : -1;

    public void Clear() {
        Array.Fill(_externalToInternalMap, -1);
        _freeInternalIndices.Clear();
        for (int i = _internalArraySize - 1; i >= 0; i--) _freeInternalIndices.Push(i);
        _activeCount = 0;
    }
}
