using System.Buffers.Binary;
using System.Diagnostics;
using System.Net;
using System.Security.Cryptography;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Core;
using Kestrix.Protocol;
using Kestrix.Rpc;
using Kit;
using MessagePack;
using static Kestrix.Protocol.ConnectServerResp;
using Void = Kestrix.Protocol.Void;

namespace Gate;

/// <summary>One client on the gate: answers its calls as the script says, or by itself. Lives on the gate's loop.</summary>
sealed class Session : RpcChannel {
    static readonly ServiceDescriptor client = ClientGateReflection.Descriptor.Services[0];
    static readonly ServiceDescriptor protocol = ClientGateReflection.Descriptor.Services[1];

    const int MostNotes = 5, MostUnpacked = 1 << 17, MostFramesAtOnce = 1500; // a block of 4 kB has half of that, unless it is packed to hold up the others

    readonly GateServer gate;
    readonly Link link;
    readonly int number;
    readonly LineLimit notes = new(MostNotes);
    long token, asked;
    int frames;
    bool hasSentKey, isTakingKey;

    public Session(GateServer gate, Link link, int number) : base(null) {
        (this.gate, this.link, this.number) = (gate, link, number);
        (LongestFrame, LongestPacked, SparesMemory) = (Link.StrangersFrame, MostUnpacked, true);
        SetConnection(link);
    }

    public string Name => IsForServices ? $"client {number} (services)" : $"client {number}";

    /// <summary>Whether the client calls services here, and plays over another connection.</summary>
    public bool IsForServices { get; private set; }

    /// <summary>Who the client says it is, on its connection for services.</summary>
    public string? CallerId { get; set; }

    /// <summary>Whether the client has shown that it is a player's. It has more room from then on.</summary>
    public bool IsLoggedIn {
        get;
        set {
            if (!value || field) return;
            field = link.IsPlayers = true;
            LongestFrame = Link.PlayersFrame;
            LongestPacked = Math.Max(MostUnpacked, IsForServices ? Link.PlayersFrame : LongestCall);     // services get voices, too
            if (gate.Game?.SaysWhoIsIn != true) gate.Doorstep.Remove(this, Address);
        }
    }

    int LongestCall => gate.Game?.LongestCall ?? Link.PlayersFrame;

    /// <summary>By name, whose line it is, once the client has shown it.</summary>
    public string? Player { get; private set; }

    /// <summary>Its player has a place in the game now.</summary>
    public void Admit() => gate.Lines.Admit(Player!);

    /// <summary>The client has shown that it is that player's.</summary>
    public void LogIn(string player) {
        IsLoggedIn = true;
        if (Player == player || !IsOpen) return;
        gate.Lines.Leave(this);
        (string? before, Player) = (Player, player);
        gate.Lines.Add(this, before);
    }

    public bool IsOpen => link.IsOpen;

    /// <summary>See <see cref="Link.IsNobody"/>.</summary>
    public bool IsNobody => link.IsNobody;

    public IPAddress Address => WebServer.Plain(link.Address);

    /// <summary>See <see cref="Link.Here"/>.</summary>
    public IPEndPoint Here => new(WebServer.Plain(link.Here.Address), link.Here.Port);

    /// <summary>See <see cref="LoginTickets.HomeOf"/>.</summary>
    public string[] Home => field ??= LoginTickets.HomeOf(Address);

    /// <summary>Who the players of this gate are.</summary>
    public AccountBook Accounts => gate.Accounts;

    /// <summary>False for a client that asks again before so much time has passed.</summary>
    public bool MayAskAgain(TimeSpan after) {
        if (asked != 0 && Stopwatch.GetElapsedTime(asked) < after) return false;
        asked = Stopwatch.GetTimestamp();
        return true;
    }

    /// <summary>What the gate's game hasn't heard yet.</summary>
    public Inbox Inbox => field ??= new(() => After(TimeSpan.Zero, () => link.MustWait = false));

    /// <summary>The game shall hear that, and the client has to wait with the rest when it is much.</summary>
    public void Tell(IMessage call) {
        if (!Inbox.Add(call)) link.MustWait = true;
    }

    /// <summary>
    /// About how many bytes the gate keeps for the client: what it hasn't taken or finished, what the game hasn't heard, and what its line takes when nobody
    /// says a word.
    /// </summary>
    public long Held => link.Waiting + link.Unfinished + Inbox.Size + ConvertorSize;

    public override bool OnMessage(byte[] data, int length) {
        frames = 0;
        bool isGood = base.OnMessage(data, length);
        link.Unfinished = Unfinished;
        return isGood;
    }

    protected override bool OnParse(byte[] data, int size) {
        if (link.Silent) return true;
        if (++frames > MostFramesAtOnce || isTakingKey) {
            Refuse($"{Name} {(isTakingKey ? "doesn't wait for the answer to its key" : "says too much at once")}");
            return true;
        }
        int index = size < 2 ? 0 : BinaryPrimitives.ReadUInt16LittleEndian(data);
        if (size > LongestCall && index != IClientGateMicroServiceStub.MICRO_REQUEST) {
            Note($"says {size} bytes in one call, which the town doesn't hear");
            return true;
        }
        if (index == IClientGateMicroServiceStub.MICRO_REQUEST) {
            // Services have a connection of their own, with other numbers for the same calls.
            IsForServices = true;
            index = client.Methods.ToList().FindIndex(method => method.Name == "MicroServiceRequest") + 1;
        }
        if (index == 0 || index > client.Methods.Count) {
            Note($"sent a frame for method {index}, which this gate does not have");
            return false;
        }
        MethodDescriptor method = client.Methods[index - 1];
        IMessage message;
        try {
            message = method.InputType.Parser.ParseFrom(data.AsSpan(2, size - 2));
        } catch (MessageFormatException e) {
            Note($"sent a {method.Name} that is no {method.InputType.Name}: {e.Message}");
            return false;
        }
        gate.Traffic.Call($"{Name} -> gate", method.Name, message);
        if (message is EncryptKeyString key) TakeKey(key, () => Do(method, message));
        else Do(method, message);
        return true;
    }

    void Do(MethodDescriptor method, IMessage message) {
        if (gate.Script?.Answer(gate, this, method.Name, message) != true && gate.Game?.Answer(this, message) != true) Answer(method.Name, message);
        if (message is ConnectServerReq) gate.Script?.Begin(gate, this);
    }

    /// <summary>What a gate says by itself, so that a client gets somewhere without a script.</summary>
    void Answer(string method, IMessage call) {
        switch (call) {
            case Void: Send("responseEncryptToken", new EncryptToken { Token = token = RandomNumberGenerator.GetInt32(int.MaxValue) }); break;
            case EncryptKeyString: Send("confirmEncryptKeyAck", new Void()); break;
            case ConnectServerReq request: Send("connectResponse", new ConnectServerResp { Type = Verdict(request.Type) }); break;
            case Heartbeat: Send("recvHeartbeat", call); break;
            case MsRequest request when IsForServices:
                if (gate.Services.Answer(this, request) is { } answer) {
                    var response = new MsResponse { Rid = request.Rid, Params = ByteString.CopyFrom(answer), ServiceId = request.Service + "-1" };
                    Send("MicroServiceResponse", response);
                }
                break;
            case MsRequest request: Send("MicroServiceResponse", new MsResponse { Rid = request.Rid, Params = request.Params }); break;
            default: Send(method, call); break; // the rest has the same name both ways and comes back as it went
        }
    }

    static ConnectServerResp.RespType Verdict(ConnectServerReq.ReqType request) => request switch {
        ConnectServerReq.ReqType.ReConnection => ConnectServerResp.RespType.Reconnected,
        ConnectServerReq.ReqType.SwitchToAccount => ConnectServerResp.RespType.SwitchToAccount,
        _ => ConnectServerResp.RespType.Connected,
    };

    /// <summary>
    /// The client's last plain frame: from here on both directions are compressed and encrypted. To read the key takes as long as a hundred other messages,
    /// so that is done beside the loop.
    /// </summary>
    void TakeKey(EncryptKeyString message, Action then) {
        if (hasSentKey) {
            Refuse($"{Name} sends a second key");
            return;
        }
        hasSentKey = isTakingKey = true;
        gate.Decrypt(message.KeyString.ToByteArray(), Address, plain => {
            isTakingKey = false;
            if (!IsOpen) return;
            EncryptKey? key = null;
            try {
                key = plain == null ? null : EncryptKey.Parser.ParseFrom(plain);
            } catch (MessageFormatException) {
                // Like one that was made for another gate.
            }
            if (key?.Token != token) {
                Note(key == null ? "doesn't know the public key of this gate: its game was given that of another one"
                    : $"answered with token {key.Token}, not {token}");
                Close();
                return;
            }
            EnableConvertor(key.Key.ToByteArray(), true);
            CheckChannelUpdated();
            gate.Traffic.Detail($"{Name} and the gate share a session key; all that follows is compressed and encrypted");
            then();
        });
    }

    /// <summary>Calls a method of the client's player.</summary>
    public void Call(string method, params object?[] arguments) {
        MessagePackWriter writer = GlobalMessagePackWriter.BuildGlobalMessagePackWriter();
        Utils.PackVarRpcParameters(ref writer, arguments);
        Send("entityMessage", new EntityMessage {
            MethodName = ByteString.CopyFromUtf8(method),
            Parameters = ByteString.CopyFrom(GlobalMessagePackWriter.GetGlobalMessagePackWriterSpan(ref writer))
        });
    }

    /// <summary>Runs later, unless the client has gone by then.</summary>
    public void After(TimeSpan delay, Action work) => gate.Loop.Post(delay, () => {
        if (link.IsOpen) work();
    });

    public void Do(string command) {
        try {
            Command.Parse(command, null).Run(gate, this, null);
        } catch (NotationException e) {
            Note($"has an order that is not understood: {e.Message}");
        }
    }

    /// <summary>A line for the operator. Whoever hasn't logged in shares so many a second with all others of that kind.</summary>
    public void Note(string text) =>
        (IsLoggedIn ? notes : gate.NotesOfStrangers).Note(note => gate.NotesOfAll.Note(gate.Traffic.Note, note), $"{Name} {text}");

    public void Send(string method, IMessage message) {
        if (link.Silent || !link.IsOpen) return;
        if (message is ConnectServerResp { Type: RespType.Connected or RespType.Reconnected or RespType.SwitchToAccount }) IsLoggedIn = true;
        if (gate.BadNetwork.Happens(gate.BadNetwork.Bad)) SendBad(BadFrame.Harmless(link));
        int index = !IsForServices ? MethodIndex(method) : method switch {
            "MicroServiceResponse" => IGateClientMicroService<IClientGateMicroServiceStub>.MICRO_RESPONSE,
            "MicroServicePush" => IGateClientMicroService<IClientGateMicroServiceStub>.MICRO_PUSH,
            _ => MethodIndex(method),
        };
        gate.Traffic.Call($"gate -> {Name}", method, message);
        byte[] body = message.ToByteArray();
        SendFrame(2 + body.Length, index, body);
    }

    /// <summary>How many bytes the client hasn't taken yet.</summary>
    public long Waiting => link.Waiting;

    /// <summary>All of them in one go, which costs hardly more than one.</summary>
    public void Send((string Method, IMessage Message)[] messages) {
        if (messages.Length == 1 || IsForServices || gate.BadNetwork.Bad > 0) {
            foreach ((string method, IMessage message) in messages) Send(method, message);
            return;
        }
        if (link.Silent || !link.IsOpen) return;
        using var packet = new MemoryStream();
        Span<byte> head = stackalloc byte[6];
        foreach ((string method, IMessage message) in messages) {
            gate.Traffic.Call($"gate -> {Name}", method, message);
            byte[] body = message.ToByteArray();
            BinaryPrimitives.WriteInt32LittleEndian(head, 2 + body.Length);
            BinaryPrimitives.WriteUInt16LittleEndian(head[4..], (ushort)MethodIndex(method));
            packet.Write(head);
            packet.Write(body);
        }
        SendChannelData(packet.GetBuffer(), 0, (int)packet.Length, false);
    }

    public void SendBad(BadFrame bad) {
        gate.Traffic.Note($"a bad frame for {Name}: {bad.What}");
        SendFrame(bad.Length, bad.Method, bad.Body);
    }

    void SendFrame(int length, int index, byte[] body) {
        byte[] frame = new byte[6 + body.Length];
        BinaryPrimitives.WriteInt32LittleEndian(frame, length);
        BinaryPrimitives.WriteUInt16LittleEndian(frame.AsSpan(4), (ushort)index);
        body.CopyTo(frame, 6);
        SendChannelData(frame, 0, length is >= 0 and < 2 ? 4 + length : frame.Length, false);
    }

    static int MethodIndex(string name) {
        for (int i = 0; i < protocol.Methods.Count; i++) if (protocol.Methods[i].Name == name) return i + 1;
        throw new ArgumentException($"a gate has no call '{name}'");
    }

    public void FallSilent() => link.Silent = true;

    public void Close() => link.Abort();

    public void Vanish() => link.Vanish();
}
