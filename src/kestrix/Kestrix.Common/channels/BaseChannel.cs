/*
 * Carries requests, replies, keepalives and close notices between two entities. Going out,
 * SendRequest and SendResponse pack their arguments, and SendData passes the bytes through the
 * reliable queue if there is one, or straight to SendChannelMessageImpl, which wraps them for the
 * sender. Coming in, OnMessage checks the version, notes the time and feeds the queue or Parse;
 * Parse gives a request to the subclass's OnRequest and a response to the callback stored under
 * its number. Closing runs once through OnClosed, while IsAlive and IsIdle merely report on the
 * timestamps and leave the closing to whoever asks.
 */
using System.Diagnostics;
using System.Reflection;
using Kestrix.Base;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Protocol;
using Kestrix.Rpc;
using MessagePack;

namespace Kestrix.Common.Network;

/// <summary>
/// A private stream of messages between two entities: requests by method name, their replies, and signs of life. A reliable one
/// numbers its data and delivers it in order.
/// </summary>
public abstract class BaseChannel {
    public const int MODE_RELIABLE = (int)ChannelMode.RELIABLE;
    public const int MODE_UNRELIABLE = (int)ChannelMode.UNRELIABLE;
    public const int KEEPALIVE_TIMEOUT_SECONDS = 20;

    /// <summary>
    /// Callbacks that wait for a reply, by request number. Parse takes an entry out before running
    /// it, so a second response with the same number finds nothing.
    /// </summary>
    readonly Dictionary<ulong, Delegate> _callbacks = [];
    bool _bIsClosed;
    /// <summary>
    /// Set as OnClosed begins, whereas _bIsClosed follows after OnClosing. Between the two a
    /// subclass can still send data, but a second OnClosed returns at once.
    /// </summary>
    bool isClosing;
    protected IChannelMessageSender? _messageSender;
    protected byte[]? _sessionId;
    /// <summary>
    /// Taken over at creation, so a later change of the manager's default does not reach this
    /// channel.
    /// </summary>
    protected uint _maxIdleSeconds = ChannelManager.MaxIdleSeconds;

    // Of the monotonic clock; a channel that has carried nothing yet counts from its creation.
    internal long _lastRecvMessageTime = Stopwatch.GetTimestamp();
    internal long _lastSendMessageTime;
    /// <summary>
    /// Moved by received data and by requests sent through a reliable queue. Keepalives leave it
    /// alone, so a channel that carries nothing else still becomes idle.
    /// </summary>
    internal long _lastSendOrRecvDataTime = Stopwatch.GetTimestamp();

    protected BaseChannel(long id, int mode, IChannelMessageSender? sender, ReliableQueue? reliableQueue, string? version) {
        (Id, Mode, _messageSender, Version) = (id, mode, sender, version);
        if (mode != MODE_RELIABLE) return;
        // A queue passed in keeps its counters and the numbering goes on from there; a new one
        // starts at 0 in both directions.
        ReliableQueue = reliableQueue ?? new ReliableQueue();
        ReliableQueue.SetSendFn((segment, _) => SendChannelMessageImpl(ChannelMessageType.Data, segment));
        ReliableQueue.SetOnRecvFn((pack, _) => Parse(pack));
    }

    public event Action<ChannelClosedReason>? OnClosedEvent;

    public long Id { get; }

    public int Mode { get; }

    public ReliableQueue? ReliableQueue { get; }

    /// <summary>Both ends must have the same version of the data. None is as good as an empty one.</summary>
    public string? Version { get; internal set; }

    /// <summary>The last number that a request with a callback got.</summary>
    public ulong RequestId { get; internal set; }

    public bool IsClosed => _bIsClosed;

    /// <summary>Calls a method of the far entity. A delegate as last argument receives the reply, by the types of its parameters.</summary>
    public virtual void SendRequest(string name, params object?[] args) {
        if (_bIsClosed) throw new InvalidOperationException("Channel is closed");
        ulong requestId = 0;
        // Only a delegate in last place counts as callback. The first one gets number 1, because 0
        // tells the far side that no reply is wanted: as a first call, ("Buy", 7, callback) sends
        // 1 and 7, while ("Buy", 7) sends 0 and 7.
        if (args is [.. , Delegate callback]) {
            args = args.Slice(0, args.Length - 1);
            _callbacks.Add(requestId = ++RequestId, callback);
        }
        byte[] request = Pack(name, ChannelDataPack.DataType.Request, [requestId, .. args]);
        if (ReliableQueue != null) _lastSendOrRecvDataTime = Stopwatch.GetTimestamp();
        SendData(request);
    }

    /// <summary>The first argument is the number of the request.</summary>
    public virtual void SendResponse(params object?[] args) => SendData(Pack(null, ChannelDataPack.DataType.Response, args));

    static byte[] Pack(string? name, ChannelDataPack.DataType type, object?[] args) =>
        MessagePackSerializer.Serialize(new ChannelDataPack { MethodName = name, Type = (byte)type, Parameters = Utils.PackRpcParameters(args) });

    void SendData(byte[] pack) {
        // The queue's send function also ends in SendChannelMessageImpl, so both branches meet the
        // same check for a closed channel.
        if (ReliableQueue != null) ReliableQueue.Send(pack, null);
        else SendChannelMessageImpl(ChannelMessageType.Data, pack);
    }

    public virtual void SendHeartBeat() => SendHeartBeatInternal();

    public void SendHeartBeatInternal() => SendChannelMessageImpl(ChannelMessageType.KeepAlive, null);

    /// <summary>Tells the other side that the channel closes, and nothing else.</summary>
    public void SendCloseFrame() => SendChannelMessageImpl(ChannelMessageType.Close, null);

    void SendChannelMessageImpl(ChannelMessageType type, byte[]? payload) {
        // Only data is refused after closing; a keepalive or close message still passes.
        if (type == ChannelMessageType.Data && _bIsClosed) throw new InvalidOperationException("Channel is closed");
        _lastSendMessageTime = Stopwatch.GetTimestamp();
        var message = new ChannelMessage { ChannelId = Id, Type = type };
        if (Version != null) message.Version = Version;
        if (payload != null) message.Message = ByteString.CopyFrom(payload);
        if (_sessionId != null) message.SessionId = ByteString.CopyFrom(_sessionId);
        // Without a sender the message goes nowhere and no error is raised.
        _messageSender?.SendChannelMessage(message);
    }

    public void OnMessage(ChannelMessage request) {
        // A null version here equals an empty one in the message. A mismatch drops messages of
        // every type, and since the receive time stays as it was, such a peer does not count as
        // alive.
        if (request.Version != (Version ?? "")) {
            Log.Warn($"ignore msg, data version mismatch. {request.Version} {Version}");
            return;
        }
        // Any accepted message is a sign of life. A keepalive has no case below because this is
        // all it has to do.
        UpdateLastRecvTime();
        switch (request.Type) {
            case ChannelMessageType.Data:
                _lastSendOrRecvDataTime = Stopwatch.GetTimestamp();
                // One message can lead to no call of Parse, when a gap is open before it, or to
                // several, when it fills the gap.
                if (ReliableQueue != null) ReliableQueue.Input(request.Message.Memory, null);
                else Parse(request.Message.Memory);
                break;
            case ChannelMessageType.Close:
                OnClosed(ChannelClosedReason.PEER_CLOSED);
                break;
        }
    }

    void Parse(ReadOnlyMemory<byte> bytes) {
        ChannelDataPack data = MessagePackSerializer.Deserialize<ChannelDataPack?>(bytes)
            ?? throw new MessagePackSerializationException("A channel's data is missing.");
        var reader = new MessagePackReader(data.Parameters);
        // The request number leads the parameters, and missing or empty parameters already fail at
        // this read. What it consumed is then cut off: a number 1 stored in one byte leaves the
        // arguments from index 1 on.
        ulong requestId = reader.ReadUInt64();
        data.Parameters = data.Parameters!.Slice((int)reader.Consumed, data.Parameters!.Length - (int)reader.Consumed);
        switch ((ChannelDataPack.DataType)data.Type) {
            case ChannelDataPack.DataType.Request: OnRequest(data, new ChannelContext(this, requestId)); break;
            case ChannelDataPack.DataType.Response when _callbacks.Remove(requestId, out Delegate? callback): CallBack(callback, data.Parameters); break;
        }
    }

    static void CallBack(Delegate callback, byte[] parameters) {
        try {
            var reader = new MessagePackReader(parameters);
            MethodInfo method = callback.GetType().GetMethod("Invoke")!;
            ParameterInfo[] declared = method.GetParameters();
            object?[] values = new object?[declared.Length];
            // The delegate's signature decides how many values are read and as what: an
            // Action<int, string> takes the first two, and further ones stay unread.
            for (int i = 0; i < values.Length; i++) values[i] = MessagePackSerializer.DeserializeExt(declared[i].ParameterType, ref reader);
            // Without this flag reflection would wrap the callback's exception in a
            // TargetInvocationException; so the filter below sees the exception itself.
            method.Invoke(callback, BindingFlags.DoNotWrapExceptions, null, values, null);
        } catch (Exception e) when (!HostileMessageException.IsBehind(e)) {
            ExceptionHandler.Default.HandleException(e);
        }
    }

    /// <summary>
    /// The parameters no longer contain the request number; it is in the context, through which the
    /// method replies.
    /// </summary>
    protected abstract void OnRequest(ChannelDataPack data, ChannelContext context);

    /// <summary>Once. Calls that come back still find their callbacks; nothing new can be sent.</summary>
    public void OnClosed(ChannelClosedReason reason) {
        if (isClosing) return;
        isClosing = true;
        OnClosing(reason);
        _bIsClosed = true;
        OnClosedEvent.Tell(reason);
    }

    protected virtual void OnClosing(ChannelClosedReason reason) { }

    /// <summary>Closed, or about to be.</summary>
    protected bool IsClosing => isClosing;

    public void UpdateLastRecvTime() => _lastRecvMessageTime = Stopwatch.GetTimestamp();

    /// <summary>
    /// Only what was received counts, so sending alone keeps no channel alive. Exactly 20 seconds
    /// of silence still pass.
    /// </summary>
    public bool IsAlive() => Stopwatch.GetElapsedTime(_lastRecvMessageTime).TotalSeconds <= KEEPALIVE_TIMEOUT_SECONDS;

    public bool IsIdle() => _maxIdleSeconds != 0 && Stopwatch.GetElapsedTime(_lastSendOrRecvDataTime).TotalSeconds > _maxIdleSeconds;

    public virtual void Tick() { }
}
