using System.Diagnostics;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Rpc;
using MessagePack;

namespace Kestrix.Common.Network;

/// <summary>
/// Numbers what a channel sends and delivers what it receives in that order. It neither acknowledges nor repeats: a gap that
/// stays open is reported, and the channel closes. Can be stored and go on later.
/// </summary>
[MessagePackObject]
public sealed class ReliableQueue {
    public const ushort WINDOW_SIZE = 32;
    public const uint RX_RTO = 2000;
    public const ushort RESENT = 3;
    public const ushort DEAD_LINK = 20;
    public const int RECV_TIMEOUT_SECONDS = 2;

    const int MostEarlySegments = 1000, MostEarlyBytes = 1 << 24;

    // Only the buffer of early segments and the two counters are in use; the others belong to the stored format.
    [Key(0)] public LinkedList<Segment>? SendQueue = new();
    [Key(1)] public LinkedList<Segment>? RecvQueue = new();
    [Key(2)] public LinkedList<Segment>? SendBuffer = new();
    [Key(3)] public LinkedList<Segment>? RecvBuffer = new();
    [Key(4)] public ushort NumSendQueue;
    [Key(5)] public ushort NumSendBuffer;
    [Key(6)] public ushort NumRecvBuffer;
    [Key(7)] public ushort DeadLink = DEAD_LINK;
    [Key(8)] public uint RxRto = RX_RTO;
    [Key(9)] public ushort Resent = RESENT;
    [Key(10)] public ushort SendUna;
    [Key(11)] public ushort SendNext;
    [Key(12)] public ushort RecvNext;
    [Key(13)] public ushort SendWindow = WINDOW_SIZE;
    [Key(14)] public ushort RecvWindow = WINDOW_SIZE;

    int earlyBytes;
    Action<byte[], byte[]?>? SendFn;
    Action<byte[]?, byte[]?>? OnRecvFn;
    Action? OnBrokenFn;

    public void SetSendFn(Action<byte[], byte[]?>? callback) => SendFn = callback;
    public void SetOnRecvFn(Action<byte[]?, byte[]?>? callback) => OnRecvFn = callback;
    public void SetOnBrokenFn(Action? callback) => OnBrokenFn = callback;

    public void Send(byte[] message, byte[]? context) {
        var segment = new Segment { Message = message, Sn = SendNext++ };
        SendFn.Tell(MessagePackSerializer.Serialize(segment), null);
    }

    public void Input(ReadOnlyMemory<byte> message, byte[]? context) {
        Segment segment = MessagePackSerializer.Deserialize<Segment?>(message) ?? throw new MessagePackSerializationException("A segment is missing.");
        segment.RecvTime = Stopwatch.GetTimestamp();
        ParseRecvData(segment);
    }

    /// <summary>Puts the segment into its place and delivers all that has no gap before it.</summary>
    public void ParseRecvData(Segment seg) {
        if (PacketUtil.TimeDiff(seg.Sn, RecvNext) < 0) {
            Log.Warn($"Unexpect sn: {seg.Sn}, expected: {RecvNext}");
            return;
        }
        LinkedList<Segment> buffer = RecvBuffer ??= new LinkedList<Segment>();
        if (buffer.Count > 0) Log.Warn($"out of order segment, expect: {RecvNext}, actual: {seg.Sn}");
        if (Insert(buffer, seg)) earlyBytes += Size(seg);
        while (buffer.First is { } first && first.Value.Sn == RecvNext) {
            buffer.RemoveFirst();
            earlyBytes -= Size(first.Value);
            try {
                OnRecvFn?.Invoke(first.Value.Message, null);
            } catch (Exception e) when (!HostileMessageException.IsBehind(e)) {
                Log.Warn($"Exception in OnRecvFn: {e}");
            }
            RecvNext++;
        }
        if (buffer.Count > MostEarlySegments || earlyBytes > MostEarlyBytes)
            throw new HostileMessageException($"{buffer.Count} segments of a channel wait for number {RecvNext}");
    }

    static int Size(Segment segment) => segment.Message?.Length ?? 0;

    /// <summary>False for a number that waits already.</summary>
    static bool Insert(LinkedList<Segment> buffer, Segment seg) {
        LinkedListNode<Segment>? before = buffer.Last;
        while (before != null && PacketUtil.TimeDiff(before.Value.Sn, seg.Sn) > 0) before = before.Previous;
        if (before == null) buffer.AddFirst(seg);
        else if (before.Value.Sn != seg.Sn) buffer.AddAfter(before, seg);
        else return false;
        return true;
    }

    /// <summary>Whether a gap has been open for more than two seconds.</summary>
    public bool IsRecvTimeout() {
        if (RecvBuffer?.First is not { } first || PacketUtil.TimeDiff(first.Value.Sn, RecvNext) <= 0) return false;
        // A queue that was stored waits anew from its first check on.
        if (first.Value.RecvTime == 0) first.Value.RecvTime = Stopwatch.GetTimestamp();
        if (Stopwatch.GetElapsedTime(first.Value.RecvTime).TotalSeconds <= RECV_TIMEOUT_SECONDS) return false;
        Log.Warn($"expect sn: {RecvNext}, actual sn: {first.Value.Sn}");
        return true;
    }

    /// <summary>A gap that is open has only now come to be.</summary>
    internal void Renew() => RecvBuffer?.First?.Value.RecvTime = Stopwatch.GetTimestamp();

    public void Update() { }
}

public static class PacketUtil {
    /// <summary>How far the later number is ahead, counting on through the wrap at 65536.</summary>
    public static int TimeDiff(ushort later, ushort earlier) => (short)(later - earlier);
}

public static class ArrayExtensions {
    /// <summary>A copy of some elements.</summary>
    public static T[] Slice<T>(this T[] array, int index, int length) {
        if (index + length > array.Length) {
            throw new ArgumentOutOfRangeException(nameof(length),
                $"index: ({index}), length({length}) index + length cannot be longer than Array.length({array.Length})");
        }
        return array[index..(index + length)];
    }
}
