using System.Globalization;
using Engine;

namespace Vexmoor;

/// <summary>
/// The log of the client. Messages go to the engine's log; every line that passes there, whoever wrote it,
/// is saved in a file by a thread of its own and handed to the custom sinks.
/// </summary>
public static class GS_Debug {
    public delegate void LogExternalDelegate(LogKind type, string message);

    public delegate void CustomLogFunc(string message, string stackTrace, LogKind type);

    /// <summary>Lets <see cref="LogException"/> through.</summary>
    public static bool s_IsReleaseEnv;
    /// <summary>Where other areas report their errors; start-up installs one that adds the script stack.</summary>
    public static LogExternalDelegate? LogExternal;

    /// <summary>Lines are kept for the log file.</summary>
    public static bool m_bSaveLogToLocal = true;
    public static bool m_bDebugModel = true;
    /// <summary>Lets plain messages through; warnings and errors always pass.</summary>
    public static bool m_bShowLog = true;
    public static bool m_bShowKcpConnect = true;
    public static bool m_bOnRedundancy;
    public static string? m_kDirPath;
    public static string? m_kFileName;
    public static string? m_kFilePath;

    const int MostLogs = 30;                            // the last runs, this one among them

    static readonly LogFile file = new();
    static readonly Lock s_kQueueLock = new(), writing = new();
    static readonly AutoResetEvent ending = new(false);
    static List<LogFile.Entry> s_kLogQueue = [];
    // Runs under the lock of the queue.
    static readonly RepeatedLines repeated = new(static (text, kind) => s_kLogQueue.Add(new(DateTime.UtcNow, kind, text, "")));
    static List<LogFile.Entry>? saved;                  // the last ones' list, for the next ones
    static Thread? s_kLogThread;
    static volatile bool s_bRunning = true;
    static volatile bool saving = true;
    static CustomLogFunc? m_kCustomLogFunc;

    public static bool DebugModel { get => m_bDebugModel; set => m_bDebugModel = value; }
    public static bool ShowLog { get => m_bShowLog; set => m_bShowLog = value; }
    public static bool ShowKcpConnect { get => m_bShowKcpConnect; set => m_bShowKcpConnect = value; }
    public static bool OnRedundancy { get => m_bOnRedundancy; set => m_bOnRedundancy = value; }
    public static bool SaveLogToLocal { get => m_bSaveLogToLocal; set => m_bSaveLogToLocal = value; }
    public static string? LocalLogDir { get => m_kDirPath; set => m_kDirPath = value; }

    // ---- Start and end

    public static void InitLogging(bool showLog, bool saveLog, string logDir) {
        m_bShowLog = showLog;
        m_bSaveLogToLocal = saveLog;
        m_kDirPath = logDir;
        RegisterLogMessageReceive();
    }

    /// <summary>Somebody has begun that, and not ended it.</summary>
    public static bool IsListening { get; private set; }

    /// <summary>Listens to the engine's log and, when lines are to be saved, starts the file and its thread. May be called again.</summary>
    public static void RegisterLogMessageReceive() {
        IsListening = true;
        Engine.Log.Written -= OnLog;
        Engine.Log.Written += OnLog;
        AppDomain.CurrentDomain.UnhandledException -= OnFatal;
        AppDomain.CurrentDomain.UnhandledException += OnFatal;
        if (!m_bSaveLogToLocal) return;
        CreateLogFile();
        StartLogThread();
    }

    /// <summary>Ends all of that. Every line that came before is in the file afterwards.</summary>
    public static void UnregisterLogMessageReceive() {
        IsListening = false;
        Engine.Log.Flush();
        Engine.Log.Written -= OnLog;
        AppDomain.CurrentDomain.UnhandledException -= OnFatal;
        s_bRunning = false;
        ending.Set();
        if (s_kLogThread is { IsAlive: true }) s_kLogThread.Join(1000);
        m_kCustomLogFunc = null;
        lock (s_kQueueLock) repeated.LookForEnds(all: true);
        WriteAllLog();
        file.Close();
    }

    public static void RegisterCustomLogFunc(CustomLogFunc func) => m_kCustomLogFunc += func;

    public static void UnregisterCustomLogFunc(CustomLogFunc func) => m_kCustomLogFunc -= func;

    // ---- Messages

    public static void Log(object? kMsg) {
        if (m_bShowLog) Engine.Log.Info(Text(kMsg));
    }

    public static void Log(string msg, params object?[] args) => LogFormat(LogKind.Info, false, msg, args);

    public static void LogWarning(object? kMsg) => Engine.Log.Warning(Text(kMsg));

    public static void LogWarning(string msg, params object?[] args) => LogFormat(LogKind.Warning, false, msg, args);

    public static void LogError(object? kMsg) => Engine.Log.Error(Text(kMsg));

    public static void LogError(string msg, params object?[] args) => LogFormat(LogKind.Error, false, msg, args);

    /// <summary>Writes one message. Plain ones are dropped while they are not shown, unless forced.</summary>
    public static void LogFormat(LogKind eLogType, bool bForce, string str, params object?[] args) {
        switch (eLogType) {
            case LogKind.Error or LogKind.Exception: Engine.Log.Error(Format(str, args)); break;
            case LogKind.Warning: Engine.Log.Warning(Format(str, args)); break;
            case LogKind.Info when m_bShowLog || bForce: Engine.Log.Info(Format(str, args)); break;
        }
    }

    /// <summary>Messages of the scripts.</summary>
    public static void LogFormatLua(LogKind eLogType, bool bForce, string str, params object?[] args) =>
        LogFormat(eLogType, bForce, str, args);

    /// <summary>Joins the arguments and logs them.</summary>
    public static void LogString(LogKind eLogType, bool bForce, params object?[] args) {
        if (m_bShowLog || bForce) LogFormat(eLogType, bForce, string.Concat(args.Select(Text)));
    }

    public static void LogException(Exception exception) {
        if (s_IsReleaseEnv) Engine.Log.Exception(exception);
    }

    /// <summary>Throws when the condition does not hold.</summary>
    public static void Assert(bool condition, string msg, params object?[] args) {
        if (!condition) throw new Exception(Format(msg, args));
    }

    public static void AddLog(DebugColor color, string log) {
        string name = color switch {
            DebugColor.RED => "red",
            DebugColor.GREEN => "green",
            DebugColor.BLUE => "blue",
            _ => "yellow"
        };
        LogFormat(LogKind.Info, false, $"<color={name}>{log}</color>");
    }

    public static void AddRedLog(string log) => AddLog(DebugColor.RED, log);

    public static void AddGreenLog(string log) => AddLog(DebugColor.GREEN, log);

    public static void AddBlueLog(string log) => AddLog(DebugColor.BLUE, log);

    public static void AddYellowLog(string log) => AddLog(DebugColor.YELLOW, log);

    // ---- The file

    /// <summary>Writes all waiting lines now.</summary>
    public static void WriteAllLog() {
        lock (writing) {                                // also those that the other thread is about to write
            List<LogFile.Entry> entries;
            lock (s_kQueueLock) {
                repeated.LookForEnds();
                if (s_kLogQueue.Count == 0) return;
                (entries, s_kLogQueue, saved) = (s_kLogQueue, saved ?? [], null);
            }
            Save(entries);
            entries.Clear();
            saved = entries;
        }
    }

    public static bool OpenFile() => File.Exists(m_kFilePath);

    /// <summary>Closes the file, so that another program can take it. Nothing is sent.</summary>
    public static void UploadLogFile() {
        if (File.Exists(m_kFilePath)) file.Close();
    }

    /// <summary>Deletes the log folder with all that is in it.</summary>
    public static void DeleteAllLogFiles() {
        lock (writing) {
            lock (s_kQueueLock) s_kLogQueue = [];
            file.Delete(m_kDirPath);
        }
    }

    // Lines are in the file only, so there is nothing to clear or to search.

    public static void ClearLog() { }

    public static List<string> GetLogsByMask(List<LogKind> types) => [];

    public static List<string> GetLogsByMask(int mask) => [];

    public static List<string> SearchLogsByMask(int mask) => [];

    public static List<string> SearchLogsByStr(string text) => [];

    public static List<string> SearchLogs(int mask, string text) => [];

    static void OnLog(string? condition, string? stackTrace, LogKind type) {
        condition ??= "";
        stackTrace ??= "";
        if (m_bSaveLogToLocal) {
            lock (s_kQueueLock)
                if (repeated.Fold(condition, stackTrace, type) is var (text, stack)) s_kLogQueue.Add(new(DateTime.UtcNow, type, text, stack));
        }
        foreach (var sink in Delegate.EnumerateInvocationList(m_kCustomLogFunc)) {
            try { sink(condition, stackTrace, type); }
            catch (Exception e) { Engine.Log.Exception(e); }            // the others hear the line all the same
        }
    }

    /// <summary>The process ends by this error, on whichever thread. The file is what players send, so it goes there first.</summary>
    static void OnFatal(object sender, UnhandledExceptionEventArgs e) {
        if (!m_bSaveLogToLocal) return;
        OnLog(Text(e.ExceptionObject), "", LogKind.Exception);
        lock (s_kQueueLock) repeated.LookForEnds(all: true);
        WriteAllLog();
    }

    /// <summary>One run has one file: registering again only leaves a mark in it.</summary>
    static void CreateLogFile() {
        try {
            if (!file.IsOpen) {
                NameLogFile();
                DropOldLogs();
            }
            file.Create(m_kFilePath!, $"Create log success - {m_kFilePath}");
        } catch (Exception e) {
            Engine.Log.Error($"Failed create log: {e.Message}");
        }
    }

    static void NameLogFile() {
        if (string.IsNullOrEmpty(m_kDirPath)) throw new DirectoryNotFoundException("no folder is set");
        string time = DateTime.Now.ToString("yyyy_MM_dd_HH_mm_ss", CultureInfo.InvariantCulture);
        int process = Environment.ProcessId;
        m_kFileName = process > 0 ? $"{time}_P{process}_Player.log" : $"{time}_Player.log";
        m_kFilePath = $"{m_kDirPath}/{m_kFileName}";
    }

    // Their names begin with the time. On Windows one that another window writes stays by itself.
    static void DropOldLogs() {
        if (!Directory.Exists(m_kDirPath)) return;
        foreach (string old in Directory.GetFiles(m_kDirPath, "*_Player.log").OrderDescending(StringComparer.Ordinal).Skip(MostLogs - 1)) {
            try {
                File.Delete(old);
            } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
                Engine.Log.Info($"{old} stays: {e.Message}");
            }
        }
    }

    static void StartLogThread() {
        if (s_kLogThread != null && s_bRunning) return;
        s_bRunning = true;
        s_kLogThread = new Thread(WriteLines) { Name = "GS_LogThread", IsBackground = true };
        s_kLogThread.Start();
    }

    static void WriteLines() {
        while (s_bRunning && s_kLogThread == Thread.CurrentThread) {
            WriteAllLog();
            ending.WaitOne(16);
        }
    }

    /// <summary>A disk that stays full is reported once; its lines are lost.</summary>
    static void Save(List<LogFile.Entry> entries) {
        try {
            file.Append(m_kFilePath ?? throw new InvalidOperationException("no log file was created"), entries);
            saving = true;
        } catch (Exception e) {
            if (saving) Engine.Log.Error($"Failed write log: {e.Message}");
            saving = false;
        }
    }

    /// <summary>Logging never throws, not even for a value that can't say what it is.</summary>
    static string Text(object? message) {
        try {
            return message?.ToString() ?? "Null";
        } catch (Exception e) {
            return $"{message!.GetType()} ({e.GetType().Name}: {e.Message})";
        }
    }

    /// <summary>Text without arguments stands as it is: it may hold any braces.</summary>
    static string Format(string? str, object?[]? args) {
        str ??= "";
        if (args is not { Length: > 0 }) return str;
        try {
            return string.Format(CultureInfo.InvariantCulture, str, args);
        } catch (FormatException) {
            return str;
        } catch (Exception) {                           // one of the values can't say what it is
            return $"{str} {string.Join(", ", args.Select(Text))}";
        }
    }
}
