namespace Client.Stage;

/// <summary>Which animation files characters take. Nobody reads it yet.</summary>
public static class DOTSPathResolver {
    /// <summary>Those for animation by jobs.</summary>
    public static bool EnableDOTS = true;
}
