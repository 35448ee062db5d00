using System.Collections.Concurrent;

namespace Client.Base;

/// <summary>How a frame goes through work that others have left for it.</summary>
public static class Rounds {
    /// <summary>Takes out what waits as the round begins. What the work itself adds waits for the next one, or the frame might never end.</summary>
    public static IEnumerable<T> Round<T>(this ConcurrentQueue<T> waiting) => waiting.IsEmpty ? [] : Take(waiting, waiting.Count);

    static IEnumerable<T> Take<T>(ConcurrentQueue<T> waiting, int count) {
        for (; count > 0 && waiting.TryDequeue(out var next); count--) yield return next;
    }
}
