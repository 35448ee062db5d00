using Kestrix.Platform;

namespace Gate;

/// <summary>One client's conversation. The protocol does the work; this brings it datagrams and the time.</summary>
sealed class KcpLink : Link {
    static readonly TimeSpan s_interval = TimeSpan.FromMilliseconds(10), s_patience = TimeSpan.FromSeconds(6), s_patienceOfTheSilent = TimeSpan.FromSeconds(60), s_lastWords = TimeSpan.FromSeconds(5);
    static readonly byte[] s_reset = [6, 0];
    const long Datagram = 1024;                         // about

    readonly Loop _loop;
    readonly Action<byte[]> _send;
    readonly Action _released;
    readonly Kcp _kcp;
    uint _heard = Time, _asked = Time;
    uint? _closingSince;
    long _waiting;                                      // as the budget knows it
    bool _isReleased;

    public KcpLink(uint conv, Loop loop, Action<byte[]> send, Action released) {
        (_loop, _send, _released) = (loop, send, released);
        _kcp = new Kcp(conv, 996, 64, 64, 10, 2, datagram => {
            if (!Silent) _send(datagram.ToArray());
        });
        _loop.Post(Update);
    }

    static uint Time => (uint)Environment.TickCount;

    public override string Transport => "KCP";

    public override long Waiting => _waiting;

    public void Hear() => _heard = Time;

    public void Receive(byte[] datagram) {
        if (Silent || _isReleased) return;
        Hear();
        _kcp.Input(datagram, Time);
        while (IsOpen && _kcp.TryReceive(out ArraySegment<byte> data)) {
            Handler!.OnMessage(data.Array!, data.Count);
            Kcp.Buffers.Return(data.Array!);
        }
    }

    protected override void Send(byte[] data) {
        _kcp.Send(data);
        _kcp.Flush(Time);
        CountWaiting(_kcp.WaitingToSend * Datagram);
        if (!Budget.Allows(_waiting + Unfinished, IsPlayers)) Vanish();
    }

    void CountWaiting(long bytes) {
        Budget.Add(bytes - _waiting);
        _waiting = bytes;
    }

    void Update() {
        if (_isReleased) return;
        AskIfSilent();
        _kcp.Update(Time);
        CountWaiting(_kcp.WaitingToSend * Datagram);
        if (Time - _heard > (Silent ? s_patienceOfTheSilent : s_patience).TotalMilliseconds) {
            Vanish();
        } else if (_closingSince is { } since && (_kcp.WaitingToSend == 0 || Time - since > s_lastWords.TotalMilliseconds)) {
            for (int i = 0; i < 5; i++) _send(s_reset); // nobody repeats it when it is lost
            Release();
        }
        _loop.Post(s_interval, Update);
    }

    /// <summary>Clients close without a word, so one that says nothing is asked, until it answers or is given up.</summary>
    void AskIfSilent() {
        if (Silent || Time - _heard < 1000 || Time - _asked < 500) return;
        _asked = Time;
        _kcp.AskWindow();
    }

    /// <summary>Once the client has all that was said before.</summary>
    protected override void CloseTransport() => _closingSince = Time;

    protected override void DropTransport() => Release();

    /// <summary>At once, even while it waits for the client to have its last words.</summary>
    public void Drop() {
        Vanish();
        Release();
    }

    void Release() {
        if (_isReleased) return;
        _isReleased = true;
        CountWaiting(0);
        _kcp.Dispose();
        _released();
    }
}
