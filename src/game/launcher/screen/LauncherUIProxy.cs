using Engine;

namespace Client.Game;

/// <summary>The one screen that updates are shown on.</summary>
public static class LauncherUIProxy {
    static ILauncherUI? handler;

    /// <summary>None when there is no screen, or its object is gone.</summary>
    public static ILauncherUI? Handler {
        get => handler is EngineObject screen && !screen.Alive() ? handler = null : handler;
        set => handler = value;
    }

    /// <summary>The screen goes when the update ends.</summary>
    public static bool AutoRelease = true;
}
