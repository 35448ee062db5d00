namespace Client.Scripts;

/// <summary>The shared arrays of one state, so that none of them outlives the memory that it points into.</summary>
sealed class PinnedArrays {
    readonly List<WeakReference<LuaArrAccess64>> arrays = [];

    public void Add(LuaArrAccess64 array) {
        arrays.RemoveAll(a => !a.TryGetTarget(out var known) || known == array);
        arrays.Add(new(array));
    }

    public void ReleaseAll() {
        foreach (var array in arrays) if (array.TryGetTarget(out var pinned)) pinned.OnGC();
        arrays.Clear();
    }
}
