namespace ZkQS;

/// <summary>Where the quality system writes its messages.</summary>
public interface DevicesLevelLogger {
    void LogError(string message, string e);
    void LogWarning(string message);
}
