using Kestrix.Common;
using Kestrix.Core;
using Kestrix.Net;
using Kestrix.Protocol;
using Kestrix.Rpc;
using Void = Kestrix.Protocol.Void;

namespace Gate;

/// <summary>
/// The smallest client that the framework allows: connects, agrees on a session key, gets in, and trades messages. Its main thread
/// polls <see cref="IOManager"/>; everything here runs there.
/// </summary>
sealed class PracticeClient(Traffic traffic) : IGateClientService<IClientGateServiceStub> {
    static readonly ServiceDescriptor client = ClientGateReflection.Descriptor.Services[0];
    static readonly ServiceDescriptor gate = ClientGateReflection.Descriptor.Services[1];

    INetClient? connection;
    ProtobufChannel? channel;
    Trade? trade;
    bool plain;

    /// <summary>The gate's verdict, none before it came.</summary>
    public ConnectServerResp.RespType? Verdict { get; private set; }

    /// <summary>Whether the connection has ended, or never came up.</summary>
    public bool IsGone { get; private set; }

    /// <summary>Tries a few times: over a lossy line the first questions may all get lost.</summary>
    public void Connect(string ip, int port, bool plain = false, int attempts = 4) {
        this.plain = plain;
        connection = Network.Instance!.CreateNetClient();
        connection.ConnectionFactory(() => channel = new ProtobufChannel(this));
        connection.ConnectAsync(ip, port).ContinueWith(connect => {
            if (connect.Exception is { } failure) IOManager.Instance.ExecuteAsync(() => Retry(ip, port, attempts - 1, failure.InnerException!));
        }, TaskScheduler.Default);
    }

    void Retry(string ip, int port, int attempts, Exception failure) {
        IsGone = attempts == 0;
        traffic.Note($"no connection to {ip}:{port}: {failure.Message}{(IsGone ? "" : "; trying again")}");
        if (!IsGone) TimerManager.Instance.AddTimer(TimeSpan.FromMilliseconds(500), _ => Connect(ip, port, plain, attempts));
    }

    public Task DisconnectAsync() => connection?.DisconnectAsync(false) ?? Task.CompletedTask;

    public override void OnChannelConnected() {
        traffic.Note("connected");
        if (plain) Enter();
        else Say(1, new Void(), _stub.requestEncryptToken);
    }

    public override void OnChannelDisconnected() {
        traffic.Note("the connection has ended");
        IsGone = true;
    }

    public override void responseEncryptToken(EncryptToken message) {
        byte[] answer = Utils.GenEncryptKeyFromToken(message.Token, out byte[] sessionKey);
        channel!.EnableConvertor(sessionKey, true);
        Say(2, new EncryptKeyString { KeyString = ByteString.CopyFrom(answer) }, _stub.confirmEncryptKey);
    }

    public override void confirmEncryptKeyAck(Void message) {
        traffic.Note("all that follows is compressed and encrypted");
        Enter();
    }

    void Enter() =>
        Say(3, new ConnectServerReq { Type = ConnectServerReq.ReqType.NewConnection, Token = ByteString.CopyFromUtf8("practice") }, _stub.connectServer);

    public override void connectResponse(ConnectServerResp message) {
        traffic.Note(message.Type == ConnectServerResp.RespType.Connected ? "you are in; type help or quit" : "the gate does not let you in");
        Verdict = message.Type;
    }

    public override void entityMessage(EntityMessage message) => trade?.Receive(message);

    /// <summary>Prints every call, and passes on those that this client does something about.</summary>
    public override bool DispatchProtobufRpc(ushort index, byte[] data, int offset, int length) {
        if (index == 0 || index > gate.Methods.Count) {
            traffic.Note($"the gate sent a frame for method {index}, which clients do not have");
            return true;
        }
        MethodDescriptor method = gate.Methods[index - 1];
        IMessage message = method.InputType.Parser.ParseFrom(data.AsSpan(offset, length));
        if (trade == null || message is not EntityMessage { HasIndex: true }) traffic.Call("gate -> client", method.Name, message);
        return method.Name is not ("connectResponse" or "entityMessage" or "responseEncryptToken" or "confirmEncryptKeyAck")
            || base.DispatchProtobufRpc(index, data, offset, length);
    }

    void Say<T>(int index, T message, Action<T> call) where T : IMessage {
        traffic.Call("client -> gate", client.Methods[index - 1].Name, message);
        call(message);
    }

    /// <summary>Sends a call as typed: <c>entityMessage methodName="Hello" parameters=pack(1)</c>.</summary>
    public void Send(string line) {
        (string name, string fields) = Typed.Split(line);
        MethodDescriptor method = Script.Find(client, name, "a client");
        IMessage message = NotationReader.Read(method.InputType, fields, null);
        int index = client.Methods.ToList().IndexOf(method) + 1;
        Say(index, message, message => channel!.CallRpcMethod((ushort)index, message));
    }

    /// <summary>Sends so many messages of every size, which the gate gives back, and compares each byte.</summary>
    public Trade StartTrade(int count) {
        trade = new Trade(count);
        trade.Send(channel!);
        return trade;
    }

    public void EndTrade() => trade = null;
}
