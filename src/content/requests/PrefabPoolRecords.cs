using Engine;
using Engine.Assets;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>Gets the number of the handle, the key of the asset and the copy; key 0 and no copy when it failed.</summary>
delegate void InstanceCallback(long handleId, ulong assetHash, SceneObject? instance);

/// <summary>A copy that nobody uses. Giving the record back destroys the copy, unless it was taken out first.</summary>
sealed partial class PooledObjectInfo : IPool, IDisposable, IRenewed {
    public SceneObject? SceneNode;
    public AssetElement? Template;
    public double RecycleTime;

    public partial void Renew();
    public void Revive() { }

    /// <summary>The copy, which is the caller's from now on.</summary>
    public SceneObject? TakeOut() {
        var instance = SceneNode;
        Renew();
        return instance;
    }

    public void Dispose() {
        PrefabPoolManager.DestroyInstance(Template, SceneNode);
        Renew();
    }
}

/// <summary>A copy that is to be made.</summary>
sealed partial class InstantiateTask : IPool, IDisposable, IRenewed {
    public ObjectTemplate? Prefab;
    public AssetElement? Template;
    public InstanceCallback? Callback;
    public long HandleId = -1;

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}

/// <summary>A copy out of the pool, on its way to whoever asked for it.</summary>
sealed partial class DelayedCallbackTask : IPool, IDisposable, IRenewed {
    public SceneObject? SceneNode;
    public AssetElement? Template;
    public InstanceCallback? Callback;
    public long HandleId = -1;
    public PrefabType PrefabType;

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
