/*
 * Turns named calls with JSON parameters into file work and sends the outcome back through Answer.
 * Downloads run as a coroutine and may answer many times with progress before the final
 * "download"; hashing and unpacking are tasks with one answer each.
 */
namespace Zk;

/// <summary>The platform's module that handles files. Each answer repeats what was asked for.</summary>
sealed class DownloadModule() : SDKModule("DownloadSDK") {
    public override void Call(string function, string parameters) {
        // The keys read below must be present, as the indexer throws without them; only a null
        // value becomes empty.
        var asked = SdkJson.ReadTexts(parameters);
        switch (function) {
            case "download": Fetch(asked["downloadUrl"] ?? "", asked["downloadId"] ?? ""); break;
            case "getFileSHA1":
                // The check also puts the hash among the texts sent back. An empty hash means
                // failure.
                Answer(function, asked, CryptoUtil.ComputeFileSha1Async(asked["filePath"] ?? ""), static (asked, sha1) => (asked["sha1"] = sha1).Length > 0);
                break;
            case "unzipFile":
                Answer(function, asked, FileTools.UnzipFileAsync(asked["zipPath"] ?? "", asked["filePath"] ?? ""), static (_, isDone) => isDone);
                break;
            default: base.Call(function, parameters); break;
        }
    }

    void Fetch(string downloadUrl, string downloadId) {
        if (CoroutineRunner.Instance is not { } runner) {
            Answer("download", "", ResultCode.ERROR, "The platform's services have not started");
            return;
        }
        // With the cache on, an interrupted download can go on where it stopped.
        runner.RunCoroutine(Downloader.Download(downloadUrl, downloadId, true, Progress, End));

        // Counts the whole file, unlike the progress in the struct: 300 bytes from before and 200
        // new ones of 1000 give 0.5. An unknown total gives 0, which avoids dividing by zero.
        void Progress(DownloadProgress progress) => Answer("downloadProgress", SdkJson.Write(new {
            progress = progress.totalBytes == 0 ? 0 : ((ulong)progress.bytesResume + progress.bytesDownloaded) / (double)progress.totalBytes,
            progress.speed, progress.totalBytes, progress.bytesResume, progress.bytesDownloaded, downloadId, downloadUrl
        }));
        void End(string? filePath, string? error, string _) => Answer("download",
            SdkJson.Write(new { downloadId, downloadUrl, filePath }), error == null ? ResultCode.SUCCESS : ResultCode.ERROR, error ?? "");
    }

    /// <summary>
    /// Nobody awaits this; the answer goes out when the work ends. isDone must run before the texts
    /// are written, since it may add to them.
    /// </summary>
    async void Answer<T>(string function, Dictionary<string, string?> asked, Task<T> work, Func<Dictionary<string, string?>, T, bool> isDone) {
        bool isOk = isDone(asked, await work);
        Answer(function, SdkJson.Write(asked), isOk ? ResultCode.SUCCESS : ResultCode.ERROR, isOk ? "" : "See the log");
    }
}
