/*
 * Leads entity messages and channel heartbeats back to the server's side of the MiniGate, so the
 * server receives what its own entities send. Address and port are only reported; nothing here
 * listens on them.
 */
using System.Net;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Protocol;

namespace Kestrix.GameHost.Fake;

/// <summary>Takes what the server's entities send each other.</summary>
sealed class FakeGateProxy(MiniGate miniGate) : IGateProxy {
    static readonly string s_fakeGateId = IdManager.GenerateId();
    static readonly string s_fakePublicIp = IPAddress.Loopback.ToString();
    static readonly int s_fakePort = 8888;

    public string GateId => s_fakeGateId;
    public string PublicIp => s_fakePublicIp;
    public int Port => s_fakePort;
    public bool Connected => true;
    public IGateHandler Handler => throw InProcess.Lacks();

    /// <summary>
    /// The constructor writes the mailbox into the caller's own message, so sending the same object
    /// again replaces its earlier target.
    /// </summary>
    public void ForwardEntityMessage(ForwardEntityMessage message, Mailbox mailbox) => miniGate.SendToServer(new MessageForwardEntityMessage(message, mailbox));
    public void ChannelHeartBeat(ChannelHeartBeatMessage message) => miniGate.SendToServer(new MessageChannelHeartBeat(message));
    public void OnDisconencted() => throw InProcess.Lacks();
    public void UpdateClientRoute(ByteString sessionId, string gameServerName) => throw InProcess.Lacks();
}
