using Engine;

namespace Client.Content;

/// <summary>Tells the operators that content can't be fetched.</summary>
public static class ReportEventUtil {
    /// <summary>Takes name, number and the record as JSON.</summary>
    public static Action<string, int, string>? ReportCustomEvent;

    public static void OnCdnNetReachError(int index, int retryCount, string url) =>
        Report("client_cdnurl_error", 100207, new("CDN URL not reachable.", index, url, retryCount));

    public static void OnCdnAllNetReachError() => Report("client_cdnurl_allerror", 100208, new("all CDN URL not reachable.", -1, "", -1));

    static void Report(string name, int id, NetError what) {
        if (ReportCustomEvent == null) Log.Warning("ReportCustomEvent is not set.");
        else ReportCustomEvent(name, id, Json.Write(what));
    }

    sealed record NetError(string error, int index, string url, int retryCount);
}
