/*
 * Tags messages about code updates with their kind and a colour and hands them to the engine's
 * log; the public methods choose the kind and meet in Write.
 */
using System.Globalization;
using Engine;

namespace Vexmoor.Tidecore;

/// <summary>The log of code updates; any thread.</summary>
public static class TidecoreLogger {
    public static void Log(string message) => Write(LogKind.Info, "[Info]", "#99CC99", message);
    public static void LogWarning(string message) => Write(LogKind.Warning, "[Warning]", "#FFCC00", message);
    public static void LogError(string message) => Write(LogKind.Error, "[Error]", "#FF5555", message);
    /// <summary>
    /// The invariant culture keeps numbers alike on devices of all languages: 1.5 stays 1.5 and
    /// never becomes 1,5.
    /// </summary>
    public static void LogFormat(string format, params object[] args) => Log(string.Format(CultureInfo.InvariantCulture, format, args));
    public static void LogErrorFormat(string format, params object[] args) => LogError(string.Format(CultureInfo.InvariantCulture, format, args));

    static void Write(LogKind kind, string tag, string colour, string message) => Engine.Log.Write(kind, $"<color={colour}>[Tidecore]{tag}</color> {message}");
}
