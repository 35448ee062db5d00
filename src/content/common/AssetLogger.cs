/*
 * Puts colour, time and tags before each message and hands the line to the engine's log. The
 * public methods differ only in colour and kind, and all go through InternalLog.
 */
using System.Text;
using Engine;

namespace Client.Content;

/// <summary>The log of the resource runtime; any thread.</summary>
public static class AssetLogger {
    const string Release = "[Release]";

    /// <summary>
    /// One for each thread, so lines can't mix without a lock. An initializer would run for one
    /// thread only, so InternalLog creates it on first use.
    /// </summary>
    [ThreadStatic] static StringBuilder? s_Builder;

    public static void ReleaseLog(string message) => InternalLog(message, Release, "#99CC99", LogKind.Info);
    public static void ReleaseLogWarning(string message) => InternalLog(message, Release, "#FFCC00", LogKind.Warning);
    public static void ReleaseLogError(string message) => InternalLog(message, Release, "#FF5555", LogKind.Error);
    public static void ReleaseLogException(Exception ex) => InternalLog($"{ex.Message}\n{ex.StackTrace}", Release, "#FF5555", LogKind.Exception);

    static void InternalLog(string message, string typeTag, string color, LogKind logType) {
        var line = (s_Builder ??= new StringBuilder(256)).Clear();
        line.Append("<color=").Append(color).Append('>').Append(DateTime.Now).Append("[Asset]").Append(typeTag).Append("</color> ").Append(message);
        // Exceptions are written as errors, their text being already in the message.
        Log.Write(logType is LogKind.Exception ? LogKind.Error : logType, line.ToString());
    }
}
