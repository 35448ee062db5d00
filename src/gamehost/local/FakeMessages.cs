using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Protocol;
using MessagePack;

namespace Kestrix.GameHost.Fake;

/// <summary>From 1000 on to the client, from 2000 on to the server, from 3000 on from the server to itself.</summary>
enum MessageType {
    UNKNOWN = 0,
    SC_CREATE_CHANNEL_ENTITY = 1001,
    SC_CREATE_CLIENT_ENTITY = 1002,
    SC_SYNC_PROPERTIES_TO_CLIENT = 1003,
    SC_CALL_CLIENT = 1004,
    SC_NOTIFY_BIND_SOUL = 1005,
    SC_CHANNEL_MESSAGE = 1006,
    CS_NEW_CONNECTION = 2001,
    CS_BIND_SOUL = 2002,
    CS_CALL_SERVER = 2003,
    CS_CHANNEL_MESSAGE = 2004,
    SS_ENTITY_MESSAGE = 3001,
    SS_CHANNEL_HEARTBEAT = 3002,
}

/// <summary>What crosses the gate between a client and a server in one process. Two connections share it: the player's figure, and its soul.</summary>
record FakeMessage(MessageType MessageType = MessageType.UNKNOWN) {
    /// <summary>Without an entity id: it is for whoever has the connection.</summary>
    public static EntityMessage Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        arguments.Write(ref writer);
        ByteString parameters = ByteString.CopyFrom(GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer));
        return new EntityMessage { MethodName = ByteString.CopyFromUtf8(name), Parameters = parameters };
    }
}

sealed record MessageCreateChannelEntity(
    string TypeName, string EntityId, byte[] Properties, bool IsAvatar, long ChannelId, int ChannelMode, ByteString ReconnectInfo)
    : FakeMessage(MessageType.SC_CREATE_CHANNEL_ENTITY);

sealed record MessageCreateClientEntity(string TypeName, string EntityId, byte[] Properties, bool IsAvatar) : FakeMessage(MessageType.SC_CREATE_CLIENT_ENTITY);

/// <summary>The name holds what has changed; only of a call it is the method's, with the arguments as value.</summary>
sealed record MessageSyncPropertiesToClient(string OwnerEntityId, uint PropertyId, byte OpByte, ByteString Name, ByteString Value)
    : FakeMessage(MessageType.SC_SYNC_PROPERTIES_TO_CLIENT);

/// <summary>The client reads it where it lies and keeps nothing of it, so it can be written anew.</summary>
sealed record MessageSystemToClient() : FakeMessage(MessageType.SC_SYNC_PROPERTIES_TO_CLIENT) {
    byte[] bytes = [];

    public string OwnerEntityId { get; private set; } = "";
    public byte OpByte { get; private set; }
    public ByteString Data { get; } = new();

    public void Write(string ownerEntityId, byte opByte, ReadOnlySpan<byte> data) {
        (OwnerEntityId, OpByte) = (ownerEntityId, opByte);
        if (bytes.Length < data.Length) bytes = new byte[data.Length];
        data.CopyTo(bytes);
        ByteString.AttachPooledBytes(Data, new(bytes, 0, data.Length));
    }
}

sealed record MessageCallClient(EntityMessage EntityMessage, bool IsAvatar) : FakeMessage(MessageType.SC_CALL_CLIENT);

sealed record MessageNotifyBindSoul(SoulInfo SoulInfo) : FakeMessage(MessageType.SC_NOTIFY_BIND_SOUL);

sealed record MessageChannelMessageToClient(ChannelMessage ChannelMessage, bool IsAvatar) : FakeMessage(MessageType.SC_CHANNEL_MESSAGE);

sealed record MessageNewConnection() : FakeMessage(MessageType.CS_NEW_CONNECTION);

sealed record MessageBindSoul(SoulInfo SoulInfo) : FakeMessage(MessageType.CS_BIND_SOUL);

sealed record MessageCallServer(EntityMessage EntityMessage, bool IsAvatar) : FakeMessage(MessageType.CS_CALL_SERVER);

sealed record MessageChannelMessageToServer(ChannelMessage ChannelMessage, bool IsAvatar) : FakeMessage(MessageType.CS_CHANNEL_MESSAGE);

sealed record MessageForwardEntityMessage : FakeMessage {
    /// <summary>Writes the target into the message.</summary>
    public MessageForwardEntityMessage(ForwardEntityMessage message, Mailbox target) : base(MessageType.SS_ENTITY_MESSAGE) {
        ByteString entityId = ByteString.CopyFrom(IdManager.StrToBin(target.Id ?? ""));
        var mailbox = new EntityMailbox { EntityId = entityId, ServerName = target.ServerName ?? "", ClusterId = target.ClusterId };
        message.EntityMailbox = mailbox.ToByteString();
        ForwardEntityMessage = message;
    }

    public ForwardEntityMessage ForwardEntityMessage { get; }
}

sealed record MessageChannelHeartBeat(ChannelHeartBeatMessage Message) : FakeMessage(MessageType.SS_CHANNEL_HEARTBEAT);
