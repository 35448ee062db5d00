using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Property.Common;

namespace Kestrix.GameHost.AOI;

/// <summary>
/// Makes the updates that collectors take. Pushed ones are delivered at once: they come from pools, and properties only point at their bytes.
/// Pulled ones wait in a history: they are new and own their bytes.
/// </summary>
public static class UpdateCreator {
    public static IUpdates CreatePropertyUpdate(AOINotifyPolicy policy, in PropertyChange change) {
        UpdatesProperty update = Take<UpdatesProperty>(policy);
        update.Init(policy, change);
        return update;
    }

    /// <summary>The first bytes of the message, which isn't copied.</summary>
    public static IUpdates CreateRawUpdate(AOINotifyPolicy policy, RpcCallType callType, byte[]? message, int length) {
        var memory = new ReadOnlyMemory<byte>(message, 0, length);
        UpdatesRaw update = Take<UpdatesRaw>(policy);
        update.Init(callType, memory);
        return update;
    }

    /// <summary>The same for a message of the framework.</summary>
    public static IUpdates CreateSysUpdate(AOINotifyPolicy policy, RpcCallType callType, byte[]? message, int length) {
        var memory = new ReadOnlyMemory<byte>(message, 0, length);
        UpdatesSys update = Take<UpdatesSys>(policy);
        update.Init(callType, memory);
        return update;
    }

    public static IUpdates CreateRpcCallUpdate<TArguments>(AOINotifyPolicy policy, RpcCallType callType, string methodName, TArguments arguments)
        where TArguments : struct, IRpcArguments {
        UpdatesRpcCall update = Take<UpdatesRpcCall>(policy);
        update.Init(callType, methodName, arguments);
        return update;
    }

    static T Take<T>(AOINotifyPolicy policy) where T : class, IResettable, new() =>
        policy == AOINotifyPolicy.PUSH ? ObjectPoolManager.Instance.GetObjectPool<T>().Get() : new T();
}
