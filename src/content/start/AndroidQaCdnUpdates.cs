using System.Collections;
using System.IO.Compression;
using System.Text;
using Engine;
using Engine.Net;
using Tq5.Security;
using Vexmoor.Runtime.NewRuntimeSystem;

namespace Client.Content;

/// <summary>
/// The delivery feed: a small file on the content servers that says which patch there is, and where its files lie. Main thread.
/// </summary>
public static partial class AndroidQaCdnUpdates {
    internal const string TreeDigest = "Recovery/rodavadezov-tree.sha256";
    internal const string Switch = "enable_update";
    const string MetadataEntry = "remotePatchMeta.data.temp", Failed = "Content update could not be checked. ";
    const int Attempts = 3, TimeoutSeconds = 15;
    const long LargestMetadata = 128 << 20;

    /// <summary>The feed as it was delivered and accepted; none before <see cref="Prepare"/> has succeeded.</summary>
    public static string? PreparedConfig { get; private set; }

    /// <summary>The feed came from a server; else it says that nobody has anything newer.</summary>
    public static bool HasServer { get; private set; }

    /// <summary>How it goes, for the player.</summary>
    public static string LastResult { get; private set; } = "";

    /// <summary>
    /// Asks every server for the feed, in up to three rounds. A build without a server is as new as it gets, and doesn't update; nor does anybody while no
    /// server can be reached, or another window plays with what is installed. Whatever else goes wrong is a result: the player can go on without an update.
    /// </summary>
    public static IEnumerator Prepare() {
        (PreparedConfig, LastResult, HasServer) = (null, "checking", false);
        LauncherConfig.UpdateBuildConfig(Switch, LauncherConfig.GetOwnBuildConfig(Switch));         // what the last feed said of it is out of date
        using var steps = PrepareInSteps();
        while (true) {
            try { if (!steps.MoveNext()) yield break; } catch (Exception e) {
                Log.Exception(e);
                LastResult = Failed + e.Message;
                yield break;
            }
            yield return steps.Current;
        }
    }

    static IEnumerator<object?> PrepareInSteps() {
        string baseTree = "";
        yield return RecoveryBootstrapReader.ReadText(Folders.Shipped, TreeDigest, text => baseTree = text.Trim(), static _ => { });
        if (baseTree.Length != 64) {
            LastResult = "base manifest unavailable";
            Log.Warning("[AndroidCdnUpdate] " + LastResult);
            yield break;
        }
        PatchManifestRuntime.Settle();                  // it may have what the feed offers
        string installed = ReadInstalledVersion();
        Retain(installed);
        bool isAlone = PatchTurn.IsAlone;
        if (!isAlone) Log.Info("[AndroidCdnUpdate] another window plays with the installed content, which stays as it is until both have ended");
        if (!isAlone || LauncherConfig.ContentServers.Length == 0) {
            KnowServers(ConfigUrls);                    // hotfixes and packages come all the same
            Accept(FeedWithoutServer, false);
            yield break;
        }
        using var asking = Ask(baseTree, installed, Accept);
        while (asking.MoveNext()) yield return asking.Current;

        static void Accept(string feed, bool isFromServer) => (PreparedConfig, LastResult, HasServer) = (feed, "ready", isFromServer);
    }

    /// <summary>
    /// Hands over the first feed that is for this game, and whether a server has it: a town needn't have patches. Without one the last result says why.
    /// </summary>
    internal static IEnumerator<object?> Ask(string baseTree, string installed, Action<string, bool> accept) {
        string region = Region;
        KnowServers(ConfigUrls);
        string lastError = "";
        bool isOlder = false, isReached = false;
        for (int attempt = 1; attempt <= Attempts; attempt++) {
            foreach (string address in ConfigUrls) {
                LastResult = $"Checking content update ({attempt}/{Attempts})";
                using var request = new WebRequest(address) { TimeoutSeconds = TimeoutSeconds };
                request.SetHeader("Cache-Control", "no-cache");
                request.SetHeader(BaseHeader, baseTree);
                request.Send();
                yield return request;
                string feed = request.Succeeded ? WithPlaces(request.Text ?? "", address) : "";
                isReached |= request.Status != 0;
                if (!request.Succeeded) {
                    lastError = $"HTTP {request.Status}: {request.Error}";
                    Log.Warning($"[AndroidCdnUpdate] region={region} config={new Uri(address).AbsolutePath} attempt={attempt} failure={lastError}");
                } else if (Validate(feed, region, baseTree, installed, out string reason)) {
                    Log.Info("[AndroidCdnUpdate] verified Android config region=" + region);
                    accept.Tell(feed, true);
                    yield break;
                } else {
                    isOlder |= reason == Older;
                    lastError = "Content configuration rejected: " + reason;
                    Log.Warning("[AndroidCdnUpdate] rejected config: " + reason);
                }
            }
            // Nobody can be asked; or a server has lost its patches, or none that is new for this game, and nobody has newer ones.
            if (isOlder || !isReached) {
                accept.Tell(FeedWithoutServer, false);
                yield break;
            }
            if (attempt < Attempts) yield return Wait.RealSeconds(1);
        }
        LastResult = Failed + lastError;
        Log.Warning("[AndroidCdnUpdate] " + LastResult);
    }

    /// <summary>Asks once more: meanwhile there may be another patch. Without an answer the last one holds.</summary>
    public static IEnumerator PrepareAgain() {
        var before = (PreparedConfig, LastResult);
        yield return Prepare();
        if (!HasServer) (PreparedConfig, LastResult, HasServer) = (before.PreparedConfig, before.LastResult, true);
    }

    /// <summary>Whoever has no certificate that all know shows the key that patches are signed with, or one that this has signed. Any thread.</summary>
    internal static void KnowServers(IEnumerable<string> addresses) {
        var hosts = addresses.Select(static address =>
            Uri.TryCreate(address, UriKind.Absolute, out var place) && place.Scheme == "https" ? place.IdnHost : null);
        try { foreach (string host in hosts.OfType<string>().Distinct()) WebRequest.TrustKey(host, PatchKey.GetSpki()); }
        catch (Exception e) when (e is IOException or PatchManifestException) {
            Log.Warning($"[AndroidCdnUpdate] the key for patches can't be read: {e.Message}");
        }
    }

    // The game itself counts as installed, so that a layer which is dropped later doesn't look like an update that failed.
    static string FeedWithoutServer {
        get {
            string version = $"{GameVersionProxy.LocalEngineVersion}.{GameVersionProxy.LocalGameVersion}.0";
            return $$$"""{"data":{"client_config":{"latest_version":"{{{version}}}","enable_update":false}} }""";
        }
    }

    /// <summary>
    /// The game goes on without the update: half of that may lie there by now. What comes while one plays is of the installed patch again.
    /// </summary>
    public static void KeepInstalled() {
        PatchedCache.Instance.LoadPatched(true);
        Retain(ReadInstalledVersion());
    }

    static string ReadInstalledVersion() {
        string file = RuntimeUtils.CombinationFullPatchPath("Version.txt");
        try { return PatchManifestRuntime.IsForThisRelease && File.Exists(file) ? File.ReadAllText(file).Trim() : ""; }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Warning($"[AndroidCdnUpdate] {file}: {e.Message}");
            return "";
        }
    }

    static void Retain(string installed) {
        if (LauncherUtils.ParseVersion(installed, out uint engine, out uint game, out uint patch)
            && (engine, game) == (GameVersionProxy.LocalEngineVersion, GameVersionProxy.LocalGameVersion)
            && File.Exists(RuntimeUtils.CombinationFullPatchPath(PatchedCache.FileName))
            && File.Exists(RuntimeUtils.CombinationFullPatchPath(PatchMetaContainer.LocalFileName))) {
            GameVersionProxy.LocalPatchVersion = patch;
            Log.Info("[AndroidCdnUpdate] retaining installed patch " + installed);
        }
        (GameVersionProxy.RemoteGameVersion, GameVersionProxy.RemotePatchVersion) = (GameVersionProxy.LocalGameVersion, GameVersionProxy.LocalPatchVersion);
        DownloadManager.Instance.ForgetPatchMetaInfo();
    }

    /// <summary>Same engine and game, and at least the patch that the feed asks for.</summary>
    public static bool IsPreparedVersionInstalled(string installedVersion) =>
        PreparedConfig != null
        && LauncherUtils.ParseVersion(LatestVersionIn(PreparedConfig), out uint engine, out uint game, out uint patch)
        && LauncherUtils.ParseVersion(installedVersion, out uint ownEngine, out uint ownGame, out uint ownPatch)
        && (engine, game) == (ownEngine, ownGame) && ownPatch >= patch;

    /// <summary>
    /// Unpacks the list of a patch's files, which comes alone in an archive. Throws, and leaves the old file, when anything is wrong with it.
    /// </summary>
    public static void ExtractPatchMetadata(byte[] buffer, string destination) {
        using var archive = new ZipArchive(new MemoryStream(buffer, writable: false), ZipArchiveMode.Read, false, Encoding.UTF8);
        if (archive.Entries.Count != 1 || archive.Entries[0].FullName != MetadataEntry)
            throw new InvalidDataException("Unexpected Android patch metadata archive entry");
        var entry = archive.Entries[0];
        if (entry.Length is < 4 or > LargestMetadata) throw new InvalidDataException("Invalid Android patch metadata size");
        Directory.CreateDirectory(Path.GetDirectoryName(Path.GetFullPath(destination))!);
        string arriving = destination + ".download";
        try {
            using (var from = entry.Open())
            using (var to = File.Create(arriving)) {
                // The size in the archive is only what somebody wrote there.
                var block = new byte[1 << 16];
                for (int count; (count = from.Read(block)) > 0; to.Write(block, 0, count))
                    if (to.Length + count > entry.Length) throw new InvalidDataException("Incomplete Android patch metadata");
                if (to.Length != entry.Length) throw new InvalidDataException("Incomplete Android patch metadata");
            }
            WholeFile.Replace(arriving, destination);
        } finally { File.Delete(arriving); }
    }
}
