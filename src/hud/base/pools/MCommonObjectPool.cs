namespace Client.Hud;

/// <summary>Plain objects of the HUD.</summary>
public static class MCommonObjectPool<T> where T : class, new() {
    static readonly MObjectPool<T> s_pool = new(static () => new(), null, null, null);

    /// <summary>An idle one, or a new one.</summary>
    public static T Get() => s_pool.Get();

    /// <summary>Takes one back.</summary>
    public static void Release(T? toRelease) {
        if (toRelease == null) MDebug.singleton.AddErrorLogF("Release Object is null");
        else s_pool.Release(toRelease);
    }
}
