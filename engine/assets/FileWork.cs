namespace Engine.Assets;

/// <summary>What workers read of files while frames go on.</summary>
public static class FileWork {
    const int MostMilliseconds = 50;                    // all workers may be held up: then whoever waits does it

    /// <summary>
    /// Whether it is over. With exact frames, what was begun in one is there in the next, or so many later as were given to it: neither sooner nor
    /// later, so that all runs are alike.
    /// </summary>
    public static bool IsOver(Task reading, ref int framesLeft) {
        if (Time.IsExact && framesLeft-- > 0) return false;
        if (Time.IsExact && !reading.IsCompleted) ((IAsyncResult)reading).AsyncWaitHandle.WaitOne();
        return reading.IsCompleted;
    }

    /// <summary>
    /// The result, waited for if need be. Exact frames follow each other so fast that they always wait: asleep, and not by doing the work themselves,
    /// so that such a frame costs the main thread what it costs a player's.
    /// </summary>
    internal static T Take<T>(Task<T> reading) {
        if (Time.IsExact && !reading.IsCompleted) ((IAsyncResult)reading).AsyncWaitHandle.WaitOne(MostMilliseconds);
        return reading.GetAwaiter().GetResult();
    }
}
