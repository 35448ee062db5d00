using System.Collections.Concurrent;
using Kestrix.Core.IO;
using Kestrix.Logging;

namespace Kestrix.Core;

/// <summary>Something with a socket that must be closed before the threads end that serve it.</summary>
interface IOpenConnection {
    /// <summary>Starts the close; done when the socket is released.</summary>
    Task CloseAsync();

    /// <summary>Drops unsent data and releases the socket as soon as possible.</summary>
    void ForceClose();
}

/// <summary>Knows every connection of the process.</summary>
sealed class OpenConnections {
    static readonly TimeSpan DrainLimit = TimeSpan.FromSeconds(2);
    static readonly TimeSpan ForceLimit = TimeSpan.FromSeconds(1);

    readonly ConcurrentDictionary<IOpenConnection, byte> connections = [];

    public ICollection<IOpenConnection> Keys => connections.Keys;

    public int Count => connections.Count;

    public void Add(IOpenConnection connection) => connections.TryAdd(connection, 0);

    public void Remove(IOpenConnection connection) => connections.TryRemove(connection, out _);

    /// <summary>Drops what came up while the threads before these ended: nothing serves it any more.</summary>
    public void Forget() => connections.Clear();

    /// <summary>Lets the worker encode what callers handed over, then closes all, each with its unsent data if that goes quickly.</summary>
    public void CloseAll(IExecutor worker) {
        var encoded = new ManualResetEventSlim();
        worker.ExecuteAsync(encoded.Set);
        if (!encoded.Wait(DrainLimit)) Log.Warn("Outgoing frames were not all encoded before the stop");

        if (connections.IsEmpty) return;
        Task all = Task.WhenAll(connections.Keys.Select(connection => connection.CloseAsync()));
        if (Task.WhenAny(all, Task.Delay(DrainLimit)).Result == all) return;

        foreach (IOpenConnection connection in connections.Keys) connection.ForceClose();
        if (Task.WhenAny(all, Task.Delay(ForceLimit)).Result != all) Log.Warn($"{connections.Count} connections did not close before the stop");
    }
}
