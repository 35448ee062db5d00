using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;
using Void = Kestrix.Protocol.Void;

namespace Kestrix.Common.Micro;

/// <summary>One connection to the micro-service gate: agrees on a session key within ten seconds, then beats every ten.</summary>
public sealed class MicroGateHandler(MicroClient client) : IGateClientMicroService<IClientGateMicroServiceStub> {
    public const int HEARTBEAT_INTERVAL_SECONDS = 10;
    internal static TimeSpan HeartbeatInterval { get; set; } = TimeSpan.FromSeconds(HEARTBEAT_INTERVAL_SECONDS);
    internal static TimeSpan HandshakeTimeout { get; set; } = TimeSpan.FromSeconds(10);

    ulong timerId; // of the handshake, then of the heartbeat

    public override void OnChannelConnected() {
        base.OnChannelConnected();
        if (!client.IsCurrent(this)) return;
        if (!client.NeedsKey) {
            DispatchMicroConnectedEvent();
            return;
        }
        timerId = TimerManager.Instance.AddTimeout(HandshakeTimeout, id => {
            if (id != timerId) return;
            Log.Warn("the micro-service gate has not finished the handshake");
            client.Disconnect(true);
            client.Listener.OnMicroConnectFailed();
        });
        Stub.RequestEncryptToken(new Void());
    }

    public override void ResponseEncryptToken(EncryptToken message) {
        if (!client.IsCurrent(this)) return;
        byte[] answer = Utils.GenEncryptKeyFromToken(message.Token, out byte[] sessionKey);
        Stub.GetChannel()!.EnableConvertor(sessionKey, true);
        Stub.ConfirmEncryptKey(new EncryptKeyString { KeyString = ByteString.CopyFrom(answer) });
    }

    public override void ConfirmEncryptKeyAck(Void message) {
        if (client.IsCurrent(this)) DispatchMicroConnectedEvent();
    }

    void DispatchMicroConnectedEvent() {
        StopTimer();
        if (!client.IsClusterClient) timerId = TimerManager.Instance.AddRepeatTimer(HeartbeatInterval, _ => {
            if (Stub.GetChannel() is { } channel && channel.IsConnected()) Stub.SendHeartbeat(new Heartbeat());
        });
        client.OnConnected(this);
    }

    public override void OnChannelDisconnected() {
        base.OnChannelDisconnected();
        StopTimer();
        if (client.IsCurrent(this)) client.Listener.OnMicroDisconnected();
    }

    /// <summary>The connection closes without a word, so nothing else would stop its timer.</summary>
    internal void Abandon() => StopTimer();

    void StopTimer() {
        if (timerId != 0) TimerManager.Instance.RemoveTimer(timerId);
        timerId = 0;
    }

    public override void MicroHeartbeat(Heartbeat message) =>
        Stub.MicroReplyHeartbeat(new Heartbeat {
            Time = message.Time, ConnectionQuota = message.ConnectionQuota, ConnectionAllocated = message.ConnectionAllocated
        });

    public override void MicroServiceResponse(MsResponse message, long frameTime) => client.Invoker.OnResponse(message, frameTime);

    public override void MicroServicePush(MsPush message) => client.Invoker.OnPush(message);
}
