using Kestrix.Platform;

namespace Gate;

/// <summary>One client's conversation. The protocol does the work; this brings it datagrams and the time.</summary>
sealed class KcpLink : Link {
    const uint HoldUp = 1000, Silence = 1000, BetweenQuestions = 500;          // milliseconds
    const int DatagramSize = 996, Window = 64, Interval = 10, ResendAfter = 2;  // as clients have it; the third in milliseconds

    static readonly TimeSpan interval = TimeSpan.FromMilliseconds(Interval), patience = TimeSpan.FromSeconds(6),
        patienceOfTheSilent = TimeSpan.FromSeconds(60), lastWords = TimeSpan.FromSeconds(5);

    /// <summary>There is no such conversation, or no more.</summary>
    public static readonly byte[] Reset = [6, 0];

    const long Datagram = 1024;                         // about

    readonly Loop loop;
    readonly Action<byte[]> send;
    readonly Action released;
    readonly Kcp kcp;
    uint heard = Time, asked = Time, updated = Time;
    uint? closingSince;
    long waiting;
    bool isReleased;

    public KcpLink(uint conv, Loop loop, Action<byte[]> send, Action released) : base(loop) {
        (this.loop, this.send, this.released) = (loop, send, released);
        kcp = new Kcp(conv, DatagramSize, Window, Window, Interval, ResendAfter, datagram => {
            if (!Silent) this.send(datagram.ToArray());
        });
        this.loop.Post(Update);
    }

    static uint Time => (uint)Environment.TickCount;

    public override string Transport => "KCP";

    public override long Waiting => Volatile.Read(ref waiting);

    public void Hear() => heard = Time;

    public void Receive(byte[] datagram) {
        if (Silent || isReleased) return;
        Hear();
        kcp.Input(datagram, Time);
        if (HasNews) Knock();
    }

    /// <summary>What it hasn't heard yet fills the client's window: then that has to wait.</summary>
    protected override bool HasNews => kcp.HasReceived;

    protected override void HearNext() {
        if (!kcp.TryReceive(out ArraySegment<byte> data)) return;
        try {
            Handler!.OnMessage(data.Array!, data.Count);
        } finally {
            Kcp.Buffers.Return(data.Array!);
        }
    }

    protected override void Send(byte[] data) {
        kcp.Send(data);
        kcp.Flush(Time);
        waiting = kcp.WaitingToSend * Datagram;
        if (IsTooMuch) Vanish();
    }

    void Update() {
        if (isReleased) return;
        loop.Post(interval, Update);
        if (Time - updated > HoldUp) heard = Time;      // the gate itself was away, and has yet to hear what came meanwhile
        updated = Time;
        AskIfSilent();
        kcp.Update(Time);
        waiting = kcp.WaitingToSend * Datagram;
        if (Time - heard > (Silent ? patienceOfTheSilent : patience).TotalMilliseconds && (Silent || !HasNews)) {
            Drop();
        } else if (closingSince is { } since && (kcp.WaitingToSend == 0 || Time - since > lastWords.TotalMilliseconds)) {
            for (int i = 0; i < 5; i++) send(Reset); // nobody repeats it when it is lost
            Release();
        }
    }

    /// <summary>Clients close without a word, so one that says nothing is asked, until it answers or is given up.</summary>
    void AskIfSilent() {
        if (Silent || Time - heard < Silence || Time - asked < BetweenQuestions) return;
        asked = Time;
        kcp.AskWindow();
    }

    /// <summary>Once the client has all that was said before.</summary>
    protected override void CloseTransport() => closingSince = Time;

    protected override void DropTransport() => Release();

    /// <summary>At once, even while it waits for the client to have its last words.</summary>
    public void Drop() {
        Vanish();
        Release();
    }

    void Release() {
        if (isReleased) return;
        isReleased = true;
        kcp.Dispose();
        released();
    }
}
