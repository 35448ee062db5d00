/*
 * Sends messages to the log of the game and to a file, as two switches in ShareDatas decide. The
 * public methods build a marked text and pass it to Write, which tells the game first and then
 * calls LogToFile. The file stream is static and stays open between lines; CreateLogFile opens it,
 * or else the first line does. CloseLogFile ends it, and a later line opens the default file
 * again.
 */
using System.Globalization;
using System.Text;
using Engine;

namespace Client.Tools;

/// <summary>Writes a log with coloured marks into a file of the test, and hands the lines on to the log of the game.</summary>
public static class LogManager {
    const string Red = "<font color=\"#FF0000\">", Gold = "<font color=\"#FFD700\">", Blue = "<font color=\"#0000FF\">";

    static FileStream? logFileStream;
    static string? logFilePath;
    static bool isWriting;                              // what a failed write logs comes back here when this listens to the log

    /// <summary>From now on lines go into this file, which begins empty.</summary>
    public static void CreateLogFile(string? path, FileMode fileMode = FileMode.Append) {
        if (string.IsNullOrEmpty(path)) {
            Engine.Log.Error("创建的Log路径不存在");
            return;
        }
        // The old stream must go first, since it may hold the very file that is deleted next.
        CloseLogFile();
        // Deleting makes the default Append mode start empty. A file that doesn't exist is no
        // error here.
        File.Delete(path);
        logFileStream = new(path, fileMode, FileAccess.Write, FileShare.Read);
        logFilePath = path;
    }

    public static void CloseLogFile() {
        if (logFileStream == null) return;
        // Forgetting the path sends later lines to the default file and not back to this one.
        logFilePath = null;
        logFileStream.Dispose();
        logFileStream = null;
    }

    public static void Log(string msg) => Write(LogKind.Info, $"{Blue}[Log]</font>{msg}", () => Engine.Log.Info(msg));
    public static void LogWarning(string msg) => Write(LogKind.Warning, $"{Gold}[Warning]</font>{msg}", () => Engine.Log.Warning(msg));
    public static void LogError(string msg) => Write(LogKind.Error, $"{Red}[Error]</font>{msg}", () => Engine.Log.Error(msg));
    /// <summary>
    /// No action is passed for the game's log, and the colour spans the whole message.
    /// </summary>
    public static void LogAssert(string msg) => Write(LogKind.Assert, $"{Red}[Assert]{msg}</font>", null);
    public static void LogException(Exception ex) => Write(LogKind.Exception, $"{Red}[Exception]</font>{ex}", () => Engine.Log.Exception(ex));

    /// <summary>
    /// The action carries the plain message, while text with its colour tags is meant for the file.
    /// </summary>
    static void Write(LogKind kind, string text, Action? tell) {
        if (ShareDatas.ShowDebugLog) tell.Tell();
        if (ShareDatas.WriteLogToFile) LogToFile(kind, text);
    }

    /// <summary>Can listen to the log of the game.</summary>
    public static void LogToFile(string logString, string stackTrace, LogKind type) => LogToFile(type, logString, false, stackTrace);

    public static void LogToFile(LogKind logType, string msg, bool isForece = false, string? stackTrace = null) {
        // A call that comes in while a line is being written is dropped, which stops a failing
        // write from logging itself without end.
        if (isWriting) return;
        isWriting = true;
        try {
            // A kind not listed gives null; then only the time and the stack trace are written.
            string? mark = logType switch {
                LogKind.Error => Red + "[Error]",
                LogKind.Assert or LogKind.Exception => Red + "[Assert]",
                LogKind.Warning => Gold + "[Warning]",
                LogKind.Info => Blue + "[Log]",
                _ => null
            };
            string line = mark == null ? "" : $"{mark}{msg.TrimEnd()}</font>";
            // The default path is worked out only when no path is set.
            logFileStream ??= new(logFilePath ??= DefaultPath(), FileMode.Append, FileAccess.Write, FileShare.Read);
            logFileStream.Write(Encoding.UTF8.GetBytes($"[{Now}]{line} \n\rstackTrace:{stackTrace}"));
            // Flushed after each line, so readers see it at once and a crash of the game doesn't
            // lose it.
            logFileStream.Flush();
        } catch (Exception e) { Engine.Log.Error(e.ToString()); } finally { isWriting = false; }
    }

    static string Now => DateTime.Now.ToString("G", CultureInfo.CurrentCulture);

    static string DefaultPath() {
        // The start time is fixed on first use, so reopening the default file appends to the same
        // one. Characters unfit for a file name are replaced: 3:04:05 PM becomes 3_04_05_PM.
        if (string.IsNullOrEmpty(ShareDatas.StartTimeStr)) ShareDatas.StartTimeStr = Now.Replace(' ', '_').Replace('/', '_').Replace(':', '_');
        return $"{Folders.Persistent}/log_{ShareDatas.StartTimeStr}.txt";
    }
}
