using Engine;

namespace Utils;

/// <summary>The error line of the resource layer.</summary>
public static class Res_Debug {
    public static void LogError(string message) => Log.Error(message);
}
