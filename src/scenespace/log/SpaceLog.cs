namespace TqSceneSpace;

/// <summary>
/// Every message of the library passes through here to the host's logger.
/// The forms that take a function build their text only when a real logger is installed.
/// </summary>
public static class SpaceLog {
    private static ISpaceLogger ms_kLogger = NullSpaceLogger.Instance;

    public static void SetLogger(ISpaceLogger? logger) => ms_kLogger = logger ?? NullSpaceLogger.Instance;
    public static ISpaceLogger GetLogger() => ms_kLogger;

    public static void Debug(string message) => ms_kLogger.Debug(message);
    public static void Info(string message) => ms_kLogger.Info(message);
    public static void Warn(string message) => ms_kLogger.Warn(message);
    public static void Error(string message) => ms_kLogger.Error(message);
    public static void Fatal(string message) => ms_kLogger.Fatal(message);

    public static void Debug(Func<string> message) {
        if (ms_kLogger is not NullSpaceLogger) ms_kLogger.Debug(message());
    }

    public static void Info(Func<string> message) {
        if (ms_kLogger is not NullSpaceLogger) ms_kLogger.Info(message());
    }

    public static void Warn(Func<string> message) {
        if (ms_kLogger is not NullSpaceLogger) ms_kLogger.Warn(message());
    }

    public static void Error(Func<string> message) {
        if (ms_kLogger is not NullSpaceLogger) ms_kLogger.Error(message());
    }

    public static void Fatal(Func<string> message) {
        if (ms_kLogger is not NullSpaceLogger) ms_kLogger.Fatal(message());
    }
}
