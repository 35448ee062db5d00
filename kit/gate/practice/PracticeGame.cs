using System.Buffers.Binary;
using System.Text;
using Kestrix.Client;
using Kestrix.Common;
using Kestrix.Common.Internal;
using Kestrix.Common.Network;
using Kestrix.GameHost;
using Kestrix.Protocol;
using MessagePack;
using static Kestrix.Protocol.ConnectServerReq;
using static Kestrix.Protocol.ConnectServerResp;

namespace Gate;

/// <summary>
/// The game behind a practice gate: lets players in by their login token, gives them an account and then an avatar, answers what these
/// say, and fills the world around them. Everything runs on the gate's loop.
/// </summary>
sealed class PracticeGame : IGateGame {
    const int Cluster = GateServer.Cluster;
    const string Account = "account", Avatar = "avatar", Soul = "soul";

    /// <summary>A game message that measures the way. It comes back with what stood in its first field in the second.</summary>
    const uint Heartbeat = 1;

    /// <summary>A game message whose text is a command, as typed at the gate's prompt; for this client alone.</summary>
    public const uint Order = 2;

    /// <summary>The game message that a new account gets, and with which it asks for its avatar.</summary>
    public const uint EnterWorld = 3;

    /// <summary>The game message that an avatar gets when it stands in the world, also when its player has come back.</summary>
    public const uint InWorld = 4;

    readonly Dictionary<Session, Mailbox> played = [];                      // the account or avatar of each client
    readonly Dictionary<(Session Session, long Channel), ushort> numbers = [];          // of what was last said on each channel
    int channels;
    HashSet<string>? known;                             // whose entities are still there; all, until it forgets them

    /// <summary>The game reads and writes the framework's records. For programs that don't start the framework itself.</summary>
    public static void PrepareRecords() {
        GameClient.RegisterDefaultMessagePackFormatterResolver();
        MessagePackInitializer.Initialize();
    }

    /// <summary>What is seen around an avatar; none for an empty world.</summary>
    public MarkerWorld? World { get; init; }

    /// <summary>False for calls that are not the game's business.</summary>
    public bool Answer(Session session, IMessage call) {
        switch (call) {
            case ConnectServerReq request: Connect(session, request); return true;
            case EntityMessage { HasMethodName: false } message
                when BinaryPrimitives.TryReadUInt32LittleEndian(message.Parameters.Span, out uint type) && type == Order:
                session.Do(Encoding.UTF8.GetString(message.Parameters.Span[sizeof(uint)..]));
                return true;
            case EntityMessage { HasMethodName: false } message
                when BinaryPrimitives.TryReadUInt32LittleEndian(message.Parameters.Span, out uint type) && type == Heartbeat:
                Tell(session, Heartbeat, AnswerHeartbeat(message.Parameters.Span[sizeof(uint)..]));
                return true;
            case EntityMessage { HasMethodName: false } message: session.Send("entityMessage", message); return true; // the avatar's game messages come back
            case EntityMessage message: Call(session, message.MethodName.ToStringUtf8(), message.Parameters.Memory); return true;
            case ChannelMessage message: AnswerChannel(session, message); return true;
            default: return false;
        }
    }

    /// <summary>Mailboxes say whose they are, so whoever comes back needn't be known.</summary>
    public void Leave(Session session) {
        played.Remove(session);
        foreach (var channel in numbers.Keys) if (channel.Session == session) numbers.Remove(channel);
    }

    /// <summary>Like a server that begins anew: it has nobody's entity any more, and whoever comes back must log in.</summary>
    public void Forget() => known = [];

    void Connect(Session session, ConnectServerReq request) {
        bool byToken = request.Type is ReqType.NewConnection or ReqType.SwitchToAccount;
        Mailbox? mailbox = byToken ? Of(session.Accounts.Check(request.Token.Memory), Account) : Read<Mailbox>(request.EntityInfo);
        bool isGone = request.Type == ReqType.ReConnection && known?.Contains(mailbox?.Id ?? "") == false;
        if (mailbox is null || isGone || !byToken && !request.Auth.Span.SequenceEqual(LoginTickets.Right(mailbox))) {
            Respond(session, request.Type == ReqType.ReConnection ? RespType.ReconnectRefused : RespType.ConnectRefused);
            return;
        }
        Respond(session, request.Type switch {
            ReqType.ReConnection => RespType.Reconnected,
            ReqType.SwitchToAccount => RespType.SwitchToAccount,
            _ => RespType.Connected
        });
        Enter(session, mailbox, request.Type == ReqType.ReConnection);
    }

    static void Respond(Session session, RespType verdict) => session.Send("connectResponse", new ConnectServerResp { Type = verdict });

    // The mailbox says whose entity it is, so that nothing needs to be remembered.
    static Mailbox? Of(string? user, string kind) => user == null ? null : new Mailbox(LoginTickets.IdOf(user, kind), $"{kind} of {user}", Cluster, false);

    static string UserOf(Mailbox mailbox) => mailbox.ServerName!.Split(" of ", 2)[1];

    static string KindOf(Mailbox mailbox) => mailbox.ServerName!.Split(' ')[0];

    static bool IsAvatar(Mailbox mailbox) => KindOf(mailbox) == Avatar;

    /// <summary>Gives the client the entity that it plays from now on.</summary>
    void Enter(Session session, Mailbox mailbox, bool reconnect) {
        TakeOver(session, mailbox);
        known?.Add(mailbox.Id!);
        byte[] right = LoginTickets.Right(mailbox);
        session.Send("createChannelEntity", new ChannelEntityInfo {
            Type = ByteString.CopyFromUtf8(KindOf(mailbox) switch { Avatar => "ClientAvatar", Soul => "BaseClientSoul", _ => "ClientAccount" }),
            EntityId = ByteString.CopyFromUtf8(mailbox.Id!),
            Info = ByteString.CopyFrom(EntityImages.Plain()),
            ChannelId = ++channels,
            ChannelMode = (long)ChannelMode.RELIABLE,
            ReconnectInfo = ByteString.CopyFrom(MessagePackSerializer.Serialize(
                new ReconnectInfo { Auth = right, Mailbox = MessagePackSerializer.Serialize(mailbox) })),
        });
        if (KindOf(mailbox) == Account) Tell(session, EnterWorld, []);
        if (!IsAvatar(mailbox)) return;
        session.Call("OnGetAuth", mailbox.Id, false, reconnect, LoginTickets.RightToCall(mailbox.Id));
        Tell(session, InWorld, []);
        World?.Show(session);
    }

    /// <summary>Whoever played that entity before is told and sent away.</summary>
    void TakeOver(Session session, Mailbox entity) {
        foreach (Session other in played.Where(one => one.Key != session && one.Value == entity).Select(static one => one.Key).ToArray()) {
            played.Remove(other);
            other.Send("disconnectClient", new DisconnectClientInfo { Reason = (int)DisconnectClientReason.BE_RECONNECTED });
            other.Close();
        }
        played[session] = entity;
    }

    void Call(Session session, string method, ReadOnlyMemory<byte> parameters) {
        var reader = new MessagePackReader(parameters);
        switch (method) {
            case "EZAdaptorCS": // a game message of the account
                uint type = reader.ReadUInt32();
                byte[] body = MessagePackBytes.Read(ref reader) ?? [];
                if (type == EnterWorld) BindAvatar(session);
                else Tell(session, type, type == Heartbeat ? AnswerHeartbeat(body) : body);
                break;
            case "Login": session.Call("OnWechatGetToken", MessagePackBytes.Read(ref reader)); break;
            case "EnterGame": BindAvatar(session); break;
            case "SwitchToAccount": session.Call("SwitchToAccountCB"); break;
            case "ExitAccount": played.Remove(session); break;
            case "OnClientReadyInternal" or "OnClientCrossReadyInternal": break;
            default: session.Note($"calls {method}, which the practice game does not have"); break;
        }
    }

    /// <summary>A game message for the client's player.</summary>
    static void Tell(Session session, uint type, byte[] body) =>
        session.Send("entityMessage", new EntityMessage { Parameters = ByteString.CopyFrom([.. BitConverter.GetBytes(type), .. body]) });

    static byte[] AnswerHeartbeat(ReadOnlySpan<byte> heartbeat) {
        const byte question = 1 << 3 | 2, answer = 2 << 3 | 2; // both are fields of bytes
        int length = heartbeat.Length > 1 && heartbeat[0] == question && heartbeat[1] < 0x80 ? heartbeat[1] : 0;
        return length == 0 || length > heartbeat.Length - 2 ? [] : [answer, (byte)length, .. heartbeat.Slice(2, length)];
    }

    void BindAvatar(Session session) {
        if (!played.TryGetValue(session, out Mailbox? account)) return;
        Mailbox avatar = Of(UserOf(account), Avatar)!;
        session.Send("bindAvatar", new BindAvatarInfo {
            AvtMailbox = ByteString.CopyFrom(MessagePackSerializer.Serialize(avatar)),
            Auth = ByteString.CopyFrom(LoginTickets.Right(avatar)),
            ClusterId = Cluster,
            OnlineInfo = ByteString.CopyFrom(MessagePackSerializer.Serialize(new OnlineInfo { BornClusterId = Cluster, ClusterId = Cluster })),
            IsActive = true,
        });
    }

    /// <summary>Whatever is asked over the channel, the answer is the question's arguments.</summary>
    void AnswerChannel(Session session, ChannelMessage message) {
        if (message.Type != ChannelMessageType.Data) return;
        if (MessagePackSerializer.Deserialize<Segment?>(message.Message.Memory) is not { Message: { } data } segment) return;
        ChannelDataPack pack = MessagePackSerializer.Deserialize<ChannelDataPack>(data);
        if (pack.Parameters is not { Length: > 0 } parameters || parameters[0] == 0) return; // nobody waits for an answer
        segment.Message = MessagePackSerializer.Serialize(new ChannelDataPack { Type = (byte)ChannelDataPack.DataType.Response, Parameters = parameters });
        var channel = (session, message.ChannelId);
        segment.Sn = numbers[channel] = (ushort)(numbers.TryGetValue(channel, out ushort last) ? last + 1 : 0);
        session.Send("channelMessage", new ChannelMessage {
            ChannelId = message.ChannelId, Type = ChannelMessageType.Data, Message = ByteString.CopyFrom(MessagePackSerializer.Serialize(segment))
        });
    }

    static T? Read<T>(ByteString bytes) where T : class {
        try {
            return MessagePackSerializer.Deserialize<T?>(bytes.Memory);
        } catch (MessagePackSerializationException) {
            return null;
        }
    }
}
