/*
 * Tells whether a local file must be fetched, and fetches it as a range of bytes out of a package.
 * DownloadAndDecompress gets the range through TidecoreRequestUtils and passes it to Store, which
 * checks the length, unpacks where needed and writes the file. Failures reach the caller as a
 * DownloadResult that names the step.
 */
using System.Collections;
using System.Security.Cryptography;
using Engine;

namespace Vexmoor.Tidecore;

public enum DownloadResult { Success, NetworkFailed, DecompressFailed, LocalStorageFailed }

/// <summary>Fetches single files out of packages.</summary>
public static class HotUpdateDownloader {
    /// <summary>It isn't here, or isn't what it should be.</summary>
    public static bool NeedDownload(string localPath, string expectedMd5) {
        try {
            // Case is ignored because the digest made here is in lower case, while the expected
            // one may not be.
            return !File.Exists(localPath) || !CalculateFileMD5(localPath).Equals(expectedMd5, StringComparison.OrdinalIgnoreCase);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            TidecoreLogger.LogWarning("[Downloader] MD5 check failed: " + e.Message);
            // A file that can't be read counts as one to fetch again.
            return true;
        }
    }

    public static string CalculateFileMD5(string filePath) {
        using var file = File.OpenRead(filePath);
        return Convert.ToHexStringLower(MD5.HashData(file));
    }

    /// <summary>The callback hears once what came of it. The time-out is in seconds.</summary>
    public static IEnumerator DownloadAndDecompress(List<string>? pkgUrls, HotfixUpdateMeta meta, string savePath,
        Action<DownloadResult> callback, Action<float>? onProgress, int maxRetry, int timeout) {
        TidecoreLogger.Log($"[Downloader] DownloadAndDecompress via={TidecoreRequestUtils.PathName}: {meta.FileName} "
            + $"(offset={meta.Offset}, size={meta.CompressedSize})");
        if (pkgUrls is not { Count: > 0 }) {
            TidecoreLogger.LogError("[Downloader] Package download source list is empty");
            callback(DownloadResult.NetworkFailed);
            yield break;
        }
        byte[]? body = null;
        // The last byte is included, hence the minus one: offset 100 and size 50 ask for bytes 100
        // to 149. The time-out turns from seconds into milliseconds.
        yield return TidecoreRequestUtils.DownloadRangeBytesCoroutine(pkgUrls, meta.Offset, meta.Offset + meta.CompressedSize - 1,
            (_, bytes) => body = bytes, timeout * 1000, maxRetry);
        var result = Store(body, meta, savePath);
        // Progress is told only once, as 1 after the file is stored, and before the callback
        // hears.
        if (result == DownloadResult.Success) onProgress.Tell(1);
        callback(result);
    }

    static DownloadResult Store(byte[]? body, HotfixUpdateMeta meta, string savePath) {
        if (body is not { Length: > 0 }) {
            TidecoreLogger.LogError("[Downloader] Download failed: " + meta.FileName);
            return DownloadResult.NetworkFailed;
        }
        // A server that ignores the range may send the whole package, which shows here as a wrong
        // length.
        if (body.Length != meta.CompressedSize) {
            TidecoreLogger.LogWarning($"[Downloader] Size mismatch: expected {meta.CompressedSize}, got {body.Length}");
            return DownloadResult.NetworkFailed;
        }
        // Equal lengths mean that the file lies in the package as it is, so its bytes are stored
        // without unpacking.
        if (meta.CompressedSize != meta.FileSize) body = CompressUtils.Decompress(body, meta.FileSize);
        if (body == null) {
            TidecoreLogger.LogError("[Downloader] Decompress failed");
            return DownloadResult.DecompressFailed;
        }
        try { HotUpdateMetaContainer.Save(savePath, body); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            TidecoreLogger.LogError("[Downloader] Save failed: " + e.Message);
            return DownloadResult.LocalStorageFailed;
        }
        TidecoreLogger.Log("[Downloader] Saved: " + savePath);
        return DownloadResult.Success;
    }
}
