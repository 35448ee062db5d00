namespace Engine.Assets;

/// <summary>What workers read of files while frames go on.</summary>
static class FileWork {
    const int MostMilliseconds = 50;                    // all workers may be held up: then whoever waits does it

    /// <summary>
    /// The result, waited for if need be. Exact frames follow each other so fast that they always wait: asleep, and not by doing the work themselves,
    /// so that such a frame costs the main thread what it costs a player's.
    /// </summary>
    public static T Take<T>(Task<T> reading) {
        if (Time.IsExact && !reading.IsCompleted) ((IAsyncResult)reading).AsyncWaitHandle.WaitOne(MostMilliseconds);
        return reading.GetAwaiter().GetResult();
    }
}
