namespace Client.Content;

/// <summary>The pace of the resource runtime.</summary>
public static class AssetLoaderConfig {
    /// <summary>Seconds that a released asset stays, should somebody want it again.</summary>
    public static float UnloadAssetDeferredTime = 2;

    /// <summary>Milliseconds a frame for letting go of released assets.</summary>
    public static float UnloadAssetBundleBudget = 0.5f;

    public static int AssetElementInitCount = 256;

    /// <summary>Milliseconds a frame for starting loads.</summary>
    public static float LoadAssetBundleBudget = 0.5f;

    /// <summary>Frames that a load may wait for its start.</summary>
    public static int LoadAssetBundleMaxFrameCount = 10;

    /// <summary>Starts all loads at once.</summary>
    public static bool ForceLoadAssetBundle;

    public static int OnDemandDownloadRetryCount = 3;

    // Nothing here goes by these: loads have the milliseconds above.
    public static bool ForceSyncLoad;
    public static int WaitElementMaxFrameCount = 120, MaxBytesLoadPerFrame = 5;
}
