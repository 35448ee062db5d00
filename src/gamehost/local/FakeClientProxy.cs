/*
 * Turns what the server does to a client into messages and hands them to the SendToClient of
 * MiniGate. Messages that create an entity, call the client or go through a channel carry
 * isAvatar, which tells the figure's connection from the soul's; property changes carry their
 * owner's id in its place. CreateChannelEntity has to come before Invoke, because it stores the
 * channel and gives it this object to send through. What a connection in one process lacks either
 * does nothing or raises an error.
 */
using System.Runtime.CompilerServices;
using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;

namespace Kestrix.GameHost.Fake;

/// <summary>The server's end of a connection in the process.</summary>
sealed class FakeClientProxy(MiniGate miniGate, bool isAvatar) : IClientProxy, IChannelMessageSender {
    readonly MiniGate _miniGate = miniGate;
    readonly bool _isAvatar = isAvatar;
    ChannelSC? _channel;

    public string GateId { get; } = IdManager.GenerateId();
    public string SessionId { get; } = IdManager.GenerateId();
    /// <summary>
    /// Made at the first use and then kept, which holds because SessionId can't change after
    /// construction.
    /// </summary>
    public ByteString BinarySessionId => field ??= ByteString.CopyFrom(IdManager.StrToBin(SessionId));
    /// <summary>
    /// As it is empty, FakeAccount.SaveAccount writes no home for the player: it does so only for
    /// an address of at least one character.
    /// </summary>
    public string Ip => "";
    public int Port => 0;
    public IGateHandler GateHandler => _miniGate;
    public IAvatarEntity? Owner { get; set; }

    public void CreateChannelEntity(string typeName, string entityId, ReadOnlySpan<byte> properties, ByteString reconnectInfo, ChannelSC channel) {
        // The channel is stored and attached before the message goes out, so an Invoke from then
        // on finds it. The properties are copied because a message can't hold a span.
        _channel = channel;
        channel.AttachConnection(BinarySessionId.ToByteArray(), this);
        _miniGate.SendToClient(new MessageCreateChannelEntity(typeName, entityId, properties.ToArray(), _isAvatar, channel.Id, channel.Mode, reconnectInfo));
    }

    public void CreateClientEntity(string typeName, string entityId, ReadOnlySpan<byte> properties) =>
        _miniGate.SendToClient(new MessageCreateClientEntity(typeName, entityId, properties.ToArray(), _isAvatar));

    public void SyncPropertiesToClient(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> propertyData) =>
        Sync(ownerEntityId, propertyId, opType, ByteString.CopyFrom(propertyData.Span), ByteString.Empty);

    public void SyncArenaRpcToClient(string ownerEntityId, string methodName, byte opType, ReadOnlyMemory<byte> data) =>
        Sync(ownerEntityId, 0, opType, ByteString.CopyFromUtf8(methodName), ByteString.CopyFrom(data.Span));

    public void SyncArenaRawMessageToClient(string ownerEntityId, byte opType, ReadOnlyMemory<byte> data) {
        // A system message is passed on as a span, without a copy made here. For other operations
        // the data is copied, so the caller may use its memory again after the call.
        if (opType == ArenaEntity.SysMessageOp) _miniGate.SendSystemToClient(ownerEntityId, opType, data.Span);
        else Sync(ownerEntityId, 0, opType, ByteString.CopyFrom(data.Span), ByteString.Empty);
    }

    void Sync(string ownerEntityId, uint propertyId, byte opType, ByteString name, ByteString value) =>
        _miniGate.SendToClient(new MessageSyncPropertiesToClient(ownerEntityId, propertyId, opType, name, value));

    public void Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments {
        // The two profiler calls enclose the writing of the arguments as well as the handover to
        // the gate.
        FrameworkProfiler.Tell(name, static (profiler, name) => profiler.BeforeCallRpc(name));
        _miniGate.SendToClient(new MessageCallClient(FakeMessage.Call(name, arguments), _isAvatar));
        FrameworkProfiler.Tell(name, static (profiler, name) => profiler.AfterCallRpc(name));
    }

    public void Invoke(string name, params object?[] args) {
        // Until CreateChannelEntity has run there is no channel; the call is then logged and
        // dropped, not kept for later.
        if (_channel != null) _channel.SendRequest(name, args);
        else Log.Error($"invoke channel, method: {name}, but channel is not setup");
    }

    public void SendChannelMessage(ChannelMessage message) => _miniGate.SendToClient(new MessageChannelMessageToClient(message, _isAvatar));

    public void NotifyClientBindSoul(SoulInfo soulInfo) => _miniGate.SendToClient(new MessageNotifyBindSoul(soulInfo));

    /// <summary>The client stays: there is nobody else whom it could go to.</summary>
    public void NotifyGateDisconnect(DisconnectClientReason reason, byte[]? customData) { }

    // There are no broadcasts here, so nobody asks for these values.
    public void SetFilterKvs(Dictionary<string, object?> values) => Refuse();
    public void UnsetFilterKeys(IReadOnlyCollection<string> keys) => Refuse();

    /// <summary>
    /// CallerMemberName fills in who called, so the error names "SetFilterKvs", for example. When
    /// the gate makes no sound, the call simply has no effect.
    /// </summary>
    void Refuse([CallerMemberName] string what = "") {
        if (_miniGate.MakesSound) throw InProcess.Lacks(what);
    }

    /// <summary>
    /// These raise the error even when the gate makes no sound, unlike those that go through
    /// Refuse.
    /// </summary>
    public void LoseConnection() => throw InProcess.Lacks();
    public void NotifyClientBindAvatar(string username, LoginInfo loginInfo) => throw InProcess.Lacks();
    public void NotifyClientBindAccount(string username, LoginInfo loginInfo) => throw InProcess.Lacks();
    public void CallRpcMessage(uint msgId, ReadOnlySpan<byte> msg) => throw InProcess.Lacks();
}
