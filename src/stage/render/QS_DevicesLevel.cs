namespace ZkQS;

/// <summary>Where the quality system writes its messages.</summary>
public interface DevicesLevelLogger {
    void LogError(string message, string e);
    void LogWarning(string message);
}

/// <summary>How much the device can do. The rating is not built yet.</summary>
public static class QS_DevicesLevel {
    public static DevicesLevelLogger? m_kLog;

    /// <summary>May change the level that the graphics processor was given.</summary>
    public static Func<int, int>? GetGpuLevelPostProcess;
}

/// <summary>Where the quality system reads its tables.</summary>
public static class QS_LoadJson {
    public static Func<string, string>? LoadStringFromFile;
}
