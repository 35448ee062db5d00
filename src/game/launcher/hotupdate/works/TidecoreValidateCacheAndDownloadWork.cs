using System.Collections;
using Engine;

namespace Vexmoor.Tidecore;

/// <summary>Fetches the files of the version that aren't here, or are damaged.</summary>
public sealed class TidecoreValidateCacheAndDownloadWork() : BaseTidecoreWork("ValidateCacheAndDownload") {
    public override IEnumerator Execute(TidecoreContext context) {
        if (context.FirstAot) yield break;
        if (!context.Manifest!.ExtractVersionInfo(out _, out uint version)) version = context.HotUpdateVersion;
        var missing = new List<HotfixUpdateMeta>();
        foreach (var meta in context.Manifest.GetFilesByVersion(context.MainVersion, version)) {
            bool isMissing = HotUpdateDownloader.NeedDownload(PathOf(meta), meta.GetMD5());
            LogInfo((isMissing ? "Need download: " : "Already up to date: ") + meta.FileName);
            if (isMissing) missing.Add(meta);
        }
        if (missing.Count == 0) LogInfo("All files already up to date");
        for (int i = 0; i < missing.Count; i++) {
            var meta = missing[i];
            var result = DownloadResult.NetworkFailed;
            var urls = context.BuildUrls($"{HotUpdateConfig.GetVersionBaseCDN(version, context.MainVersion)}/{meta.PackageName}");
            yield return HotUpdateDownloader.DownloadAndDecompress(urls, meta, PathOf(meta),
                r => result = r, null, context.Config!.maxRetryCount, context.Config.timeoutSeconds);
            if (result != DownloadResult.Success) {
                SetFailed(TidecoreErrorCode.DownloadFailed, TidecoreErrorHandler.RestartPipeline, result.ToString());
                yield break;
            }
            string actual = HotUpdateDownloader.CalculateFileMD5(PathOf(meta));
            if (!actual.Equals(meta.GetMD5(), StringComparison.OrdinalIgnoreCase)) {
                SetFailed(TidecoreErrorCode.DownloadedFileMd5Mismatch, TidecoreErrorHandler.RestartPipeline,
                    $"{PathOf(meta)}, actual={actual}, expected={meta.GetMD5()}");
                yield break;
            }
            context.OnProgress.Tell((i + 1f) / missing.Count);
            LogInfo($"Downloaded {i + 1}/{missing.Count}: {meta.FileName}");
        }
        context.UseHotUpdate = true;
        if (missing.Count > 0) LogInfo("ValidateCacheAndDownload complete");
    }

    static string PathOf(HotfixUpdateMeta meta) => Path.Combine(TidecoreContext.LocalDir, meta.FileName);
}
