using System.Collections;
using System.Globalization;
using System.Text;
using Client.Content;
using Engine;
using Tq5.Security;

namespace Vexmoor.Runtime.NewRuntimeSystem;

/// <summary>
/// Decides about the patch folder: at each start and after each update its files are checked against the signed list, and
/// what can't be proven right is not used. Main thread, but for the questions of those who read files.
/// </summary>
public static partial class PatchManifestRuntime {
    const int Threads = 4;

    static PatchManifest? pendingCommit;                // of an update whose version isn't written yet
    static VerificationProof? pendingProof;
    static RetirementPlan? startPlan, pendingPlan;
    static PatchStartRecord? startRecord;
    static bool wasInterrupted;                         // the record of patched files had to be put back

    /// <summary>Off, everything counts as it is on record, unchecked. Nothing in the game switches it off.</summary>
    public static bool Enabled = true;

    /// <summary>The only key that the game trusts.</summary>
    public static RsaPublicKey Key => PatchKey.Get();

    /// <summary>How the last check ended, for reports.</summary>
    public static string LastOutcome { get; private set; } = "not-run";

    // ---- at the start: around the reading of the record of patched files ----

    public static void BeforeLoadPatched() {
        Settle();
        if (!Enabled || !PatchTurn.IsAlone) return;
        wasInterrupted = RegistryRecovery.RestoreInterruptedReplace(InPatch(PatchedCache.FileName), File.Exists, File.ReadAllBytes, File.Move, Warn);
    }

    /// <summary>Gets the names on record, and gives those of files that may be used. While another window plays with them all stays as it is.</summary>
    public static HashSet<string> VerifyAtStart(IReadOnlyCollection<string> registeredNames) {
        if (!Enabled) return [.. registeredNames];
        ForgetAll();
        PatchLayerCheck.PhaseSink = PatchLayerCheck.LogSink = AssetLogger.ReleaseLog;
        try {
            LoadOwnVersion();
            string versionFile = InPatch(VersionFile);
            string? text = File.Exists(versionFile) && IsForThisRelease ? File.ReadAllText(versionFile, Encoding.ASCII) : null;
            if (PatchLayerCheck.ExpectedFromVersionText(text, GameVersionProxy.LocalEngineVersion, GameVersionProxy.LocalGameVersion) is not { } expected) {
                LastOutcome = "no-layer";
                ForgetProof();                          // or the next update would miss files that somebody has deleted
                AssetLogger.ReleaseLog("[PatchManifest] start outcome=no-layer");
                return [];
            }
            var proof = ReadProof();
            // What isn't on the list isn't used, wherever it lies.
            Func<string, bool> drop = PatchTurn.IsAlone ? DeleteRelative : static _ => true;
            var result = PatchLayerCheck.Run(RuntimeConst.PatchPath, Key, expected, ReadCounter(), proof, false, Threads, registeredNames, drop);
            Log("start", result);
            if (!result.IsTrusted) {
                DropLayer(result);
                return [];
            }
            AcceptAtStart(result, proof, registeredNames);
            return [.. result.Members!.VerifiedPresent];
        } catch (Exception e) {                         // whatever it is, nothing was proven
            LastOutcome = "drop:exception";
            AssetLogger.ReleaseLogError($"[PatchManifest] start failed closed: {e.GetType().Name} {e.Message}");
            DropLayer();
            return [];
        }
    }

    static void AcceptAtStart(PatchLayerCheckResult result, VerificationProof proof, IReadOnlyCollection<string> registeredNames) {
        foreach (string name in result.Audit!.RegisteredUnlisted) PatchedCache.Instance.RemoveFile(name);
        var present = result.Members!.VerifiedPresent;
        PatchManifestGate.Activate(result.Manifest!, present);
        startPlan = RegistryRetirement.Plan(
            result, registeredNames, static name => File.Exists(InPatch(name)), present, RuntimeConst.PatchPath, new FileRetirementStore().Load());
        startPlan.DeferSave = wasInterrupted;
        if (startPlan.Malformed is { Count: > 0 } malformed) {
            string first = string.Join(',', malformed.Take(3).Select(static name => name.Length <= 80 ? name : name[..80]));
            Warn($"registry: {malformed.Count} malformed key(s) unregistered without disk access, first: {first}");
        }
        proofInForce = proof;
        Remember("start", proof, result.Manifest!);
        startRecord = new(result.ManifestDigest, result.Manifest, [.. present]);
    }

    /// <summary>Brings the record in line with what was found.</summary>
    public static void AfterLoadPatched() {
        if (!Enabled || startPlan is not { } plan) return;
        startPlan = null;
        if (!PatchTurn.IsAlone) return;
        try {
            var done = RegistryRetirement.Apply(new EngineRegistry(), plan, new FileRetirementStore(), Warn);
            AssetLogger.ReleaseLog($"[PatchManifest] registry reconcile at start: retired {done.Retired}, "
                + $"kept registered {plan.KeepRegistered.Count}, save confirmed={done.Saved}");
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError($"[PatchManifest] registry reconcile failed: {e.GetType().Name}");
        }
    }

    /// <summary>
    /// Brings an update that was interrupted to its end. Whoever has copied a newer game over an older one still has the patches of that: they don't count,
    /// and what is right of them stays for the next update. While another window plays all stays as it is.
    /// </summary>
    internal static void Settle() {
        if (!PatchTurn.IsAlone) return;
        PatchArrivals.TryGoOn();
        if (!Enabled) return;
        try {
            if (!File.Exists(ContentList)) return;      // a scene alone
            string own = File.ReadAllText(ContentList).Trim(), key = Sha256Util.ToHex(Key.SpkiSha256!);
            string[] known = KnownRelease;
            if (known is [var content, var signer] && (content, signer) == (own, key)) return;
            if (known.Length > 0 && known[0] != own) {
                DropLayer();
                // Patches are numbered by whoever signs them.
                if (known.Length > 1 && known[1] != key) PrivateFiles.Delete(CounterFile);
                AssetLogger.ReleaseLog("[PatchManifest] the patches of another release are dropped");
            }
            WholeFile.Write(ReleaseNote, Encoding.ASCII.GetBytes($"{own} {key}"));
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException or PatchManifestException) {
            Warn($"whose patches these are can't be told: {e.Message}");
        }
    }

    /// <summary>The patches that lie there were made for this game, and not for another release that shares the folder and plays just now.</summary>
    internal static bool IsForThisRelease =>
        !File.Exists(ContentList) || KnownRelease is not [var content, ..] || content == File.ReadAllText(ContentList).Trim();

    static string[] KnownRelease => File.Exists(ReleaseNote) ? File.ReadAllText(ReleaseNote).Split(' ') : [];

    static string ContentList => Path.Combine(Folders.Shipped, AndroidQaCdnUpdates.TreeDigest);

    // Beside the patches, where only what they have brought may lie.
    static string ReleaseNote => RuntimeConst.PatchPath + ".base";

    // A scene can be opened without the launcher, which reads it otherwise.
    static void LoadOwnVersion() { if (GameVersionProxy.LocalEngineVersion == 0) GameVersionProxy.SetImplementHandler(new GameVersion()); }

    // ---- after an update ----

    /// <summary>
    /// Checks the folder on a thread, and calls back once with whether it may be used. An update that was to bring everything
    /// says by path which files may not be absent: not those that are empty, or equal to the shipped ones.
    /// </summary>
    public static IEnumerator VerifyAfterDownload(int filesQueuedThisRun, Action<bool> onDone, Func<string, bool>? mustExist = null) {
        if (!Enabled || TryReuseStart(filesQueuedThisRun)) {
            onDone(true);
            yield break;
        }
        if (GameVersionProxy.RemoteGameVersion != GameVersionProxy.LocalGameVersion) {
            AssetLogger.ReleaseLogError("[PatchManifest] after-download: game version change is not a patch");
            DropLayer();
            onDone(false);
            yield break;
        }
        if (GameVersionProxy.RemotePatchVersion == 0) { // the game as it was shipped: there is nothing that a list could name
            ForgetAll();
            LastOutcome = nameof(PatchLayerOutcome.NoLayer);
            AssetLogger.ReleaseLog("[PatchManifest] after-download outcome=NoLayer");
            onDone(true);
            yield break;
        }

        PatchLayerCheckResult? result = null;
        VerificationProof? proof = null;
        Exception? fault = null;
        Thread? worker = null;
        PatchLayerCheck.PhaseSink = PatchLayerCheck.LogSink = AssetLogger.ReleaseLog;
        try {
            var (root, key, expected, counter) = (RuntimeConst.PatchPath, Key, RemoteVersion, ReadCounter());
            var options = new PatchLayerCheckOptions { MustExist = mustExist == null ? null : member => mustExist(member.Path) };
            proof = ReadProof();
            worker = new(() => {
                AssetLogger.ReleaseLog("[PatchManifest] after-download worker enter");
                try { result = PatchLayerCheck.Run(root, key, expected, counter, proof, false, Threads, null, DeleteRelative, options); }
                catch (Exception e) { fault = e; }                  // told below
            }) { IsBackground = true, Name = "tq5-patch-verify" };
            worker.Start();
        } catch (Exception e) { fault = e; }
        while (worker is { IsAlive: true }) yield return null;

        if (result?.IsTrusted == true) Accept(result, proof!);
        else {
            if (result != null) Log("after-download", result);
            else AssetLogger.ReleaseLogError($"[PatchManifest] after-download failed closed: {fault?.GetType().Name} {fault?.Message}");
            DropLayer(result);
        }
        onDone(result?.IsTrusted == true);
    }

    static ExpectedPatchVersion RemoteVersion {
        get {
            var (engine, game, patch) = (GameVersionProxy.LocalEngineVersion, GameVersionProxy.RemoteGameVersion, GameVersionProxy.RemotePatchVersion);
            return new(engine, game, patch, string.Create(CultureInfo.InvariantCulture, $"{engine}.{game}.{patch}"));
        }
    }

    static void Accept(PatchLayerCheckResult result, VerificationProof proof) {
        Log("after-download", result);
        var present = result.Members!.VerifiedPresent;
        PatchManifestGate.Activate(result.Manifest!, present);
        (pendingCommit, pendingProof) = (result.Manifest, proof);
        pendingPlan = RegistryRetirement.Plan(result, null, null, null, RuntimeConst.PatchPath, new FileRetirementStore().Load());
        startRecord = new(result.ManifestDigest, result.Manifest, [.. present]);
    }

    // Nothing came, and the list is still the one that was accepted at the start.
    static bool TryReuseStart(int filesQueuedThisRun) {
        if (filesQueuedThisRun != 0 || startRecord is not { Manifest: { } manifest, VerifiedPresent: { } present } start) return false;
        try {
            byte[] list = File.ReadAllBytes(InPatch(PatchPathRules.ManifestFileName)), signature = File.ReadAllBytes(InPatch(PatchPathRules.SignatureFileName));
            string digest = ZeroDeltaFinalize.ManifestDigest(list, signature);
            if (!ZeroDeltaFinalize.CanReuse(start, digest, RemoteVersion, filesQueuedThisRun)) return false;
            PatchManifestGate.Activate(manifest, present);
            (pendingCommit, pendingProof, pendingPlan) = (manifest, null, null);
            LastOutcome = nameof(PatchLayerOutcome.Ok);
            AssetLogger.ReleaseLog("[PatchManifest] after-download outcome=Ok reused-start (0 files downloaded, same signed manifest) "
                + $"present {present.Count} version={manifest.Version}");
            return true;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Warn("after-download reuse skipped: " + e.GetType().Name);
            return false;
        }
    }

    /// <summary>The new version is on record: from now on no older patch is accepted, and what was proven needn't be hashed again.</summary>
    public static void CommitAfterVersionWritten() {
        if (!Enabled || pendingCommit is not { } manifest) return;
        var (plan, proof) = (pendingPlan, pendingProof);
        (pendingCommit, pendingProof, pendingPlan) = (null, null, null);
        try {
            var done = RegistryRetirement.Apply(new EngineRegistry(), plan, new FileRetirementStore(), Warn);
            if (done.Retired > 0) AssetLogger.ReleaseLog($"[PatchManifest] retirement: unregistered {done.Retired} path(s), save confirmed={done.Saved}");
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError("[PatchManifest] retirement failed: " + e.GetType().Name);
        }
        if (proof != null) proofInForce = proof;
        Remember("commit", proof, manifest);
    }

    // The patch is in force with or without it: on a full disk the next start hashes it again, and tries to write it.
    static void Remember(string phase, VerificationProof? proof, PatchManifest manifest) {
        try {
            if (proof != null) WriteProof(proof);
            WriteCounter(PatchManifestVerifier.NextRollbackCounter(ReadCounter(), manifest));
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Warn($"{phase}: {e.GetType().Name}"); }
    }

    static void Log(string phase, PatchLayerCheckResult result) {
        LastOutcome = result.Outcome == PatchLayerOutcome.Drop ? $"{result.Outcome}:{result.Error}" : result.Outcome.ToString();
        if (result.ListingMisses is { Count: > 0 } misses)
            Warn($"{phase}: directory listing omitted {misses.Count} existing member(s), confirmed by direct lookup: {string.Join(',', misses.Take(10))}");
        string line = $"[PatchManifest] {phase} outcome={LastOutcome} {result.Detail}";
        if (result.IsTrusted) AssetLogger.ReleaseLog($"{line} version={result.Manifest!.Version}");
        else {
            AssetLogger.ReleaseLogError(line);
            if (result.ToDeleteForRepair.Count > 0)
                AssetLogger.ReleaseLogError("[PatchManifest] repair members: " + string.Join(',', result.ToDeleteForRepair.Take(20)));
        }
    }

    static void Warn(string message) => AssetLogger.ReleaseLogWarning("[PatchManifest] " + message);
}
