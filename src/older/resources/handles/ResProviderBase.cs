using Engine;
using Engine.Scenes;
using Vexmoor.Base;
using ZkAsset;

namespace Vexmoor.ZkAsset;

/// <summary>What one requester got.</summary>
public sealed class ResProviderBase(long guid) {
    object? assetObj, typeObj;
    LoadType objType = LoadType.Unknown;
    MMapPtr mmapPtr;

    public long ProviderGuid => guid;
    public bool IsSetObject { get; private set; }
    public bool IsContainMMapPtr() => !mmapPtr.IsInvalid;
    public object? GetDataObject() => assetObj;
    public EngineObject? GetAssetObject() => assetObj as EngineObject;
    public MMapPtr GetMMapPtr() => mmapPtr;

    /// <summary>The object itself, or a component of it.</summary>
    public T? GetAssetType<T>() where T : class => (T?)(typeObj ??= assetObj as T ?? (assetObj is SceneObject node && node.Alive() ? node.Get<T>() : null));

    public void SetObject(object? obj, LoadType type) => (assetObj, objType, IsSetObject) = (obj, type, true);
    public void SetMMapPtr(MMapPtr ptr, LoadType type) => (mmapPtr, objType, IsSetObject) = (ptr, type, true);

    /// <summary>Copies of templates and scenes go with it; everything else belongs to its bundle.</summary>
    public void Dispose() {
        if (objType == LoadType.SceneNode && assetObj is SceneObject node && node.Alive()) node.Destroy();
        (assetObj, typeObj, objType, IsSetObject, mmapPtr) = (null, null, LoadType.Unknown, false, MMapPtr.Zero);
    }
}
