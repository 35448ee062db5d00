namespace Client.Content;

/// <summary>How this build reads its content.</summary>
public static class CommonSwitch {
    public static float WaitScale = 0.1f;

    /// <summary>Resources come out of bundles, byte files and packs, by the asset index.</summary>
    public static bool UseBundleMode => true;

    /// <summary>Scripts too.</summary>
    public static bool UseLuaBundleMode => true;

    /// <summary>The launcher looks for updates.</summary>
    public static bool UseLaunchMode => LauncherConfig.EnableUpdate;
}
