using System.Collections.Concurrent;
using System.Diagnostics.CodeAnalysis;
using Kestrix.Protocol;

namespace Gate;

/// <summary>
/// What a client has said and the game hasn't heard yet. Each has its own, so whoever talks without end keeps nobody else waiting: when it is much, the
/// rest waits where it comes from.
/// </summary>
/// <param name="goOn">There is room again.</param>
sealed class Inbox(Action goOn) {
    const int Most = 400;                               // players say some twenty messages a second
    const int Overhead = 300, Much = 1 << 16;           // bytes that each takes beside its own, and of all together

    readonly ConcurrentQueue<(IMessage Message, int Size)> said = new();
    long size;
    int isFull;

    public bool IsEmpty => said.IsEmpty;

    /// <summary>In bytes, about.</summary>
    public long Size => Interlocked.Read(ref size);

    /// <summary>Answers whether there is room for another one. If not, the rest waits where it comes from until there is.</summary>
    public bool Add(IMessage message) {
        int its = message.CalculateSize() + Overhead;
        said.Enqueue((message, its));
        if (Interlocked.Add(ref size, its) < Much && said.Count < Most) return true;
        Volatile.Write(ref isFull, 1);
        return IsCalmAgain();                           // the game may have heard all of it meanwhile
    }

    bool IsCalmAgain() => Size < Much / 2 && said.Count < Most / 2 && Interlocked.Exchange(ref isFull, 0) == 1;

    public bool TryTake([NotNullWhen(true)] out IMessage? message) {
        bool isThere = said.TryDequeue(out (IMessage Message, int Size) first);
        Interlocked.Add(ref size, -first.Size);
        message = first.Message;
        if (Volatile.Read(ref isFull) == 1 && IsCalmAgain()) goOn();
        return isThere;
    }
}
