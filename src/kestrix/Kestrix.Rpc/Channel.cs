/*
 * Links a connection to a Handler: connection events are queued on IOManager and look up the
 * handler only when they run, while outgoing frames go straight to the connection.
 */
using Kestrix.Base;
using Kestrix.Core;
using Kestrix.Logging;
using Kestrix.Net;

namespace Kestrix.Rpc;

/// <summary>Stands between one connection and the handler above it.</summary>
public class Channel(Handler? handler) : IConnectionHandler {
    volatile Handler? _handler = handler;
    IConnection? _conn;
    int _connected;

    protected IConnection? Connection => _conn;

    /// <summary>None after a reset.</summary>
    protected Handler? Handler => _handler;

    public bool IsConnected() => Volatile.Read(ref _connected) == 1;

    public void SetConnection(IConnection connection) {
        // Stored before the channel registers itself, so that an event raised at once already
        // finds the connection.
        _conn = connection;
        connection.SetHandler(this);
    }

    public void OnConnected() {
        Interlocked.Increment(ref _connected);
        Tell(handler => handler.OnChannelConnected());
    }

    public void OnDisconnected() {
        Interlocked.Decrement(ref _connected);
        Tell(handler => handler.OnChannelDisconnected());
    }

    /// <summary>Runs on the main thread, for the handler that is there by then.</summary>
    void Tell(Action<Handler> happened) => IOManager.Instance.ExecuteAsync(() => {
        try {
            if (_handler is { } handler) happened(handler);
        } catch (Exception e) {
            // Caught here so that a failing handler doesn't throw into the loop that runs the
            // action.
            ExceptionHandler.Default.HandleException(e);
        }
    });

    /// <summary>
    /// Silences events already queued as well, since Tell reads the field when its action runs.
    /// </summary>
    public void ResetChannelHandler() => _handler = null;

    public virtual bool OnMessage(byte[] data, int length) => true;

    public void SendAsync(byte[] data, int startIndex, int byteCount, bool pooled) {
        if (_conn is { } connection) {
            connection.SendAsync(data, startIndex, byteCount, pooled);
            return;
        }
        Log.Warn("send on a channel that has no connection yet, frame dropped");
        // A pooled array was handed over with the call, and no connection is there to give it
        // back.
        if (pooled) IOManager.ArrayPool.Return(data);
    }
}
