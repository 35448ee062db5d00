using Engine;

namespace Client.Game;

/// <summary>The one screen that updates are shown on.</summary>
public static class LauncherUIProxy {
    static ILauncherUI? _handler;

    /// <summary>None when there is no screen, or its object is gone.</summary>
    public static ILauncherUI? Handler {
        get => _handler is EngineObject screen && !screen.Alive() ? _handler = null : _handler;
        set => _handler = value;
    }

    /// <summary>The screen goes when the update ends.</summary>
    public static bool AutoRelease = true;
}
