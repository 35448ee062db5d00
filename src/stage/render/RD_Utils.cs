namespace Client.Stage;

/// <summary>What the renderer of the game world offers. It is not built yet; these are the values that others set and read.</summary>
public static class RD_Utils {
    /// <summary>Names of the sprites of the head-up display, by their numbers.</summary>
    public static readonly List<string> m_kHudSpriteIndexMappingName = [];

    public static bool UsePCResourceInEditor;
}
