using System.Text;
using Engine;

namespace Client.Content;

/// <summary>The log of script patches; any thread.</summary>
public static class LuaHotfixLogger {
    /// <summary>Leaves out what only helps while developing.</summary>
    public static bool isReleaseBundle;

    [ThreadStatic] static StringBuilder? builder;

    public static void Log(string message, bool releaseLog) => Write(LogKind.Info, "[Info]", "#99CC99", message, releaseLog);
    public static void LogWarning(string message, bool releaseLog) => Write(LogKind.Warning, "[Warning]", "#FFCC00", message, releaseLog);
    public static void LogError(string message, bool releaseLog) => Write(LogKind.Error, "[Error]", "#FF5555", message, releaseLog);
    public static void LogException(Exception e, bool releaseLog) => LogError($"{e.Message}\n{e.StackTrace}", releaseLog);

    static void Write(LogKind kind, string tag, string colour, string message, bool releaseLog) {
        if (isReleaseBundle && !releaseLog) return;
        var line = (builder ??= new(256)).Clear();
        line.Append("<color=").Append(colour).Append(">[LuaHotfix]").Append(tag).Append("</color> ").Append(message);
        Engine.Log.Write(kind, line.ToString());
    }
}
