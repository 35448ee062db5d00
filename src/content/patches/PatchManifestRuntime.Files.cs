using System.Globalization;
using System.Text;
using Client.Content;
using Tq5.Security;

namespace Vexmoor.Runtime.NewRuntimeSystem;

// What readers of patched files ask, what is remembered between starts, and what is deleted.
public static partial class PatchManifestRuntime {
    const string VersionFile = "Version.txt", ProofFile = "tq5-patch-proof.txt", CounterFile = "tq5-patch-rollback.txt";

    static VerificationProof? proofInForce;             // of the layer in force
    static bool hasNewProof;

    // ---- readers of patched files; any thread. Names are relative to the patch folder ----

    public static bool IsPatched(string fileName) => PatchManifestGate.IsPatched(fileName);

    // Whoever reads a file as it is asks here, data files among them that are named like bundles. Bundles themselves were checked at the start.
    public static bool CheckLoadedMemory(string fileName, nint pointer, long length) =>
        Allow(fileName, "load", !Enabled || PatchManifestGate.CheckMemory(fileName, pointer, length));
    public static bool CheckLoadedBytes(string fileName, byte[]? bytes) => Allow(fileName, "load", !Enabled || PatchManifestGate.CheckBytes(fileName, bytes));
    public static bool CheckFileBeforeMap(string fileName, string fullPath) =>
        Allow(fileName, "map", !Enabled || PatchManifestGate.CheckFile(fileName, fullPath));

    static bool Allow(string fileName, string what, bool isRight) {
        if (!isRight) AssetLogger.ReleaseLogError($"[PatchManifest] {what} refused (digest): {fileName}");
        return isRight;
    }

    /// <summary>
    /// A file has come to the patch folder while the game runs. True when it is what the signed list says, and it counts as patched then. Any thread.
    /// </summary>
    public static bool Admit(string fileName) {
        if (!Enabled) return true;
        string path = RuntimeUtils.CombinationFullPatchPath(fileName);
        if (PatchManifestGate.Admit(fileName, path) is not { } member) return false;
        if (proofInForce is { } proof && PatchTreeAudit.StatEntry(path, fileName) is { } entry) {
            proof.Record(member, entry.MTimeTicks);
            hasNewProof = true;
        }
        return true;
    }

    /// <summary>Remembers what has come while the game ran, so that the next start needn't hash it.</summary>
    public static void KeepProof() {
        if (!hasNewProof || proofInForce is not { } proof) return;
        hasNewProof = false;
        try { WriteProof(proof); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Warn("proof not kept: " + e.GetType().Name); }
    }

    // ---- what is remembered between starts ----

    static VerificationProof ReadProof() => VerificationProof.Parse(PrivateFiles.Read(ProofFile));

    static void WriteProof(VerificationProof proof) => PrivateFiles.Write(ProofFile, proof.Serialize());

    /// <summary>The next check hashes everything.</summary>
    public static void ForgetProof() {
        if (!Enabled) return;
        (proofInForce, hasNewProof) = (null, false);
        try { PrivateFiles.Delete(ProofFile); }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Warn("forget proof: " + e.GetType().Name); }
    }

    /// <summary>These files are gone, or go now. A check that still knew them would miss them, and refuse everything else with them.</summary>
    public static void ForgetFiles(IReadOnlyCollection<string> fileNames) {
        if (!Enabled || fileNames.Count == 0) return;
        var kept = ReadProof();
        foreach (string name in fileNames) {
            kept.Forget(name);
            proofInForce?.Forget(name);
        }
        if (startRecord is { VerifiedPresent: { } present } start)
            startRecord = start with { VerifiedPresent = [.. present.Except(fileNames, StringComparer.Ordinal)] };
        try { WriteProof(kept); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Warn("forget files: " + e.GetType().Name);
            ForgetProof();                              // that takes no room on a full disk
        }
    }

    /// <summary>The highest patch that was ever accepted. An older one is refused, however well it is signed.</summary>
    static long ReadCounter() {
        if (PrivateFiles.Read(CounterFile) is not { } bytes) return 0;
        string text = Encoding.ASCII.GetString(bytes).Trim();
        if (long.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out long counter) && counter >= 0) return counter;
        Warn("rollback counter unreadable, reset");
        PrivateFiles.Delete(CounterFile);
        return 0;
    }

    /// <summary>It would be refused: she has had a newer one, if only for another game on this machine.</summary>
    internal static bool IsOutdated(uint patch) => Enabled && patch > 0 && PatchRound.Of(patch) < PatchRound.Of(ReadCounter());

    /// <summary>Reads a signed list that could be in force here. Throws for any other, so that it never takes the place of a good one.</summary>
    internal static PatchManifest ReadNewList(byte[] list, byte[] signature) {
        LoadOwnVersion();
        var manifest = PatchManifestVerifier.VerifyAndParse(list, signature, Key, null, ReadCounter());
        return (manifest.VersionEngine, manifest.VersionGame) == (GameVersionProxy.LocalEngineVersion, GameVersionProxy.LocalGameVersion) ? manifest
            : throw new PatchManifestException(PatchManifestError.VersionMismatch, $"{manifest.Version} vs installed {GameVersionProxy.LocalVersion()}");
    }

    static void WriteCounter(long value) => PrivateFiles.Write(CounterFile, Encoding.ASCII.GetBytes(value.ToString(CultureInfo.InvariantCulture)));

    // ---- what goes ----

    static string InPatch(string relative) => Path.Combine(RuntimeConst.PatchPath, relative);

    /// <summary>No file counts as patched any more.</summary>
    public static void ForgetAll() {
        PatchManifestGate.Deactivate();
        (startRecord, startPlan, pendingPlan, pendingCommit, pendingProof, proofInForce) = (null, null, null, null, null, null);
        hasNewProof = false;
    }

    /// <summary>Nothing in the patch folder counts any more, and the next update brings it all in order. Files that are right stay there for it.</summary>
    static void DropLayer(PatchLayerCheckResult? result = null) {
        ForgetAll();
        GameVersionProxy.LocalPatchVersion = 0;
        if (!PatchTurn.IsAlone) return;                 // who plays with it goes on with what was right
        var damaged = result?.ToDeleteForRepair ?? [];
        try {
            // The version first: without it the rest isn't looked at, wherever the program is ended in here.
            foreach (string record in new[] { VersionFile, PatchedCache.FileName, PatchMetaContainer.LocalFileName, PatchMetaContainer.FileName })
                File.Delete(InPatch(record));
            // Some come back only when they are needed, and the update is right without them.
            ForgetFiles([.. damaged, .. result?.Members?.Vanished.Select(static member => member.Path) ?? []]);
            foreach (string path in damaged) DeleteRelative(path);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError("[PatchManifest] drop cleanup incomplete: " + e.GetType().Name);
        }
    }

    /// <summary>Deletes a file below the patch folder, or a link, and never what that leads to. True when it is gone.</summary>
    static bool DeleteRelative(string path) {
        if (path.StartsWith(PatchTreeAudit.LinkPrefix, StringComparison.Ordinal)) path = path[PatchTreeAudit.LinkPrefix.Length..];
        path = path.TrimEnd('/');
        string folder = Path.GetFullPath(RuntimeConst.PatchPath) + Path.DirectorySeparatorChar;
        string full = Path.GetFullPath(Path.Combine(folder, path.Replace('/', Path.DirectorySeparatorChar)));
        if (path.Length == 0 || !full.StartsWith(folder, StringComparison.Ordinal)) return false;
        if (PatchTreeAudit.TryGetAttributes(full) is not { } attributes) return true;
        if (!attributes.HasFlag(FileAttributes.Directory)) File.Delete(full);
        else if (attributes.HasFlag(FileAttributes.ReparsePoint)) Directory.Delete(full);
        return PatchTreeAudit.TryGetAttributes(full) == null;
    }
}
