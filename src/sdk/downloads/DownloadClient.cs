using System.Collections;
using System.Globalization;
using Engine;
using Engine.Net;

namespace Zk;

/// <summary>Fetches one file, or what is missing of it. Only what continues the file is put behind it.</summary>
public sealed class DownloadClient(string url, string downloadId, string destinationPath,
    bool useCache, Action<DownloadProgress>? onDownloadProgress, Action<string?, string?, string>? onComplete) {
    const int RangeNotSatisfiable = 416;
    const string Mark = ".mark";                        // a file beside it, with what tells its version from others
    const double ReportMilliseconds = 200, PatienceMilliseconds = 30_000;

    DownloadProgress progress;                          // of this attempt
    string mark = "";
    double lastReportTime = Time.Real * 1000, lastByteTime = Time.Real * 1000;

    /// <summary>The routine of the transfer. The callback runs once, however it ends.</summary>
    public IEnumerator Download() {
        string? error = Prepare(!useCache);
        for (int attempt = 0; error == null; attempt++) {
            using var request = new WebRequest(url) { AppendTo = destinationPath };
            request.SetHeader("Range", $"bytes={progress.bytesResume}-");
            if (progress.bytesResume > 0) request.SetHeader("If-Range", mark);          // one that was replaced comes whole
            request.Send();
            while (!request.IsDone) {
                error ??= NoteMark(request);
                Report(request);
                yield return null;
            }
            error ??= NoteMark(request);
            if (error != null) break;
            if (request.Status != RangeNotSatisfiable) {
                error = request.Error;
                break;
            }
            if (request.GetHeader("Content-Range") == $"bytes */{progress.bytesResume}") {
                if (progress.bytesResume > 0) Log.W("Download File already Exist"); else error = MakeEmpty();
                break;
            }
            error = attempt == 0 ? Prepare(true) : request.Error;           // the file here is another one than theirs
        }
        onComplete.Tell(error == null ? destinationPath : null, error, downloadId);
    }

    // None when everything is ready.
    string? Prepare(bool anew) {
        try {
            Directory.CreateDirectory(Path.GetDirectoryName(destinationPath)!);
            mark = File.Exists(destinationPath + Mark) ? File.ReadAllText(destinationPath + Mark) : "";
            if (anew || mark.Length == 0) File.Delete(destinationPath);         // without a mark nothing says that the rest would be of the same version
            progress = new() { downloadId = downloadId, bytesResume = FileTools.GetFileSize(destinationPath) };
            return Uri.TryCreate(url, UriKind.Absolute, out var address) && address.Scheme is "http" or "https" ? null : "invalid url";
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return e.Message; }
    }

    // By a weak tag, two versions may be the same.
    string? NoteMark(WebRequest request) {
        if (request.Status is not (200 or 206)) return null;
        string now = request.GetHeader("ETag") is { } tag && !tag.StartsWith("W/", StringComparison.Ordinal) ? tag : request.GetHeader("Last-Modified") ?? "";
        if (now == mark) return null;
        try {
            File.WriteAllText(destinationPath + Mark, mark = now);
            return null;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return e.Message; }
    }

    // Of a file without content a server has no part to send.
    string? MakeEmpty() {
        try { File.WriteAllBytes(destinationPath, []); return null; }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return e.Message; }
    }

    void Report(WebRequest request) {
        double now = Time.Real * 1000;
        var received = (ulong)request.BytesReceived;
        if (received > progress.bytesDownloaded) lastByteTime = now;
        else if (now - lastByteTime > PatienceMilliseconds) request.Dispose();
        if (now - lastReportTime <= ReportMilliseconds || request.Status >= 400) return;        // what says why it fails is no part of the file
        if (request.Status == 200) progress.bytesResume = 0;            // all of it comes again
        string? size = request.GetHeader("Content-Length");
        if (progress.totalBytes == 0 && ulong.TryParse(size, NumberStyles.None, CultureInfo.InvariantCulture, out ulong length) && length > 0)
            progress.totalBytes = length + (request.Status == 206 ? (ulong)progress.bytesResume : 0);
        progress.speed = (long)((received - progress.bytesDownloaded) * 1000 / (now - lastReportTime));
        (progress.progress, progress.bytesDownloaded, lastReportTime) = (request.Progress, received, now);
        onDownloadProgress.Tell(progress);
    }
}
