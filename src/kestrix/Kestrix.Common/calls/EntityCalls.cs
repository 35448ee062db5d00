using Kestrix.Base;
using Kestrix.Common.Micro;
using Kestrix.Common.Network;
using Kestrix.Logging;
using Kestrix.Rpc;
using MessagePack;

namespace Kestrix.Common;

/// <summary>How calls by name reach an entity or one of its components.</summary>
public partial class BaseEntity {
    TypeRpcMethods? rpcMethods;

    /// <summary>The entity's own callable methods.</summary>
    TypeRpcMethods RpcMethods => rpcMethods ??= TypeRpcMethodCache.GetRpcMethods(GetType());

    /// <summary>No two callable methods of an entity and its components may share a name.</summary>
    public void CheckCallableConflictName() {
        Dictionary<string, RpcMethodDescriptor> own = RpcMethods.RpcMethodDescriptorMap;
        if (_ownedComponents is not { Count: > 0 }) return;
        HashSet<string> names = [.. own.Keys];
        foreach (string name in _ownedComponents.SelectMany(component => TypeRpcMethodCache.GetRpcMethods(component.GetType()).RpcMethodDescriptorMap.Keys)) {
            if (!names.Add(name)) throw new RpcMethodConflictException($"Conflict Method {name} is registered on type {GetType().FullName}'s components");
        }
    }

    /// <summary>The method of that name, and whom it belongs to: the entity or one of its components.</summary>
    public virtual (object? Target, RpcMethodDescriptor? Method) GetCallableInfo(string methodName) {
        if (RpcMethods.RpcMethodDescriptorMap.TryGetValue(methodName, out RpcMethodDescriptor? method)) return (this, method);
        BaseComponent? usual = GetComponentById(Metadata.Instance.ResolveRpcComponetId(GetType(), methodName));
        if (Has(usual)) return (usual, method);
        if (_ownedComponents == null) return default;
        foreach (BaseComponent component in _ownedComponents) if (Has(component)) return (component, method); // another server may number them otherwise
        return default;

        bool Has(BaseComponent? component) =>
            component != null && TypeRpcMethodCache.GetRpcMethods(component.GetType()).RpcMethodDescriptorMap.TryGetValue(methodName, out method);
    }

    /// <summary>
    /// Answers a call that arrived with its arguments as MessagePack values. What can't be routed or read is logged and dropped;
    /// what the method throws reaches the caller.
    /// </summary>
    public void CallEntityRpcMethod(RpcKind mask, string method, ReadOnlyMemory<byte> memory, ChannelContext? channelCtx, OnPushContext? onPushCtx = null) {
        if (FindCallable(mask, method) is not ({ } target, { } descriptor)) return;
        var reader = new MessagePackReader(memory);
        Call(target, descriptor, ref reader, channelCtx ?? (object?)onPushCtx, method,
            static (method, index) => $"method: {method}, param num: {index}, error");
    }

    /// <summary>Hands the reply of a service call to the method that the call named.</summary>
    public void OnCallMicroServiceImpl(RpcStatus status, string method, ulong ctxId, byte[]? responseData) {
        if (FindCallable(RpcKind.SRV_REPLY_STUB, method) is not ({ } target, { } descriptor)) return;
        if (descriptor.ParameterCount != 2) {
            Log.Warn($"method: `{method}` of entity type: {GetType().Name} should have 2 parameters");
            return;
        }
        var reader = new MessagePackReader(responseData ?? []);
        Call(target, descriptor, ref reader, new CallServiceContext(ctxId, status), method, static (method, _) => $"method: {method}, error");
    }

    (object?, RpcMethodDescriptor?) FindCallable(RpcKind mask, string method) {
        (object? target, RpcMethodDescriptor? descriptor) = GetCallableInfo(method);
        if (descriptor == null) {
            Log.Warn($"no rpc method: `{method}` found for entity type: {GetType().Name}");
        } else if ((descriptor.Attribute.RpcKind & mask) == 0) {
            Log.Warn($"method: `{method}` of entity type: {GetType().Name} is not a target kind rpc method");
            return default;
        }
        return (target, descriptor);
    }

    static void Call(
        object target, RpcMethodDescriptor descriptor, ref MessagePackReader reader, object? context, string method, Func<string, int, string> undecodable) {
        int reading = 0;
        FrameworkProfiler.Tell(method, static (profiler, method) => profiler.BeforeDeserializeRpcParam(method));
        try {
            descriptor.GetCaller()(target, ref reader, context, ref reading, method);
        } catch (Exception e) when (reading >= 0 && !HostileMessageException.IsBehind(e)) {
            Log.Exception(e, undecodable(method, reading));
            return;
        } catch (Exception e) {
            Log.Exception(e, $"call rpc method failed: {method}");
            throw;
        }
        FrameworkProfiler.Tell(method, static (profiler, method) => profiler.AfterInvokeRpc(method));
    }

    /// <summary>A typed game message has come for the entity. The memory is only valid during the call.</summary>
    public virtual void OnCallRpcMessage(uint messageTypeId, ReadOnlyMemory<byte> memory) =>
        Log.Warn($"OnCallRpcMessage not implemented for entity type: {GetType().Name}, msgTypeId: {messageTypeId}");

    public virtual void OnCallMessageRaw(ReadOnlyMemory<byte> memory) =>
        Log.Warn($"OnCallMessageRaw not implemented for entity type: {GetType().Name}, memory: {Convert.ToHexString(memory.Span)}");

    public virtual void OnCallMessageSys(ReadOnlyMemory<byte> memory) =>
        Log.Warn($"OnCallMessageSys not implemented for entity type: {GetType().Name}, memory: {Convert.ToHexString(memory.Span)}");
}
