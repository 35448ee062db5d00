using Kestrix.Core;

namespace Kestrix.Protocol;

// The messages of the hot paths give back the byte strings that their senders took from the pool.
// Nothing else may hold these then: they are reset. Fields not named here may hold ordinary byte strings.
static class PooledByteStrings {
    static readonly ObjectPool<ByteString> s_pool = ObjectPoolManager.Instance.GetObjectPool<ByteString>();

    public static void Return(ByteString? first, ByteString? second, ByteString? third) {
        Return(first, null);
        Return(second, null);
        Return(third, null);
    }

    /// <summary>Resets a byte string, and gives it back unless it is the message's own one.</summary>
    public static void Return(ByteString? value, ByteString? own) {
        if (value != null && value.TryReset() && value != own) s_pool.Keep(value);
    }
}

public sealed partial class EntityMessage {
    // They stay with the message, so that one that comes out of its pool brings along what a call needs.
    ByteString? ownEntityId, ownMethodName, ownParameters;

    /// <summary>Points at slices of the sender's buffer until the message is returned. A slice without an array leaves its field absent.</summary>
    public void AttachSlices(ArraySegment<byte> entityId, ArraySegment<byte> methodName, ArraySegment<byte> parameters) {
        _entityId = Attach(ref ownEntityId, entityId);
        _methodName = Attach(ref ownMethodName, methodName);
        _parameters = Attach(ref ownParameters, parameters);
    }

    static ByteString? Attach(ref ByteString? own, ArraySegment<byte> slice) =>
        slice.Array == null ? null : ByteString.AttachPooledBytes(own ??= new ByteString(), slice);

    public void OnDestruction() {
        PooledByteStrings.Return(_entityId, ownEntityId);
        PooledByteStrings.Return(_methodName, ownMethodName);
        PooledByteStrings.Return(_parameters, ownParameters);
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
