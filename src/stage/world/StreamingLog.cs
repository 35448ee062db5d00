namespace Client.Stage;

/// <summary>What the streaming of the world writes into the log. Nobody reads it yet.</summary>
public static class StreamingLog {
    public static bool IsEnableLog = true;
    /// <summary>0 all, 1 warnings, 2 errors.</summary>
    public static int MinLogLevel;
}
