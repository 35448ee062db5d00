using Kestrix.Base;

namespace Kestrix.Common;

/// <summary>Holds the profiler that a host has installed, if it has.</summary>
public static class FrameworkProfiler {
    public static IFrameworkProfiler? Profiler { get; set; }

    /// <summary>A profiler that fails doesn't disturb what it watches.</summary>
    internal static void Tell<T>(T about, Action<IFrameworkProfiler, T> hook) {
        if (Profiler is not { } profiler) return;
        try {
            hook(profiler, about);
        } catch (Exception e) {
            ExceptionHandler.Default.HandleException(e);
        }
    }
}
