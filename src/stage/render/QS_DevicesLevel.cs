namespace ZkQS;

/// <summary>Where the quality system writes its messages.</summary>
public interface DevicesLevelLogger {
    void LogError(string message, string e);
    void LogWarning(string message);
}

/// <summary>Grades of devices.</summary>
public enum QualityGradeType { None = -1, VeryLow, Low, Middle, High, VeryHigh, ENum }

/// <summary>How much the device can do. The rating is not built yet.</summary>
public sealed class QS_DevicesLevel {
    static readonly QS_DevicesLevel instance = new();

    /// <summary>The grade that the device was given.</summary>
    public QualityGradeType _hardwareGradeAdeviceType = QualityGradeType.High;

    public static QS_DevicesLevel GetInstance() => instance;

    public static DevicesLevelLogger? m_kLog;

    /// <summary>May change the level that the graphics processor was given.</summary>
    public static Func<int, int>? GetGpuLevelPostProcess;
}

/// <summary>Where the quality system reads its tables.</summary>
public static class QS_LoadJson {
    public static Func<string, string>? LoadStringFromFile;
}
