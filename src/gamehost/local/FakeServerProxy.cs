/*
 * Turns the client's calls into messages for the server's side of the MiniGate, marked with
 * isAvatar for the figure's or the soul's connection. Call and CallRpcMessage pack an
 * EntityMessage, while Invoke goes through the channel, whose messages leave by
 * SendChannelMessage.
 */
using System.Buffers.Binary;
using Kestrix.Common;
using Kestrix.Common.Entity;
using Kestrix.Common.Network;
using Kestrix.Protocol;

namespace Kestrix.GameHost.Fake;

/// <summary>The client's end of a connection in the process.</summary>
sealed class FakeServerProxy(MiniGate miniGate, bool isAvatar) : IServerProxy, IChannelMessageSender {
    readonly MiniGate _miniGate = miniGate;
    readonly bool _isAvatar = isAvatar;

    public IClientAvatarEntity? Owner { get; set; }

    /// <summary>There from the beginning: the gate makes both together.</summary>
    public ChannelCS? Channel { get; set; }

    public void Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments {
        FrameworkProfiler.Tell(name, static (profiler, name) => profiler.BeforeCallRpc(name));
        _miniGate.SendToServer(new MessageCallServer(FakeMessage.Call(name, arguments), _isAvatar));
        FrameworkProfiler.Tell(name, static (profiler, name) => profiler.AfterCallRpc(name));
    }

    /// <summary>The message's number comes in front of it.</summary>
    public void CallRpcMessage(uint messageTypeId, ReadOnlySpan<byte> payload) {
        // Four bytes of number, lowest byte first, then the payload: number 258 with 3 bytes gives
        // 7 bytes that begin with 2, 1, 0, 0. No method name is set.
        byte[] message = new byte[4 + payload.Length];
        BinaryPrimitives.WriteUInt32LittleEndian(message, messageTypeId);
        payload.CopyTo(message.AsSpan(4));
        _miniGate.SendToServer(new MessageCallServer(new EntityMessage { Parameters = ByteString.CopyFrom(message) }, _isAvatar));
    }

    /// <summary>
    /// Needs Channel to be set beforehand; there is no check here.
    /// </summary>
    public void Invoke(string name, params object?[] args) => Channel!.SendRequest(name, args);

    public void SendChannelMessage(ChannelMessage message) => _miniGate.SendToServer(new MessageChannelMessageToServer(message, _isAvatar));
}
