using System.Buffers;
using System.Buffers.Binary;
using System.Runtime.CompilerServices;

namespace Kestrix.Platform;

/// <summary>
/// The published KCP protocol as a reliable byte stream over datagrams: no-delay mode, no congestion control. Knows no socket,
/// clock or thread: the caller brings datagrams and the time in milliseconds, and uses one instance from one thread at a time.
/// </summary>
/// <remarks>
/// Sent bytes lie in segments of one datagram each, numbered from 0. <c>[_sendUna, _sendNext)</c> are on their way,
/// <c>[_sendNext, _sendEnd)</c> wait for the window. Likewise <c>[_readNext, _recvNext)</c> can be read and what lies behind
/// came out of order.
/// </remarks>
public sealed class Kcp : IDisposable {
    public const int HeaderSize = 24;

    const byte CommandPush = 81, CommandAck = 82, CommandAskWindow = 83, CommandTellWindow = 84;
    const int RtoFirst = 200, RtoMin = 20, RtoMax = 60_000;
    const int ProbeFirst = 100, ProbeLimit = 5_000;

    /// <summary>Where the arrays of all conversations come from.</summary>
    public static readonly ArrayPool<byte> Buffers = new DatagramPool();

    readonly uint _conv;
    readonly int _interval, _resend;
    readonly uint _sendWindow, _recvWindow;
    readonly int _mtu, _mss;
    readonly KcpOutput _output;
    readonly byte[] _datagram;
    int _datagramSize;

    SendSegment[] _send = new SendSegment[8];
    uint _sendUna, _sendNext, _sendEnd;

    /// <summary>Numbers every datagram segment sent, repeats included: what was sent later than an acknowledged one is merely on its way.</summary>
    uint _transmission, _newestAcked;
    bool _ackedSinceScan;
    uint _nextResend;
    uint _remoteWindow;
    uint _probeAt;
    int _probeWait;

    RecvSegment[] _recv = new RecvSegment[8];
    uint _readNext, _recvNext;

    /// <summary>
    /// What came out of order, or again. For the rest it is enough to acknowledge the newest: each header says up to where nothing is missing.
    /// </summary>
    (uint Sn, uint Ts)[] _acks = new (uint, uint)[8];
    int _ackCount;
    (uint Sn, uint Ts) _newestInOrder;
    int _inOrderCount;
    uint _ackedAt;
    bool _tellWindow, _askWindow;

    uint _now;
    int _smoothedRtt, _rttVariation, _rto = RtoFirst;

    /// <summary>Sends one datagram; the bytes are only valid during the call.</summary>
    public delegate void KcpOutput(ReadOnlySpan<byte> datagram);

    /// <param name="interval">Milliseconds between two updates.</param>
    /// <param name="resend">A segment is repeated at once when one sent this much later has arrived.</param>
    public Kcp(uint conv, int mtu, int sendWindow, int recvWindow, int interval, int resend, KcpOutput output) {
        ArgumentOutOfRangeException.ThrowIfLessThan(mtu, 2 * HeaderSize);
        (_conv, _mtu, _mss, _interval, _resend, _output) = (conv, mtu, mtu - HeaderSize, interval, resend, output);
        (_sendWindow, _recvWindow) = ((uint)sendWindow, (uint)recvWindow);
        _remoteWindow = _recvWindow;
        _datagram = new byte[mtu];
    }

    /// <summary>Segments not yet sent or not yet acknowledged.</summary>
    public int WaitingToSend => (int)(_sendEnd - _sendUna);

    /// <summary>Something has arrived whose acknowledgement waits for the next update.</summary>
    public bool HasToAcknowledge => _inOrderCount + _ackCount > 0;

    /// <summary>Copies the bytes; they leave with the next flush for which the window has room.</summary>
    public void Send(ReadOnlySpan<byte> data) {
        if (_sendEnd != _sendNext) {
            ref SendSegment last = ref Sent(_sendEnd - 1);
            int fits = Math.Min(_mss - last.Length, data.Length);
            data[..fits].CopyTo(last.Data.AsSpan(last.Length));
            last.Length += fits;
            data = data[fits..];
        }
        while (!data.IsEmpty) {
            if (_sendEnd - _sendUna == (uint)_send.Length) Grow(ref _send, _sendUna, _sendEnd, 2 * _send.Length);
            int fits = Math.Min(_mss, data.Length);
            ref SendSegment segment = ref Sent(_sendEnd++);
            segment = new SendSegment { Data = Buffers.Rent(_mss), Length = fits };
            data[..fits].CopyTo(segment.Data);
            data = data[fits..];
        }
    }

    /// <summary>The next piece of the received stream, in an array of <see cref="Buffers"/> that becomes the caller's.</summary>
    public bool TryReceive(out ArraySegment<byte> data) {
        while (_readNext != _recvNext) {
            bool windowWasShut = _recvNext - _readNext >= _recvWindow;
            ref RecvSegment segment = ref Received(_readNext++);
            data = new ArraySegment<byte>(segment.Data!, 0, segment.Length);
            segment.Data = null;
            TakeInOrder();
            if (windowWasShut) _tellWindow = true;
            if (data.Count > 0) return true;
        }
        data = default;
        return false;
    }

    /// <summary>Takes one datagram. False when it is none of this conversation, or broken; what came before the fault holds.</summary>
    public bool Input(ReadOnlySpan<byte> datagram, uint now) {
        if (datagram.Length < HeaderSize) return false;
        _now = now;
        while (datagram.Length >= HeaderSize) {
            byte command = datagram[4];
            ushort window = BinaryPrimitives.ReadUInt16LittleEndian(datagram[6..]);
            uint ts = BinaryPrimitives.ReadUInt32LittleEndian(datagram[8..]);
            uint sn = BinaryPrimitives.ReadUInt32LittleEndian(datagram[12..]);
            uint una = BinaryPrimitives.ReadUInt32LittleEndian(datagram[16..]);
            uint length = BinaryPrimitives.ReadUInt32LittleEndian(datagram[20..]);
            if (BinaryPrimitives.ReadUInt32LittleEndian(datagram) != _conv || length > datagram.Length - HeaderSize
                || command is < CommandPush or > CommandTellWindow) {
                return false;
            }
            ReadOnlySpan<byte> data = datagram.Slice(HeaderSize, (int)length);
            datagram = datagram[(HeaderSize + (int)length)..];

            _remoteWindow = window;
            AcknowledgeUpTo(una);
            if (command == CommandPush) Push(sn, ts, data);
            else if (command == CommandAck) Acknowledge(sn, ts);
            else if (command == CommandAskWindow) _tellWindow = true;
        }
        return true;
    }

    /// <summary>The next flush asks the peer for its window. Whoever is there answers.</summary>
    public void AskWindow() => _askWindow = true;

    /// <summary>To be called every interval.</summary>
    public void Update(uint now) {
        _now = now;
        WriteAcks();
        Flush(now);
    }

    /// <summary>Sends everything that is due: acknowledgements, repeats, and new segments as far as the window reaches.</summary>
    public void Flush(uint now) {
        _now = now;
        // While nothing is missing, one each interval will do, unless the peer's window might run out. A gap is told at once.
        if (_ackCount > 0 || _inOrderCount >= _recvWindow / 4 || _inOrderCount > 0 && _now - _ackedAt >= _interval) WriteAcks();

        ProbeWindow();
        if (_askWindow) Write(CommandAskWindow, 0, 0, default);
        if (_tellWindow) Write(CommandTellWindow, 0, 0, default);
        _askWindow = _tellWindow = false;

        if (_sendUna != _sendNext && (_ackedSinceScan || Reached(_nextResend))) Repeat();
        uint window = Math.Min(_sendWindow, _remoteWindow);
        while (_sendNext != _sendEnd && _sendNext - _sendUna < window) {
            ref SendSegment segment = ref Sent(_sendNext);
            segment.Rto = _rto;
            if (_sendNext == _sendUna) _nextResend = _now + (uint)_rto;
            Transmit(ref segment, _sendNext++);
        }
        WriteOut();
    }

    /// <summary>Gives all buffers back.</summary>
    public void Dispose() {
        for (; _sendUna != _sendEnd; _sendUna++) Free(ref Sent(_sendUna));
        _sendNext = _sendEnd;
        foreach (ref RecvSegment segment in _recv.AsSpan()) {
            if (segment.Data != null) Buffers.Return(segment.Data);
            segment.Data = null;
        }
        _readNext = _recvNext;
    }

    // Sending

    void Transmit(ref SendSegment segment, uint sn) {
        segment.Order = ++_transmission;
        segment.Ts = _now;
        segment.ResendAt = _now + (uint)segment.Rto;
        if (Before(segment.ResendAt, _nextResend)) _nextResend = segment.ResendAt;
        Write(CommandPush, sn, _now, segment.Data.AsSpan(0, segment.Length));
    }

    /// <summary>Repeats what is overdue, and what was overtaken by segments sent later.</summary>
    void Repeat() {
        _ackedSinceScan = false;
        _nextResend = _now + RtoMax;
        for (uint sn = _sendUna; sn != _sendNext; sn++) {
            ref SendSegment segment = ref Sent(sn);
            if (segment.Data == null) continue;
            if (Reached(segment.ResendAt)) {
                segment.Rto = Math.Min(segment.Rto + segment.Rto / 2, RtoMax);
                Transmit(ref segment, sn);
            } else if (_resend > 0 && (int)(_newestAcked - segment.Order) >= _resend) {
                Transmit(ref segment, sn);
            } else if (Before(segment.ResendAt, _nextResend)) {
                _nextResend = segment.ResendAt;
            }
        }
    }

    void WriteAcks() {
        if (!HasToAcknowledge) return;
        if (_inOrderCount > 0) Write(CommandAck, _newestInOrder.Sn, _newestInOrder.Ts, default);
        for (int i = 0; i < _ackCount; i++) Write(CommandAck, _acks[i].Sn, _acks[i].Ts, default);
        _inOrderCount = _ackCount = 0;
        _ackedAt = _now;
    }

    /// <summary>While the peer takes nothing, asks from time to time: its word that it does again may have been lost.</summary>
    void ProbeWindow() {
        if (_remoteWindow != 0) {
            _probeWait = 0;
        } else if (_probeWait == 0) {
            _probeWait = ProbeFirst;
            _probeAt = _now + ProbeFirst;
        } else if (Reached(_probeAt)) {
            _probeWait = Math.Min(_probeWait + _probeWait / 2, ProbeLimit);
            _probeAt = _now + (uint)_probeWait;
            _askWindow = true;
        }
    }

    void Write(byte command, uint sn, uint ts, ReadOnlySpan<byte> data) {
        if (_datagramSize + HeaderSize + data.Length > _mtu) WriteOut();
        Span<byte> header = _datagram.AsSpan(_datagramSize, HeaderSize);
        BinaryPrimitives.WriteUInt32LittleEndian(header, _conv);
        header[4] = command;
        header[5] = 0;
        BinaryPrimitives.WriteUInt16LittleEndian(header[6..], (ushort)Math.Min(ushort.MaxValue, _recvWindow - Math.Min(_recvWindow, _recvNext - _readNext)));
        BinaryPrimitives.WriteUInt32LittleEndian(header[8..], ts);
        BinaryPrimitives.WriteUInt32LittleEndian(header[12..], sn);
        BinaryPrimitives.WriteUInt32LittleEndian(header[16..], _recvNext);
        BinaryPrimitives.WriteInt32LittleEndian(header[20..], data.Length);
        data.CopyTo(_datagram.AsSpan(_datagramSize + HeaderSize));
        _datagramSize += HeaderSize + data.Length;
    }

    void WriteOut() {
        if (_datagramSize == 0) return;
        int size = _datagramSize;
        _datagramSize = 0;
        _output(_datagram.AsSpan(0, size));
    }

    // Acknowledgements

    void AcknowledgeUpTo(uint una) {
        // Nothing that was not sent can have arrived.
        if (una - _sendUna > _sendNext - _sendUna) return;
        for (; _sendUna != una; _sendUna++) Free(ref Sent(_sendUna));
    }

    void Acknowledge(uint sn, uint ts) {
        int rtt = (int)(_now - ts);
        if (rtt >= 0) MeasureRtt(Math.Min(rtt, RtoMax));
        if (sn - _sendUna >= _sendNext - _sendUna) return;

        ref SendSegment segment = ref Sent(sn);
        if (segment.Data == null) return;
        // An echoed time that is not the last one belongs to an earlier transmission, which says nothing about the order.
        if (segment.Ts == ts && (int)(segment.Order - _newestAcked) > 0) {
            _newestAcked = segment.Order;
            _ackedSinceScan = true;
        }
        Free(ref segment);
        while (_sendUna != _sendNext && Sent(_sendUna).Data == null) _sendUna++;
    }

    void MeasureRtt(int rtt) {
        if (_smoothedRtt == 0) {
            _smoothedRtt = rtt;
            _rttVariation = rtt / 2;
        } else {
            _rttVariation = (3 * _rttVariation + Math.Abs(rtt - _smoothedRtt)) / 4;
            _smoothedRtt = Math.Max(1, (7 * _smoothedRtt + rtt) / 8);
        }
        _rto = Math.Clamp(_smoothedRtt + Math.Max(_interval, 4 * _rttVariation), RtoMin, RtoMax);
    }

    static void Free(ref SendSegment segment) {
        if (segment.Data == null) return;
        Buffers.Return(segment.Data);
        segment.Data = null;
    }

    // Receiving

    void Push(uint sn, uint ts, ReadOnlySpan<byte> data) {
        int ahead = (int)(sn - _recvNext);
        if (ahead >= (int)_recvWindow) return;
        if (ahead == 0 && _recvNext - _readNext < _recvWindow) {
            _newestInOrder = (sn, ts);
            _inOrderCount++;
        } else {
            if (_ackCount == _acks.Length) Array.Resize(ref _acks, 2 * _ackCount);
            _acks[_ackCount++] = (sn, ts);
        }
        if (ahead < 0) return;

        if (sn - _readNext >= (uint)_recv.Length) Grow(ref _recv, _readNext, _readNext + (uint)_recv.Length, (int)(sn - _readNext) + 1);
        ref RecvSegment segment = ref Received(sn);
        if (segment.Data != null) return;
        segment.Data = Buffers.Rent(data.Length);
        segment.Length = data.Length;
        data.CopyTo(segment.Data);
        if (ahead == 0) TakeInOrder();
    }

    /// <summary>What is now without a gap can be read, as far as the window reaches.</summary>
    void TakeInOrder() {
        while (_recvNext - _readNext < _recvWindow && _recvNext - _readNext < (uint)_recv.Length && Received(_recvNext).Data != null) _recvNext++;
    }

    // Numbers and rings

    bool Reached(uint time) => (int)(_now - time) >= 0;

    static bool Before(uint time, uint other) => (int)(time - other) < 0;

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    ref SendSegment Sent(uint sn) => ref _send[sn & (uint)(_send.Length - 1)];

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    ref RecvSegment Received(uint sn) => ref _recv[sn & (uint)(_recv.Length - 1)];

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
