using Kestrix.Core;

namespace Kestrix.Protocol;

// The messages of the hot paths give back the byte strings that their senders took from the pool.
// Nothing else may hold these then: they are reset. Fields not named here may hold ordinary byte strings.
static class PooledByteStrings {
    static readonly ObjectPool<ByteString> s_pool = ObjectPoolManager.Instance.GetObjectPool<ByteString>();

    public static void Return(ByteString? first, ByteString? second, ByteString? third) {
        if (first != null) s_pool.Return(first);
        if (second != null) s_pool.Return(second);
        if (third != null) s_pool.Return(third);
    }
}

public sealed partial class EntityMessage {
    public void OnDestruction() {
        PooledByteStrings.Return(_entityId, _methodName, _parameters);
        PooledByteStrings.Return(_sessionId, _context, null);
    }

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
