using Kestrix.Core;

namespace Kestrix.Protocol;

// The messages of the hot paths give back the byte strings that their senders took from the pool.
// Nothing else may hold these then: they are reset. Fields not named here may hold ordinary byte strings.
static class PooledByteStrings {
    static readonly ObjectPool<ByteString> s_pool = ObjectPoolManager.Instance.GetObjectPool<ByteString>();

    public static void Return(params ReadOnlySpan<ByteString?> values) {
        foreach (ByteString? value in values) if (value != null) s_pool.Return(value);
    }
}

public sealed partial class EntityMessage {
    public void OnDestruction() => PooledByteStrings.Return(_entityId, _methodName, _parameters, _sessionId, _context);

    partial void ReturnByteStrings() => OnDestruction();
}

public sealed partial class ChannelEntityInfo {
    public void OnDestruction() => PooledByteStrings.Return(_entityId, _type, _info);

    partial void ReturnByteStrings() => OnDestruction();
}

public sealed partial class ClientEntityInfo {
    public void OnDestruction() => PooledByteStrings.Return(_entityId, _type, _info);

    partial void ReturnByteStrings() => OnDestruction();
}

public sealed partial class PropertySyncClientMessage {
    public void OnDestruction() => PooledByteStrings.Return(_ownerid, _name, _value);

    partial void ReturnByteStrings() => OnDestruction();
}
