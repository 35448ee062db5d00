using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Logging;

[assembly: EntityDefinition]

namespace Kestrix.ClientForEngine;

/// <summary>The player before an avatar is chosen. Hands to the facade what the game must see.</summary>
public class ClientAccount : BaseClientAccount {
    VexmoorClient? _engineClient;

    public ClientAccount(string? entityId) : base(entityId) => Log.Info("Client Account created");

    private protected override void EnterClient() {
        _engineClient = VexmoorClient.BindAccount(this);
        _engineClient?.RaiseAccountCreated();
    }

    private protected override void LeaveClient() {
        _engineClient?.RaiseAccountDestroyed();
        VexmoorClient.UnbindAccount(this);
        _engineClient = null;
        base.LeaveClient();
    }

    public override void OnCallRpcMessage(uint messageTypeId, ReadOnlyMemory<byte> memory) => _engineClient?.RaiseMsgReceived(messageTypeId, memory);

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void OnLoginQueueNotify(long queueNo, long totalQueNum, long remaingWaitTime) =>
        _engineClient?.RaiseLoginQueueNotify(queueNo, totalQueNum, remaingWaitTime);

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void OnQueueFinishedNotify() => _engineClient?.RaiseQueueFinishedNotify();
}
