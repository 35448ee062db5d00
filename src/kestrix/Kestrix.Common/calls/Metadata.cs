namespace Kestrix.Common;

/// <summary>Which component of an entity class has a callable method. Filled by the first entity of each class.</summary>
public sealed class Metadata {
    readonly Dictionary<(Type, string), uint> _rpcComponentIdMeta = [];
    readonly HashSet<Type> _typesMark = [];

    public static Metadata Instance { get; } = new();

    Metadata() { }

    /// <summary>The component's id, or 0.</summary>
    public uint ResolveRpcComponetId(Type entityType, string name) => _rpcComponentIdMeta.GetValueOrDefault((entityType, name));

    public bool EntityRpcMetadataFound(Type entityType) => _typesMark.Contains(entityType);

    public void SetEntityRpcMetadataMark(Type entityType) => _typesMark.Add(entityType);

    public void RegisterComponentInfo(Type entityType, Type componentType, uint componentId) {
        foreach (string name in TypeRpcMethodCache.GetRpcMethods(componentType).RpcMethodDescriptorMap.Keys)
            _rpcComponentIdMeta.Add((entityType, name), componentId);
    }
}
