using System.Diagnostics;
using System.Numerics;
using System.Runtime.InteropServices;
using System.Text;
using Kestrix.Common;
using Kestrix.Common.Network;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Protocol;
using MessagePack;

namespace Gate;

/// <summary>
/// One client of the gate, as the game's server reaches it. Of those who move in its sight it hears where each is now, not each step on the
/// way: in a crowd, or over a slow line, whoever is farther away comes less often.
/// </summary>
sealed class HostedClient(Session session) : IClientProxy, IChannelMessageSender {
    const int MostMoves = 64;
    const byte SystemMessage = 8;
    const long MostWaiting = 1 << 20;
    static readonly TimeSpan quickest = TimeSpan.FromMilliseconds(50), slowestPace = TimeSpan.FromSeconds(1);

    readonly List<(string Method, IMessage Message)> news = [];
    readonly TokenBucket turns = new(most: 300, inASecond: 60);
    readonly Dictionary<string, Move> moves = []; // by entities that have moved since their last news
    ChannelSC? channel;
    bool hasLeft;
    volatile bool isUnderWay; // the last moves, on the gate's thread
    long lastMoves;
    TimeSpan pace = quickest;

    public string SessionId { get; } = IdManager.GenerateId();
    public ByteString BinarySessionId => field ??= ByteString.CopyFrom(IdManager.StrToBin(SessionId));

    /// <summary>No address, since the game keeps it: what <see cref="LoginTickets.HomeOf"/> makes of the networks that she comes from.</summary>
    public string Ip => string.Join(' ', session.Home);

    /// <summary>By which name its player is in the town.</summary>
    public required string Player { get; init; }

    /// <summary>Whoever gets a client that left on the way in hears of it at once.</summary>
    public IAvatarEntity? Owner {
        get;
        set {
            field = value;
            if (value != null && hasLeft) IOManager.Instance.ExecuteAsync(Leave);
        }
    }

    /// <summary>For how long it has kept the game's thread busy lately.</summary>
    public long Taken { get; set; }

    /// <summary>When it had a figure last; when it came, if it had none yet.</summary>
    public long LastOwned { get; set; } = Stopwatch.GetTimestamp();

    /// <summary>Whether the game listens to one more message now. All who are near hear of many of them, so whoever talks fast waits for his turn.</summary>
    public bool MaySpeak() => turns.Take(Loop.Seconds);

    /// <summary>The connection has ended.</summary>
    public void Leave() {
        hasLeft = true;
        Owner?.OnLoseClientInternal();
    }

    void Send(string method, IMessage message) => news.Add((method, message));

    /// <summary>Sends what has happened since the last time. The game calls it again and again.</summary>
    public void Deliver() {
        bool hasMoves = moves.Count > 0 && !isUnderWay && session.Waiting < MostWaiting && Stopwatch.GetElapsedTime(lastMoves) > pace;
        if (hasMoves) SendMoves();
        if (news.Count == 0) return;
        (string, IMessage)[] told = [.. news];
        news.Clear();
        session.After(TimeSpan.Zero, () => {
            if (hasMoves) pace = PaceAfter(Stopwatch.GetElapsedTime(lastMoves));
            session.Send(told);
            if (hasMoves) isUnderWay = false;
        });
    }

    /// <summary>Moves that had to wait for the gate's thread come less often, so that answers needn't wait behind them.</summary>
    TimeSpan PaceAfter(TimeSpan wait) {
        TimeSpan next = wait > quickest ? pace * 1.5 : pace * 0.9;
        return next < quickest ? quickest : next > slowestPace ? slowestPace : next;
    }

    void SendMoves() {
        (isUnderWay, lastMoves) = (true, Stopwatch.GetTimestamp());
        Vector3 here = (Owner as ArenaEntity)?.Position ?? default;
        IEnumerable<KeyValuePair<string, Move>> first = moves.Count <= MostMoves ? moves
            : moves.OrderBy(move => move.Value.Distance(here) / ++move.Value.Waits).Take(MostMoves);
        // Always in one order: so they are much like the last ones, and pack well.
        foreach ((string entity, Move move) in first.OrderBy(static move => move.Key, StringComparer.Ordinal)) {
            moves.Remove(entity);
            Sync(entity, 0, move.OpType, ByteString.CopyFrom(move.Bytes), ByteString.Empty);
        }
    }

    /// <summary>Where an entity has gone, and how often others have gone before it.</summary>
    sealed class Move {
        public byte[] Bytes = [];
        public byte OpType;
        public int Waits;

        public float Distance(Vector3 from) => Vector3.Distance(from, MemoryMarshal.Read<Vector3>(Bytes.AsSpan(1)));
    }

    static ByteString Text(string text) => ByteString.CopyFrom(Encoding.UTF8.GetBytes(text));

    public void CreateChannelEntity(string typeName, string entityId, ReadOnlySpan<byte> properties, ByteString reconnectInfo, ChannelSC channel) {
        this.channel = channel;
        channel.AttachConnection(BinarySessionId.ToByteArray(), this);
        Send("createChannelEntity", new ChannelEntityInfo {
            Type = Text(typeName), EntityId = Text(entityId), Info = ByteString.CopyFrom(properties),
            ChannelId = channel.Id, ChannelMode = channel.Mode, ReconnectInfo = reconnectInfo
        });
        // She is in already: this is for the services alone, which then know whom to tell what is for her.
        Call("OnGetAuth", new CallerProof(entityId));
    }

    readonly record struct CallerProof(string Caller) : IRpcArguments {
        public void Write(ref MessagePackWriter writer) => Utils.PackVarRpcParameters(ref writer, [Caller, false, false, LoginTickets.RightToCall(Caller)]);
    }

    public void CreateClientEntity(string typeName, string entityId, ReadOnlySpan<byte> properties) =>
        Send("createClientEntity", new ClientEntityInfo { Type = Text(typeName), EntityId = Text(entityId), Info = ByteString.CopyFrom(properties) });

    public void SyncPropertiesToClient(string ownerEntityId, uint propertyId, byte opType, ReadOnlyMemory<byte> propertyData) =>
        Sync(ownerEntityId, propertyId, opType, ByteString.CopyFrom(propertyData.Span), ByteString.Empty);

    public void SyncArenaRpcToClient(string ownerEntityId, string methodName, byte opType, ReadOnlyMemory<byte> data) {
        if (methodName == "DelegateDestroyEntity" && new MessagePackReader(data).ReadString() is { } gone) moves.Remove(gone);
        Sync(ownerEntityId, 0, opType, Text(methodName), ByteString.CopyFrom(data.Span));
    }

    public void SyncArenaRawMessageToClient(string ownerEntityId, byte opType, ReadOnlyMemory<byte> data) {
        if (data.Length == 0 || data.Span[0] != UpdateSysMessageId.POS_DIR || opType != SystemMessage) {
            Sync(ownerEntityId, 0, opType, ByteString.CopyFrom(data.Span), ByteString.Empty);
            return;
        }
        if (!moves.TryGetValue(ownerEntityId, out Move? move)) moves[ownerEntityId] = move = new Move { Bytes = new byte[data.Length], OpType = opType };
        data.Span.CopyTo(move.Bytes);
    }

    void Sync(string ownerEntityId, uint propertyId, byte opType, ByteString name, ByteString value) =>
        Send("propertySync2Client", new PropertySyncClientMessage {
            Ownerid = Text(ownerEntityId), Propertyid = (int)propertyId, Optype = opType, Name = name, Value = value
        });

    public void Call<TArguments>(string name, TArguments arguments) where TArguments : struct, IRpcArguments {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        arguments.Write(ref writer);
        Send("entityMessage", new EntityMessage {
            MethodName = Text(name),
            Parameters = ByteString.CopyFrom(GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer))
        });
    }

    public void CallRpcMessage(uint msgId, ReadOnlySpan<byte> msg) =>
        Send("entityMessage", new EntityMessage { Parameters = ByteString.CopyFrom([.. BitConverter.GetBytes(msgId), .. msg]) });

    public void Invoke(string name, params object?[] args) => channel?.SendRequest(name, args);

    public void SendChannelMessage(ChannelMessage message) => Send("channelMessage", message);

    public void NotifyGateDisconnect(DisconnectClientReason reason, byte[]? customData) {
        Send("disconnectClient", new DisconnectClientInfo { Reason = (int)reason, CustomData = ByteString.CopyFrom(customData ?? []) });
        Deliver();
        LoseConnection();
    }

    public void LoseConnection() => session.After(TimeSpan.Zero, session.Close);

    // This gate has no broadcasts, and no other server behind it.
    public string GateId => "";
    public int Port => 0;
    public void SetFilterKvs(Dictionary<string, object?> values) { }
    public void UnsetFilterKeys(IReadOnlyCollection<string> keys) { }
    public IGateHandler GateHandler => throw new NotSupportedException();
    public void NotifyClientBindAvatar(string username, LoginInfo loginInfo) => throw new NotSupportedException();
    public void NotifyClientBindAccount(string username, LoginInfo loginInfo) => throw new NotSupportedException();
    public void NotifyClientBindSoul(SoulInfo soulInfo) => throw new NotSupportedException();
}
