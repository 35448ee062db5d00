/*
 * Passes requests as JSON to the module named by SDKID and receives its answers later through one
 * callback, registered for four function names. OnSDKCallback sorts the answers by function name,
 * raises the matching event and then reports to analytics. Requests and answers are tied together
 * only by the ids and addresses that the answers repeat. A single static counter decides which
 * progress step is reported next.
 */
using System.Globalization;
using Engine;

namespace Zk;

/// <summary>Has the platform fetch, check and unpack files. The events tell how it went, and analytics hear of each step. Main thread.</summary>
public static class ZkSDKDownload {
    /// <summary>
    /// The same name that DownloadModule carries; the two must agree.
    /// </summary>
    const string SDKID = "DownloadSDK";
    const int LastStep = 4;

    /// <summary>
    /// The next step to report, from 1; at 5 all four are done.
    /// </summary>
    static int progressReportTimes = 1;

    /// <summary>
    /// Runs before the first use of a static member, subscribing to an event included, so the
    /// callback is in place before any request goes out.
    /// </summary>
    static ZkSDKDownload() {
        var callback = new DownloadCallback();
        foreach (string function in (ReadOnlySpan<string>)["getFileSHA1", "download", "downloadProgress", "unzipFile"])
            ZkSDKProxy.RegisterCallback(function, callback);
    }

    public static event OnZkSDKRetEventHandler<ZkSDKBaseRet>? CheckVersionRetEvent, DownloadRetEvent, GetFileHashRetEvent, UnzipRetEvent;
    public static event OnZkSDKRetEventHandler<ZkSDKDownloadProgressRet>? DownloadprogressRetEvent;

    /// <summary>How far a file is.</summary>
    public sealed class DownloadProgress {
        /// <summary>Up to 1.</summary>
        public float progress;
        /// <summary>
        /// These names match those that DownloadModule writes into its progress answer; rename them
        /// on both sides together.
        /// </summary>
        public long speed, totalBytes, bytesResume, bytesDownloaded;
        public string? downloadId, downloadUrl;
    }

    /// <summary>Nobody knows of versions here, and says so at once.</summary>
    public static void CheckVersion(string channelCode, string pkgEnv, string currentVersion) =>
        CheckVersionRetEvent.Tell(new(ResultCode.ERROR, "SDK version check unavailable on this distribution.", ""));

    public static void Download(string downloadUrl, string downloadId) {
        Call("download", new() { ["downloadUrl"] = downloadUrl, ["downloadId"] = downloadId });
        Tell("load_download_start", 20002, new() { ["download_url"] = downloadUrl, ["download_id"] = downloadId });
        // Each download starts again at the 20 percent step.
        progressReportTimes = 1;
    }

    public static void GetFileSha1(string filePath, string downloadId) => Call("getFileSHA1", new() { ["filePath"] = filePath, ["downloadId"] = downloadId });

    /// <summary>Unpacks an archive into a folder.</summary>
    public static void UnzipFile(string zipPath, string filePath, string downloadId) {
        Call("unzipFile", new() { ["filePath"] = filePath, ["zipPath"] = zipPath, ["downloadId"] = downloadId });
        // The size is that of the archive, not of what comes out of it.
        Tell("load_unzip_start", 20005, new() { ["resources_name"] = zipPath, ["download_id"] = downloadId, ["size"] = FileTools.GetFileSize(zipPath) });
    }

    // ---- answers

    public static void OnSDKCallback(string functionName, ZkSDKBaseRet result) {
        // Names without a case are passed over in silence.
        switch (functionName) {
            case "downloadProgress": OnProgress(result); break;
            case "download":
                DownloadRetEvent.Tell(result);
                Tell("load_download_end", 20003, Values(result));
                break;
            case "getFileSHA1":
                GetFileHashRetEvent.Tell(result);
                Tell("load_check", 20004, Values(result));
                break;
            case "unzipFile":
                UnzipRetEvent.Tell(result);
                // The answer carries the request's own texts, which is how the archive and the id
                // are known again here. Missing ones become empty or null instead of throwing.
                var told = SdkJson.ReadTexts(result.data ?? "");
                string zipPath = told.GetValueOrDefault("zipPath") ?? "";
                Tell("load_unzip_end", 20006, new() {
                    ["code"] = result.code, ["message"] = result.msg,
                    ["download_id"] = told.GetValueOrDefault("downloadId"), ["resources_name"] = zipPath,
                    ["size"] = FileTools.GetFileSize(zipPath)
                });
                break;
        }
    }

    static void OnProgress(ZkSDKBaseRet result) {
        var told = new ZkSDKDownloadProgressRet();
        result.Transform(ref told);
        // Only a success has data to read. After a failure progress stays null: listeners still
        // hear of it, but no step is reported.
        if (result.code == ResultCode.SUCCESS) told.progress = SdkJson.Read<DownloadProgress>(result.data ?? "");
        DownloadprogressRetEvent.Tell(told);
        if (told.progress is { } now) ReportDownloadProgress(now.progress, now.downloadId, now.downloadUrl);
    }

    // One step of a fifth with each answer, however far the file is by then.
    static void ReportDownloadProgress(float progress, string? download_id, string? download_url) {
        int step = progressReportTimes;
        // With 0.65 at the first answer, 0.65 / 0.2 is 3.25, so step 1 is due and is told as
        // "load_download_20" with number 2000201. The next two answers at 0.65 tell 40 and 60;
        // then step 4 waits for 0.8. There is no step for 100, as "load_download_end" marks the
        // end.
        if (step > LastStep || progress / 0.2f < step) return;
        progressReportTimes++;
        Tell("load_download_" + (20 * step).ToString(CultureInfo.InvariantCulture), 2000200 + step, new() {
            ["download_url"] = download_url ?? "", ["download_id"] = download_id ?? ""
        });
    }

    /// <summary>
    /// The data goes along as the unread JSON text of the answer.
    /// </summary>
    static Dictionary<string, object?> Values(ZkSDKBaseRet result) => new() { ["code"] = result.code, ["message"] = result.msg, ["data"] = result.data };

    static void Call(string function, Dictionary<string, string> parameters) => ZkSDKProxy.Call(SDKID, function, SdkJson.Write(parameters));
    static void Tell(string name, long number, Dictionary<string, object?> values) => ZkSDKAnalytics.ReportCustomizeEvent(name, number, values);

    sealed class DownloadCallback : ISDKCallback {
        /// <summary>
        /// The module name is dropped, as the function name alone picks the event.
        /// </summary>
        void ISDKCallback.OnSDKCallback(string moduleName, string functionName, ZkSDKBaseRet result) => OnSDKCallback(functionName, result);
    }
}
