/*
 * Puts the list for the wanted version into the context if it verifies and isn't older than the
 * one kept on disk, and then keeps it in turn. Otherwise Execute fetches the list of the kept
 * version again, and fails if that doesn't come or doesn't match. With no kept list it sets
 * FirstAot and ends. Download leaves its results in two fields, which the steps after it read, so
 * each call replaces those of the last.
 */
using System.Collections;
using System.Diagnostics.CodeAnalysis;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Vexmoor.Tidecore;

/// <summary>
/// Fetches the signed list of the files that belong to the version. One that is older than the last accepted is refused,
/// though it was signed once: somebody may want old faults back.
/// </summary>
public sealed class TidecoreFetchManifestWork() : BaseTidecoreWork("FetchManifest") {
    const int TimeoutMs = 10_000, Rounds = 3;
    const string Signature = ".sig";

    byte[]? list, signature;                            // as they came last

    public override IEnumerator Execute(TidecoreContext context) {
        // Without a kept list both stay 0, and a list of whatever version passes the comparison
        // below.
        uint cachedMain = 0, cachedVersion = 0;
        if (DeserializeManifest(TidecoreContext.ManifestPath, out var cached)) cached.ExtractVersionInfo(out cachedMain, out cachedVersion);
        var sources = context.BuildManifestUrls(context.MainVersion, context.HotUpdateVersion);
        LogInfo($"Fetching manifest (version={context.HotUpdateVersion}) from {sources.Count} source(s)");
        yield return Download(sources);
        if (DeserializeManifest(list, signature, out var remote)) {
            remote.ExtractVersionInfo(out uint main, out uint version);
            // The main version decides first. With 3.12 kept, 3.12, 3.13 and 4.1 pass, while 3.11
            // and 2.20 don't.
            if (main > cachedMain || main == cachedMain && version >= cachedVersion) {
                context.Manifest = remote;
                LogInfo($"Remote manifest download successfully written: {list!.Length} bytes");
                // Only an accepted list is kept, since the next start takes its version as the
                // lowest that may follow.
                Keep();
                yield break;
            }
            LogError($"Manifest {main}.{version} is older than {cachedMain}.{cachedVersion}");
        } else if (list is { Length: > 0 }) LogError("Manifest downloaded but failed to deserialize!");

        if (cached == null) {
            // No failure is set here, and the context gets no manifest from this work.
            context.FirstAot = true;
            yield break;
        }
        yield return Download(context.BuildManifestUrls(cachedMain, cachedVersion));
        // Here both numbers must be the same as the kept ones; a newer list is refused too. The
        // context gets the list just fetched, and the files on disk stay as they are.
        if (DeserializeManifest(list, signature, out remote) && remote.ExtractVersionInfo(out uint sameMain, out uint sameVersion)
            && (sameMain, sameVersion) == (cachedMain, cachedVersion)) {
            context.Manifest = remote;
        } else {
            SetFailed(TidecoreErrorCode.UnVerifiedLocalVersion, TidecoreErrorHandler.ExitApp,
                $"Manifest cache failed to verify: Main={cachedMain}, hotV={cachedVersion}");
        }
    }

    IEnumerator Download(List<string> urls) {
        (list, signature) = (null, null);
        yield return TidecoreRequestUtils.DownloadBytesCoroutine(urls, (_, bytes) => list = bytes, TimeoutMs, Rounds, null);
        // Without the list its signature is of no use, so that request is spared.
        if (list == null) yield break;
        // The signature lies beside the list on each server, under the same address with the
        // ending added.
        var signatures = urls.ConvertAll(static url => url + Signature);
        yield return TidecoreRequestUtils.DownloadBytesCoroutine(signatures, (_, bytes) => signature = bytes, TimeoutMs, Rounds, null);
    }

    // Ended between the two, the next start finds a pair that doesn't fit, which counts as none.
    void Keep() {
        // Neither is null here, because Open gives no container when one of them is missing.
        HotUpdateMetaContainer.Save(TidecoreContext.ManifestPath + Signature, signature!);
        HotUpdateMetaContainer.Save(TidecoreContext.ManifestPath, list!);
    }

    public static bool DeserializeManifest(string manifestPath, [NotNullWhen(true)] out HotUpdateMetaContainer? manifest) {
        // Set first because the conditions below can end before the other overload assigns it.
        manifest = null;
        try {
            return File.Exists(manifestPath) && File.Exists(manifestPath + Signature)
                && DeserializeManifest(File.ReadAllBytes(manifestPath), File.ReadAllBytes(manifestPath + Signature), out manifest);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            // A kept list that can't be read counts as none, so the work goes on as on a first
            // start.
            TidecoreLogger.LogWarning($"{manifestPath}: {e.Message}");
            return false;
        }
    }

    public static bool DeserializeManifest(byte[]? bytes, byte[]? signature, [NotNullWhen(true)] out HotUpdateMetaContainer? manifest) =>
        (manifest = HotUpdateMetaContainer.Open(bytes, signature, PatchManifestRuntime.Key)) != null;
}
