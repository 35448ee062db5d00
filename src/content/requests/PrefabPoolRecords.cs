using Engine.Assets;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>Gets the number of the handle, the key of the asset and the copy; key 0 and no copy when it failed.</summary>
delegate void InstanceCallback(long handleId, ulong assetHash, SceneObject? instance);

/// <summary>A copy that nobody uses. Giving the record back destroys the copy, unless it was taken out first.</summary>
sealed class PooledObjectInfo : IPool, IDisposable {
    public SceneObject? SceneNode;
    public ulong AssetHash;
    public double RecycleTime;

    public void Revive() => (SceneNode, AssetHash, RecycleTime) = (null, 0, 0);

    /// <summary>The copy, which is the caller's from now on.</summary>
    public SceneObject? TakeOut() {
        var instance = SceneNode;
        Revive();
        return instance;
    }

    public void Dispose() {
        if (AssetHash != 0) PrefabPoolManager.Instance.DestroyInstance(AssetHash, SceneNode);
        Revive();
    }
}

/// <summary>A copy that is to be made.</summary>
sealed class InstantiateTask : IPool, IDisposable {
    public ObjectTemplate? Prefab;
    public ulong AssetHash;
    public InstanceCallback? Callback;
    public long HandleId = -1;

    public void Revive() => (Prefab, AssetHash, Callback, HandleId) = (null, 0, null, -1);
    public void Dispose() => Revive();
}

/// <summary>A copy out of the pool, on its way to whoever asked for it.</summary>
sealed class DelayedCallbackTask : IPool, IDisposable {
    public SceneObject? SceneNode;
    public ulong AssetHash;
    public InstanceCallback? Callback;
    public long HandleId = -1;
    public PrefabType PrefabType;

    public void Revive() => (SceneNode, AssetHash, Callback, HandleId, PrefabType) = (null, 0, null, -1, PrefabType.PT_DEFAULT);
    public void Dispose() => Revive();
}
