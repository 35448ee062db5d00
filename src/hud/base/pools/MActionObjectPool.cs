namespace Client.Hud;

/// <summary>Objects of the HUD that ready and clear themselves.</summary>
public static class MActionObjectPool<T> where T : class, IActionObjectPool, new() {
    static readonly MObjectPool<T> objPool = new(static () => new(), static obj => obj.Get(), static obj => obj.Release(), static obj => obj.Destory());

    /// <summary>An idle one, or a new one.</summary>
    public static T Get() => objPool.Get();

    /// <summary>Takes one back.</summary>
    public static void Release(T? toRelease) {
        if (toRelease == null) MDebug.singleton.AddErrorLogF("Release Object is null");
        else objPool.Release(toRelease);
    }
}
