using Engine;

namespace Client.Content;

/// <summary>Tells the operators that content can't be fetched. Any thread.</summary>
public static class ReportEventUtil {
    static string? OnNetErrorReportData;

    /// <summary>Takes name, number and the record as JSON.</summary>
    public static Action<string, int, string>? ReportCustomEvent;

    /// <summary>Takes the address of a server that does not answer, to find out why.</summary>
    public static Action<string>? OnNetworkError;

    public static void OnCdnNetReachError(int index, int retryCount, string url) {
        Report("client_cdnurl_error", 100207, Json.Write(new CdnErrorData("CDN URL not reachable.", index, url, retryCount)));
        OnNetworkError.Tell(url);
    }

    public static void OnCdnAllNetReachError() =>
        Report("client_cdnurl_allerror", 100208, OnNetErrorReportData ??= Json.Write(new CdnErrorData("all CDN URL not reachable.", -1, "", -1)));

    static void Report(string name, int id, string data) {
        if (ReportCustomEvent == null) Log.Warning("ReportCustomEvent is not set.");
        ReportCustomEvent.Tell(name, id, data);
    }

    sealed record CdnErrorData(string error, int index, string url, int retryCount);
}
