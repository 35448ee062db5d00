using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Logging;

namespace Kestrix.ClientForEngine;

/// <summary>The player in the world. Hands to the facade what the game must see.</summary>
public class ClientAvatar : BaseClientAvatar {
    VexmoorClient? _engineClient;

    public ClientAvatar(string? entityId) : base(entityId) => Log.Info("Client Avatar created");

    /// <summary>How the last binding on the micro-service gate went.</summary>
    public bool IsGateCallerIdBinded { get; set; }

    private protected override void EnterClient() {
        _engineClient = VexmoorClient.BindAvatar(this);
        _engineClient?.RaiseAvatarCreated();
    }

    private protected override void LeaveClient() {
        _engineClient?.RaiseAvatarDestroyed();
        VexmoorClient.UnbindAvatar(this);
        _engineClient = null;
        base.LeaveClient();
    }

    public override void OnCallRpcMessage(uint messageTypeId, ReadOnlyMemory<byte> memory) => _engineClient?.RaiseMsgReceived(messageTypeId, memory);

    [RpcMethod(RpcKind.CLIENT_STUB)]
    public void SwitchToAccountCB() => _engineClient?.OnSwitchToAccountCB();

    private protected override void OnBound(bool status) {
        IsGateCallerIdBinded = status;
        if (status) {
            Log.Info("msgate connected");
            _engineClient?.OnMsGateConnected();
        } else {
            Log.Error("msgate connect failed");
            _engineClient?.OnMsGateConnectFailed(MicroServiceConnectFailedReason.Failed);
        }
    }
}
