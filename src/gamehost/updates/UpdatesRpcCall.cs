using Kestrix.Common;
using Kestrix.Core;
using MessagePack;

namespace Kestrix.GameHost.AOI;

/// <summary>A call of a method by name. Its bytes are the arguments, one after the other.</summary>
public sealed class UpdatesRpcCall : IUpdates, IResettable, IPoolManaged {
    byte[] arguments = [];

    public ReadOnlyMemory<byte> DataBytes { get; private set; }
    public long UpdateIndex { get; set; }
    public RpcCallType CallType { get; set; }
    public string? MethodName { get; set; }

    /// <summary>The arguments are copied once, for all who hear of the call: any of them may write MessagePack of its own.</summary>
    public void Init<TArguments>(RpcCallType callType, string methodName, TArguments arguments) where TArguments : struct, IRpcArguments {
        (MethodName, UpdateIndex, CallType) = (methodName, 0, callType);
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        arguments.Write(ref writer);
        ReadOnlySpan<byte> written = GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer);
        if (written.Length > this.arguments.Length) this.arguments = written.ToArray();
        else written.CopyTo(this.arguments);
        DataBytes = this.arguments.AsMemory(0, written.Length);
    }

    public bool TryReset() {
        (DataBytes, MethodName) = (default, null);
        return true;
    }

    public void ReturnPool() => ObjectPoolManager.Instance.GetObjectPool<UpdatesRpcCall>().Return(this);
}
