using System.Diagnostics;
using System.Net;
using Kestrix.Core;
using Kestrix.Net;

namespace Gate;

/// <summary>The gate's end of one client's connection, over whatever transport.</summary>
abstract class Link(Loop loop) : IConnection {
    /// <summary>Bytes: the longest frame of a client before its login, and after it.</summary>
    public const int StrangersFrame = 16 << 10, PlayersFrame = 5 << 20;

    const long StrangersMost = 64 << 10, PlayersMost = 3 * PlayersFrame;
    const int Rest = 10;                                // so many times as long as it has kept the gate busy a client isn't heard …
    static readonly long spare = Loop.Ticks(TimeSpan.FromMilliseconds(20));             // … but for a little that everybody may say at once
    static readonly long mostRest = Loop.Ticks(TimeSpan.FromMilliseconds(200));         // it isn't her fault when the machine is busy meanwhile
    static readonly TimeSpan patienceOfTheSilent = TimeSpan.FromSeconds(60);

    readonly long since = Loop.Now;
    long rested;
    bool hasSpoken, isWaiting, mustWait;

    protected IConnectionHandler? Handler { get; private set; }

    /// <summary>Runs once when the connection has ended, from whichever side.</summary>
    public Action? Ended { get; set; }

    public bool IsOpen { get; private set; } = true;

    /// <summary>Takes nothing in and gives nothing out, but stays connected.</summary>
    public bool Silent { get; set; }

    public abstract string Transport { get; }

    /// <summary>About how many bytes the client hasn't taken yet. For any thread.</summary>
    public abstract long Waiting { get; }

    /// <summary>The client's address.</summary>
    public required EndPoint Peer { get; init; }

    /// <summary>The address and port at which the client has reached the gate. A machine has several, and the gate may listen at all of them.</summary>
    public required IPEndPoint Here { get; init; }

    /// <summary>Where the client is. It says nothing about who that is.</summary>
    public IPAddress Address => ((IPEndPoint)Peer).Address;

    /// <summary>Whether the client has logged in.</summary>
    public bool IsPlayers { get; set; }

    /// <summary>How many bytes of a frame the gate keeps until the client has sent the rest.</summary>
    public int Unfinished {
        get;
        set {
            field = value;
            if (IsTooMuch) Vanish();
        }
    }

    /// <summary>Whether it makes the gate keep more than any client needs.</summary>
    protected bool IsTooMuch => Waiting + Unfinished > (IsPlayers ? PlayersMost : StrangersMost);

    public void SetHandler(IConnectionHandler handler) => Handler = handler;

    public void SendAsync(byte[] data, int startIndex, int byteCount, bool pooled) {
        if (IsOpen) Send(data.AsSpan(startIndex, byteCount).ToArray());
        if (pooled) IOManager.ArrayPool.Return(data);
    }

    protected abstract void Send(byte[] data);

    // ---- what the client says

    /// <summary>No client, since it hasn't said a word: those begin.</summary>
    public bool IsNobody => !hasSpoken && Stopwatch.GetElapsedTime(since) > patienceOfTheSilent;

    /// <summary>Something has come that the gate hasn't heard. It will, when it is the client's turn.</summary>
    protected void Knock() {
        if (isWaiting || mustWait) return;
        isWaiting = true;
        if (rested - Loop.Now < spare) loop.Hearing.Add(Address, Listen);
        else loop.PostAt(rested, () => loop.Hearing.Add(Address, Listen));
    }

    /// <summary>Whether what it says has to wait where it comes from.</summary>
    public bool MustWait {
        set {
            mustWait = value;
            if (!value && IsOpen && HasNews) Knock();
        }
    }

    /// <summary>Hears one piece of it.</summary>
    void Listen() {
        long began = Loop.Now;
        (isWaiting, hasSpoken) = (false, true);
        try {
            if (IsOpen) HearNext();
        } finally {
            rested = Math.Max(rested, began) + Math.Min(Rest * (Loop.Now - began), mostRest);
            if (IsOpen && HasNews) Knock();
        }
    }

    protected abstract bool HasNews { get; }

    protected abstract void HearNext();

    // ---- its end

    /// <summary>Ends the connection and lets the client know.</summary>
    public void Abort() => End(CloseTransport);

    /// <summary>Leaves without a word.</summary>
    public void Vanish() => End(DropTransport);

    protected abstract void CloseTransport();

    protected abstract void DropTransport();

    protected void End(Action how) {
        if (!IsOpen) return;
        IsOpen = false;
        try {
            how();
        } finally {
            Ended.Tell();
        }
    }
}
