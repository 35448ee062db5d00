using System.Collections;
using Engine;

namespace Zk;

/// <summary>Fetches files into a folder of their own, where they are found again by their address.</summary>
public static class Downloader {
    static readonly HashSet<string> underWay = [];

    /// <summary>
    /// A routine for whoever runs it.
    /// At its end the callback gets the path, or why there is none; with the cache it goes on where an earlier one has stopped.
    /// </summary>
    public static IEnumerator Download(string? url, string downloadId, bool useCache,
        Action<DownloadProgress>? onDownlaodProgress, Action<string?, string?, string>? onComplete) {
        if (string.IsNullOrEmpty(url)) {
            onComplete.Tell(null, "invalid url", downloadId);
            yield break;
        }
        string file = $"{Folders.Persistent}/DownLoadCache/{CryptoUtil.GetMD5(url)}";
        if (!underWay.Add(file)) {
            onComplete.Tell(null, "This file is on its way already", downloadId);
            yield break;
        }
        bool isOver = false;
        try { yield return new DownloadClient(url, downloadId, file, useCache, onDownlaodProgress, End).Download(); } finally { Free(); }

        void End(string? path, string? error, string id) {
            Free();                                     // first: whoever hears of a failure may try again at once
            onComplete.Tell(path, error, id);
        }
        void Free() {
            if (!isOver) underWay.Remove(file);
            isOver = true;
        }
    }
}
