namespace Client.Tools;

/// <summary>The test that runs at present.</summary>
public static class ShareDatas {
    public static DateTime StartTime, EndTime;
    /// <summary>Names the log files of the test.</summary>
    public static string? StartTimeStr;
    public static bool WriteLogToFile = true, ShowDebugLog = true;

    /// <summary>How long it took, in words.</summary>
    public static string GetTestTime() {
        var time = EndTime - StartTime;
        return time.Hours >= 1 ? $"{time.Hours}小时 {time.Minutes}分钟 {time.Seconds}秒"
            : time is { Hours: 0, Minutes: > 0 } ? $"{time.Minutes}分钟 {time.Seconds}秒"
            : time is { Hours: 0, Minutes: 0 } ? $"{time.Seconds}秒" : "";
    }
}
