using System.Collections;
using Client.Content;
using Tq5.Security;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Game;

/// <summary>
/// Fetches the signed list of files, and where each lies on the server.
/// Without a server, or with a list that is refused, all stays as it is.
/// </summary>
public sealed class DownloadPatchListWork() : BasePatchWorkFlow(nameof(DownloadPatchListWork)) {
    const int LongestSeconds = 20;

    public override IEnumerator StartWorkInternal(PatchPipeline? pipeline = null) {
        var work = Fetch();
        while (!work.IsCompleted) yield return null;
    }

    /// <summary>True when there is a new list.</summary>
    public static Task<bool> Fetch() {
        if (!PatchServer.IsSet) return Task.FromResult(false);
        string[] names = [PatchPathRules.ManifestFileName, PatchPathRules.SignatureFileName, PatchMetaContainer.FileName];
        string[] files = Array.ConvertAll(names, RuntimeUtils.CombinationFullDownloadPath);     // folders are made on the main thread
        return Task.Run(() => Fetch(names, files));
    }

    static async Task<bool> Fetch(string[] names, string[] files) {
        using var limit = new CancellationTokenSource(TimeSpan.FromSeconds(LongestSeconds));
        try {
            for (int i = 0; i < names.Length; i++) await PatchServer.Save(names[i], files[i], 0, -1, limit.Token).ConfigureAwait(false);
            var manifest = PatchManifestRuntime.ReadNewList(File.ReadAllBytes(files[0]), File.ReadAllBytes(files[1]));
            for (int i = 0; i < names.Length; i++) if (!RuntimeUtils.ReplaceFile(files[i], RuntimeUtils.CombinationFullPatchPath(names[i]))) return false;
            File.WriteAllText(RuntimeUtils.CombinationFullPatchPath("Version.txt"), manifest.Version);
            PatchedCache.Instance.LoadPatched(true);
            // Where packages lie.
            (GameVersionProxy.RemoteGameVersion, GameVersionProxy.RemotePatchVersion) = (manifest.VersionGame, (uint)manifest.Patch);
            return true;
        } catch (Exception e)
            when (e is IOException or HttpRequestException or OperationCanceledException or UnauthorizedAccessException or PatchManifestException) {
            AssetLogger.ReleaseLogWarning($"The content server has no list of files: {e.Message}");
            return false;
        }
    }
}
