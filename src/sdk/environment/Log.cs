namespace Zk;

/// <summary>The log of the platform's services: lines of the engine's log that begin with "ZkSDK". Any thread.</summary>
public static class Log {
    static LogLevel _logLevel = LogLevel.Info;

    public static void SetLogLevel(LogLevel level) => _logLevel = level;

    /// <summary>For developers.</summary>
    public static void D(string tag, string msg) { if (_logLevel <= LogLevel.Debug) Engine.Log.Info(Line(tag, msg)); }
    public static void D(string msg) => D("", msg);

    /// <summary>Good to know.</summary>
    public static void I(string tag, string msg) { if (_logLevel <= LogLevel.Info) Engine.Log.Info(Line(tag, msg)); }
    public static void I(string msg) => I("", msg);

    /// <summary>Something may be wrong.</summary>
    public static void W(string tag, string msg) { if (_logLevel <= LogLevel.Warn) Engine.Log.Warning(Line(tag, msg)); }
    public static void W(string msg) => W("", msg);

    /// <summary>Something failed.</summary>
    public static void E(string tag, string msg) { if (_logLevel <= LogLevel.Error) Engine.Log.Error(Line(tag, msg)); }
    public static void E(string msg) => E("", msg);

    static string Line(string tag, string msg) => $"ZkSDK {tag},{msg}";
}
