using System.Net;
using Kestrix.Core;
using Kestrix.Net;

namespace Gate;

/// <summary>The gate's end of one client's connection, over whatever transport.</summary>
abstract class Link : IConnection {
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

    /// <summary>Shared by all links of the gate.</summary>
    public required Budget Budget { get; init; }

    /// <summary>Whether the client has logged in.</summary>
    public bool IsPlayers { get; set; }

    /// <summary>How many bytes of a frame the gate keeps until the client has sent the rest.</summary>
    public int Unfinished {
        get;
        set {
            if (field == value || !IsOpen) return;
            Budget.Add(value - field);
            field = value;
            if (!Budget.Allows(value + Waiting, IsPlayers)) Vanish();
        }
    }

    public void SetHandler(IConnectionHandler handler) => Handler = handler;

    public void SendAsync(byte[] data, int startIndex, int byteCount, bool pooled) {
        if (IsOpen) Send(data.AsSpan(startIndex, byteCount).ToArray());
        if (pooled) IOManager.ArrayPool.Return(data);
    }

    protected abstract void Send(byte[] data);

    /// <summary>Ends the connection and lets the client know.</summary>
    public void Abort() => End(CloseTransport);

    /// <summary>Leaves without a word.</summary>
    public void Vanish() => End(DropTransport);

    protected abstract void CloseTransport();

    protected abstract void DropTransport();

    protected void End(Action how) {
        if (!IsOpen) return;
        Budget.Add(-Unfinished);
        IsOpen = false;
        how();
        Ended?.Invoke();
    }
}
