using System.Collections.Concurrent;
using System.Diagnostics.CodeAnalysis;
using Kestrix.Protocol;

namespace Gate;

/// <summary>What a client has said and the game hasn't heard yet. Each has its own, so whoever talks without end keeps nobody else waiting.</summary>
sealed class Inbox {
    const int Most = 4000, Unit = 256; // bytes, for each of which a message counts as one more; players say some twenty messages a second

    readonly ConcurrentQueue<(IMessage Message, int Weight)> said = new();
    int weight;

    /// <summary>Whoever has talked without end is no longer heard.</summary>
    public bool IsClosed { get; set; }

    public bool IsEmpty => said.IsEmpty;

    /// <summary>False when it is more than anybody has to listen to.</summary>
    public bool Add(IMessage message) {
        int weight = 1 + message.CalculateSize() / Unit;
        said.Enqueue((message, weight));
        return Interlocked.Add(ref this.weight, weight) <= Most;
    }

    public bool TryTake([NotNullWhen(true)] out IMessage? message) {
        bool isThere = this.said.TryDequeue(out (IMessage Message, int Weight) said);
        Interlocked.Add(ref weight, -said.Weight);
        message = said.Message;
        return isThere;
    }
}
