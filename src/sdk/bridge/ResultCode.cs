namespace Zk;

/// <summary>How a call of the platform's services ended.</summary>
public static class ResultCode {
    public const long SUCCESS = 0, ERROR = 1, UNKNOWN = 3;
    /// <summary>The player has cancelled it.</summary>
    public const long CANCER = 2;
}
