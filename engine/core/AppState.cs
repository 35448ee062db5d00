namespace Engine;

/// <summary>What every part may know of the running program. App, which lies above all parts, sets it and shows it to the outside.</summary>
static class AppState {
    /// <summary>True from the start of the parts to the end.</summary>
    public static bool IsStarted;

    /// <summary>Another one with each start; see <see cref="PerRun{T}"/>.</summary>
    public static volatile int Run;

    /// <summary>What the program was started with.</summary>
    public static AppOptions Options = new();

    /// <summary>What the program says it runs on.</summary>
    public static DeviceProfile Device = DeviceProfile.Desktop;

    /// <summary>The window takes what is typed.</summary>
    public static bool HasFocus = true;

    /// <summary>The program was put away.</summary>
    public static bool IsPaused;

    /// <summary>The window got or lost the focus.</summary>
    public static Action<bool>? FocusChanged;

    /// <summary>The program ends; everything still works.</summary>
    public static Action? Quitting;
}
