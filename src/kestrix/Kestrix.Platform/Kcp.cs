using System.Buffers;
using System.Buffers.Binary;
using System.Runtime.CompilerServices;

namespace Kestrix.Platform;

/// <summary>
/// The published KCP protocol as a reliable byte stream over datagrams: no-delay mode, no congestion control. Knows no socket,
/// clock or thread: the caller brings datagrams and the time in milliseconds, and uses one instance from one thread at a time.
/// </summary>
/// <remarks>
/// Sent bytes lie in segments of one datagram each, numbered from 0. <c>[sendUna, sendNext)</c> are on their way,
/// <c>[sendNext, sendEnd)</c> wait for the window. Likewise <c>[readNext, recvNext)</c> can be read and what lies behind
/// came out of order.
/// </remarks>
public sealed class Kcp : IDisposable {
    public const int HeaderSize = 24;

    const byte CommandPush = 81, CommandAck = 82, CommandAskWindow = 83, CommandTellWindow = 84;
    const int RtoFirst = 200, RtoMin = 20, RtoMax = 60_000;
    const int ProbeFirst = 100, ProbeLimit = 5_000;

    /// <summary>Where the arrays of all conversations come from.</summary>
    public static readonly ArrayPool<byte> Buffers = new DatagramPool();

    readonly uint conv;
    readonly int interval, resend;
    readonly uint sendWindow, recvWindow;
    readonly int mtu, mss;
    readonly KcpOutput output;
    readonly byte[] outgoing;
    int datagramSize;

    SendSegment[] send = new SendSegment[8];
    uint sendUna, sendNext, sendEnd;

    /// <summary>Numbers every datagram segment sent, repeats included: what was sent later than an acknowledged one is merely on its way.</summary>
    uint transmission, newestAcked;
    bool ackedSinceScan;
    uint nextResend;
    uint remoteWindow;
    uint probeAt;
    int probeWait;

    RecvSegment[] recv = new RecvSegment[8];
    uint readNext, recvNext;

    /// <summary>
    /// What came out of order, or again. For the rest it is enough to acknowledge the newest: each header says up to where nothing is missing.
    /// </summary>
    (uint Sn, uint Ts)[] acks = new (uint, uint)[8];
    int ackCount;
    (uint Sn, uint Ts) newestInOrder;
    int inOrderCount;
    uint ackedAt;
    bool tellWindow, askWindow;

    uint now;
    int smoothedRtt, rttVariation, rto = RtoFirst;

    /// <summary>Sends one datagram; the bytes are only valid during the call.</summary>
    public delegate void KcpOutput(ReadOnlySpan<byte> datagram);

    /// <param name="interval">Milliseconds between two updates.</param>
    /// <param name="resend">A segment is repeated at once when one sent this much later has arrived.</param>
    public Kcp(uint conv, int mtu, int sendWindow, int recvWindow, int interval, int resend, KcpOutput output) {
        ArgumentOutOfRangeException.ThrowIfLessThan(mtu, 2 * HeaderSize);
        (this.conv, this.mtu, mss, this.interval, this.resend, this.output) = (conv, mtu, mtu - HeaderSize, interval, resend, output);
        (this.sendWindow, this.recvWindow) = ((uint)sendWindow, (uint)recvWindow);
        remoteWindow = this.recvWindow;
        outgoing = new byte[mtu];
    }

    /// <summary>Segments not yet sent or not yet acknowledged.</summary>
    public int WaitingToSend => (int)(sendEnd - sendUna);

    /// <summary>Something has arrived whose acknowledgement waits for the next update.</summary>
    public bool HasToAcknowledge => inOrderCount + ackCount > 0;

    /// <summary>There is something to receive.</summary>
    public bool HasReceived => readNext != recvNext;

    /// <summary>Copies the bytes; they leave with the next flush for which the window has room.</summary>
    public void Send(ReadOnlySpan<byte> data) {
        if (sendEnd != sendNext) {
            ref SendSegment last = ref Sent(sendEnd - 1);
            int fits = Math.Min(mss - last.Length, data.Length);
            data[..fits].CopyTo(last.Data.AsSpan(last.Length));
            last.Length += fits;
            data = data[fits..];
        }
        while (!data.IsEmpty) {
            if (sendEnd - sendUna == (uint)send.Length) Grow(ref send, sendUna, sendEnd, 2 * send.Length);
            int fits = Math.Min(mss, data.Length);
            ref SendSegment segment = ref Sent(sendEnd++);
            segment = new SendSegment { Data = Buffers.Rent(mss), Length = fits };
            data[..fits].CopyTo(segment.Data);
            data = data[fits..];
        }
    }

    /// <summary>The next piece of the received stream, in an array of <see cref="Buffers"/> that becomes the caller's.</summary>
    public bool TryReceive(out ArraySegment<byte> data) {
        while (readNext != recvNext) {
            bool windowWasShut = recvNext - readNext >= recvWindow;
            ref RecvSegment segment = ref Received(readNext++);
            data = new ArraySegment<byte>(segment.Data!, 0, segment.Length);
            segment.Data = null;
            TakeInOrder();
            if (windowWasShut) tellWindow = true;
            if (data.Count > 0) return true;
        }
        data = default;
        return false;
    }

    /// <summary>Takes one datagram. False when it is none of this conversation, or broken; what came before the fault holds.</summary>
    public bool Input(ReadOnlySpan<byte> datagram, uint now) {
        if (datagram.Length < HeaderSize) return false;
        this.now = now;
        while (datagram.Length >= HeaderSize) {
            byte command = datagram[4];
            ushort window = BinaryPrimitives.ReadUInt16LittleEndian(datagram[6..]);
            uint ts = BinaryPrimitives.ReadUInt32LittleEndian(datagram[8..]);
            uint sn = BinaryPrimitives.ReadUInt32LittleEndian(datagram[12..]);
            uint una = BinaryPrimitives.ReadUInt32LittleEndian(datagram[16..]);
            uint length = BinaryPrimitives.ReadUInt32LittleEndian(datagram[20..]);
            if (BinaryPrimitives.ReadUInt32LittleEndian(datagram) != conv || length > datagram.Length - HeaderSize
                || command is < CommandPush or > CommandTellWindow) {
                return false;
            }
            ReadOnlySpan<byte> data = datagram.Slice(HeaderSize, (int)length);
            datagram = datagram[(HeaderSize + (int)length)..];

            remoteWindow = window;
            AcknowledgeUpTo(una);
            if (command == CommandPush) Push(sn, ts, data);
            else if (command == CommandAck) Acknowledge(sn, ts);
            else if (command == CommandAskWindow) tellWindow = true;
        }
        return true;
    }

    /// <summary>The next flush asks the peer for its window. Whoever is there answers.</summary>
    public void AskWindow() => askWindow = true;

    /// <summary>To be called every interval.</summary>
    public void Update(uint now) {
        this.now = now;
        WriteAcks();
        Flush(now);
    }

    /// <summary>Sends everything that is due: acknowledgements, repeats, and new segments as far as the window reaches.</summary>
    public void Flush(uint now) {
        this.now = now;
        // While nothing is missing, one each interval will do, unless the peer's window might run out. A gap is told at once.
        if (ackCount > 0 || inOrderCount >= recvWindow / 4 || inOrderCount > 0 && this.now - ackedAt >= interval) WriteAcks();

        ProbeWindow();
        if (askWindow) Write(CommandAskWindow, 0, 0, default);
        if (tellWindow) Write(CommandTellWindow, 0, 0, default);
        askWindow = tellWindow = false;

        if (sendUna != sendNext && (ackedSinceScan || Reached(nextResend))) Repeat();
        uint window = Math.Min(sendWindow, remoteWindow);
        while (sendNext != sendEnd && sendNext - sendUna < window) {
            ref SendSegment segment = ref Sent(sendNext);
            segment.Rto = rto;
            if (sendNext == sendUna) nextResend = this.now + (uint)rto;
            Transmit(ref segment, sendNext++);
        }
        WriteOut();
    }

    /// <summary>Gives all buffers back.</summary>
    public void Dispose() {
        for (; sendUna != sendEnd; sendUna++) Free(ref Sent(sendUna));
        sendNext = sendEnd;
        foreach (ref RecvSegment segment in recv.AsSpan()) {
            if (segment.Data != null) Buffers.Return(segment.Data);
            segment.Data = null;
        }
        readNext = recvNext;
    }

    // Sending

    void Transmit(ref SendSegment segment, uint sn) {
        segment.Order = ++transmission;
        segment.Ts = now;
        segment.ResendAt = now + (uint)segment.Rto;
        if (Before(segment.ResendAt, nextResend)) nextResend = segment.ResendAt;
        Write(CommandPush, sn, now, segment.Data.AsSpan(0, segment.Length));
    }

    /// <summary>Repeats what is overdue, and what was overtaken by segments sent later.</summary>
    void Repeat() {
        ackedSinceScan = false;
        nextResend = now + RtoMax;
        for (uint sn = sendUna; sn != sendNext; sn++) {
            ref SendSegment segment = ref Sent(sn);
            if (segment.Data == null) continue;
            if (Reached(segment.ResendAt)) {
                segment.Rto = Math.Min(segment.Rto + segment.Rto / 2, RtoMax);
                Transmit(ref segment, sn);
            } else if (resend > 0 && (int)(newestAcked - segment.Order) >= resend) {
                Transmit(ref segment, sn);
            } else if (Before(segment.ResendAt, nextResend)) {
                nextResend = segment.ResendAt;
            }
        }
    }

    void WriteAcks() {
        if (!HasToAcknowledge) return;
        if (inOrderCount > 0) Write(CommandAck, newestInOrder.Sn, newestInOrder.Ts, default);
        for (int i = 0; i < ackCount; i++) Write(CommandAck, acks[i].Sn, acks[i].Ts, default);
        inOrderCount = ackCount = 0;
        ackedAt = now;
    }

    /// <summary>While the peer takes nothing, asks from time to time: its word that it does again may have been lost.</summary>
    void ProbeWindow() {
        if (remoteWindow != 0) {
            probeWait = 0;
        } else if (probeWait == 0) {
            probeWait = ProbeFirst;
            probeAt = now + ProbeFirst;
        } else if (Reached(probeAt)) {
            probeWait = Math.Min(probeWait + probeWait / 2, ProbeLimit);
            probeAt = now + (uint)probeWait;
            askWindow = true;
        }
    }

    void Write(byte command, uint sn, uint ts, ReadOnlySpan<byte> data) {
        if (datagramSize + HeaderSize + data.Length > mtu) WriteOut();
        Span<byte> header = outgoing.AsSpan(datagramSize, HeaderSize);
        BinaryPrimitives.WriteUInt32LittleEndian(header, conv);
        header[4] = command;
        header[5] = 0;
        BinaryPrimitives.WriteUInt16LittleEndian(header[6..], (ushort)Math.Min(ushort.MaxValue, recvWindow - Math.Min(recvWindow, recvNext - readNext)));
        BinaryPrimitives.WriteUInt32LittleEndian(header[8..], ts);
        BinaryPrimitives.WriteUInt32LittleEndian(header[12..], sn);
        BinaryPrimitives.WriteUInt32LittleEndian(header[16..], recvNext);
        BinaryPrimitives.WriteInt32LittleEndian(header[20..], data.Length);
        data.CopyTo(outgoing.AsSpan(datagramSize + HeaderSize));
        datagramSize += HeaderSize + data.Length;
    }

    void WriteOut() {
        if (datagramSize == 0) return;
        int size = datagramSize;
        datagramSize = 0;
        output(outgoing.AsSpan(0, size));
    }

    // Acknowledgements

    void AcknowledgeUpTo(uint una) {
        // Nothing that was not sent can have arrived.
        if (una - sendUna > sendNext - sendUna) return;
        for (; sendUna != una; sendUna++) Free(ref Sent(sendUna));
    }

    void Acknowledge(uint sn, uint ts) {
        int rtt = (int)(now - ts);
        if (rtt >= 0) MeasureRtt(Math.Min(rtt, RtoMax));
        if (sn - sendUna >= sendNext - sendUna) return;

        ref SendSegment segment = ref Sent(sn);
        if (segment.Data == null) return;
        // An echoed time that is not the last one belongs to an earlier transmission, which says nothing about the order.
        if (segment.Ts == ts && (int)(segment.Order - newestAcked) > 0) {
            newestAcked = segment.Order;
            ackedSinceScan = true;
        }
        Free(ref segment);
        while (sendUna != sendNext && Sent(sendUna).Data == null) sendUna++;
    }

    void MeasureRtt(int rtt) {
        if (smoothedRtt == 0) {
            smoothedRtt = rtt;
            rttVariation = rtt / 2;
        } else {
            rttVariation = (3 * rttVariation + Math.Abs(rtt - smoothedRtt)) / 4;
            smoothedRtt = Math.Max(1, (7 * smoothedRtt + rtt) / 8);
        }
        rto = Math.Clamp(smoothedRtt + Math.Max(interval, 4 * rttVariation), RtoMin, RtoMax);
    }

    static void Free(ref SendSegment segment) {
        if (segment.Data == null) return;
        Buffers.Return(segment.Data);
        segment.Data = null;
    }

    // Receiving

    void Push(uint sn, uint ts, ReadOnlySpan<byte> data) {
        int ahead = (int)(sn - recvNext);
        if (ahead >= (int)recvWindow) return;
        if (ahead == 0 && recvNext - readNext < recvWindow) {
            newestInOrder = (sn, ts);
            inOrderCount++;
        } else {
            if (ackCount == acks.Length) Array.Resize(ref acks, 2 * ackCount);
            acks[ackCount++] = (sn, ts);
        }
        if (ahead < 0) return;

        if (sn - readNext >= (uint)recv.Length) Grow(ref recv, readNext, readNext + (uint)recv.Length, (int)(sn - readNext) + 1);
        ref RecvSegment segment = ref Received(sn);
        if (segment.Data != null) return;
        segment.Data = Buffers.Rent(data.Length);
        segment.Length = data.Length;
        data.CopyTo(segment.Data);
        if (ahead == 0) TakeInOrder();
    }

    /// <summary>What is now without a gap can be read, as far as the window reaches.</summary>
    void TakeInOrder() {
        while (recvNext - readNext < recvWindow && recvNext - readNext < (uint)recv.Length && Received(recvNext).Data != null) recvNext++;
    }

    // Numbers and rings

    bool Reached(uint time) => (int)(now - time) >= 0;

    static bool Before(uint time, uint other) => (int)(time - other) < 0;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    ref SendSegment Sent(uint sn) => ref send[sn & (uint)(send.Length - 1)];

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    ref RecvSegment Received(uint sn) => ref recv[sn & (uint)(recv.Length - 1)];

    /// <summary>Lengths are powers of two, so that numbers may wrap.</summary>
    static void Grow<T>(ref T[] ring, uint from, uint to, int atLeast) {
        var larger = new T[(int)System.Numerics.BitOperations.RoundUpToPowerOf2((uint)atLeast)];
        for (; from != to; from++) larger[from & (uint)(larger.Length - 1)] = ring[from & (uint)(ring.Length - 1)];
        ring = larger;
    }

    struct SendSegment {
        /// <summary>None once acknowledged.</summary>
        public byte[]? Data;
        public int Length;
        public int Rto;
        public uint Order;
        public uint Ts;
        public uint ResendAt;
    }

    struct RecvSegment {
        public byte[]? Data;
        public int Length;
    }
}
