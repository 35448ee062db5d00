/*
 * Decides whether a patch folder matches its signed list, and gives the verdict as an outcome with
 * details for the log. Run holds RunGate and goes through two stages: ReadManifest reads and
 * verifies the list, trying again while it is missing or unreadable, and CheckFiles walks the
 * folder, has unlisted files deleted, has the rest hashed and leaves the verdict to Judge. Both
 * stages write into the one PatchLayerCheckResult, and either may end early with the outcome Drop.
 * Disk access, waiting and logging can be replaced through the options, and the two static sinks
 * receive the log lines.
 */
using System.Diagnostics;
using System.Globalization;

namespace Tq5.Security;

/// <summary>
/// Says whether the files of the patch folder may be used. What can't be proven right isn't trusted. The only thing it
/// changes on disk is to have files deleted that the signed list doesn't name.
/// </summary>
public static class PatchLayerCheck {
    public const int ManifestAttempts = 3;
    /// <summary>
    /// LongestText cuts the message and the stack frame of an exception separately. MostAbsentTold
    /// limits only the log lines about absent files, not the result.
    /// </summary>
    const int MaxSignatureBytes = 4096, LongestText = 160, MostAbsentTold = 20;

    /// <summary>
    /// Indexed by attempt - 1, so it needs an entry for each attempt but the last. With three
    /// attempts the waits are 200 and 500 ms, and the third failure ends the loop without waiting.
    /// </summary>
    public static readonly IReadOnlyList<int> ManifestRetryWaitsMs = [200, 500, 1000];

    /// <summary>Held for a whole check: one at a time in the process.</summary>
    public static readonly Lock RunGate = new();

    /// <summary>Get each step, and what is worth a note. The first may be empty, and the second takes its lines then.</summary>
    public static Action<string>? PhaseSink, LogSink;

    /// <summary>
    /// The gate stays held during the waits between attempts and during the calls to deleteFile and
    /// the sinks, so a slow one holds up other checks. Exceptions that the stages don't catch reach
    /// the caller, but "run-end" is told even then.
    /// </summary>
    public static PatchLayerCheckResult Run(
        string root, RsaPublicKey? key, ExpectedPatchVersion? expectedVersion, long lastAcceptedPatch, VerificationProof? proof, bool forceAll, int threads,
        IEnumerable<string>? registered, Func<string, bool> deleteFile, PatchLayerCheckOptions? options = null) {
        lock (RunGate) {
            Phase("run-begin");
            try {
                var result = new PatchLayerCheckResult();
                // No expected version means that there is no layer: the disk isn't touched, and
                // the result goes back as it was constructed.
                if (expectedVersion == null) return result;
                options ??= new();
                if (ReadManifest(result, root, key, expectedVersion, lastAcceptedPatch, options) is not { } manifest) return result;
                result.Manifest = manifest;
                CheckFiles(result, manifest, root, proof, forceAll, threads, registered, deleteFile, options);
                return result;
            } finally { Phase("run-end"); }
        }
    }

    // ---- the list ----

    // The downloader may still be writing it, so a missing file is asked for again. A list that is wrong stays wrong.
    static PatchManifest? ReadManifest(
        PatchLayerCheckResult result, string root, RsaPublicKey? key, ExpectedPatchVersion expected, long lastAcceptedPatch, PatchLayerCheckOptions options) {
        var json = new ManifestFile(Path.Combine(root, PatchPathRules.ManifestFileName), PatchManifestParser.MaxManifestBytes);
        var signature = new ManifestFile(Path.Combine(root, PatchPathRules.SignatureFileName), MaxSignatureBytes);
        // The loop has no condition of its own. It ends by a return: on success, on a definite
        // error, or at the last attempt.
        for (int attempt = 1; ; attempt++)
            try {
                // Both files are read anew at each attempt, so that a list and a signature from
                // different moments aren't paired. A missing file leaves Bytes null, which is
                // passed on to VerifyAndParse as it is.
                json.Read(options);
                signature.Read(options);
                Phase("verify-signature+parse");
                var manifest = PatchManifestVerifier.VerifyAndParse(json.Bytes, signature.Bytes, key, expected, lastAcceptedPatch);
                // Taken from the same bytes that were just verified, not from a second read of the
                // disk.
                result.ManifestDigest = ZeroDeltaFinalize.ManifestDigest(json.Bytes, signature.Bytes);
                if (attempt > 1) Note(options, $"manifest read ok on attempt {attempt} {State()}");
                return manifest;
            } catch (Exception e) {
                // Null for any exception that isn't a PatchManifestException, such as an
                // IOException from reading.
                var code = (e as PatchManifestException)?.Code;
                // Only a missing file or an exception without a code is worth another attempt.
                // TooLarge from ReadLimited, for example, drops the layer at the first one.
                if (code is not (null or PatchManifestError.ManifestMissing or PatchManifestError.SignatureMissing)) {
                    (result.Outcome, result.Error, result.Detail) = (PatchLayerOutcome.Drop, code.Value, e.Message);
                    return null;
                }
                // A missing file keeps its own code here; whatever had none becomes
                // ManifestUnreadable.
                if (attempt == ManifestAttempts) {
                    (result.Outcome, result.Error) = (PatchLayerOutcome.Drop, code ?? PatchManifestError.ManifestUnreadable);
                    result.Detail = $"{Describe(e)} attempts={attempt} {State()}";
                    Note(options, "manifest unreadable, failing closed: " + result.Detail);
                    return null;
                }
                int wait = ManifestRetryWaitsMs[attempt - 1];
                Note(options, $"manifest read attempt {attempt} failed ({Describe(e)} {State()}), retry in {wait} ms");
                (options.Sleep ?? Thread.Sleep)(wait);
            }

        string State() => $"json={json} sig={signature}";
    }

    /// <summary>
    /// One of the two files, with what its last read found, so that State can tell the log about
    /// it.
    /// </summary>
    sealed class ManifestFile(string path, long limit) {
        bool exists;

        public byte[]? Bytes { get; private set; }

        public void Read(PatchLayerCheckOptions options) {
            // Cleared first, so that a read that throws doesn't leave the bytes of the attempt
            // before.
            Bytes = null;
            exists = (options.Exists ?? File.Exists)(path);
            if (exists) Bytes = (options.ReadFile ?? ReadLimited)(path, limit);
        }

        public override string ToString() =>
            Bytes != null ? string.Create(CultureInfo.InvariantCulture, $"exists:{Bytes.Length}B") : exists ? "exists:unread" : "absent";
    }

    /// <summary>The whole file; throws when it is longer than that.</summary>
    public static byte[] ReadLimited(string path, long limit) {
        using var file = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.Read);
        // Checked before the array is allocated, so an oversized file costs no memory.
        if (file.Length > limit) throw new PatchManifestException(PatchManifestError.TooLarge, Path.GetFileName(path));
        var bytes = new byte[file.Length];
        // A file that shrinks after its length was taken gives an IOException. That has no code,
        // so ReadManifest tries again.
        if (file.ReadAtLeast(bytes, bytes.Length, throwOnEndOfStream: false) < bytes.Length) throw new IOException("short read");
        return bytes;
    }

    // ---- its files ----

    static void CheckFiles(
        PatchLayerCheckResult result, PatchManifest manifest, string root, VerificationProof? proof, bool forceAll, int threads,
        IEnumerable<string>? registered, Func<string, bool> deleteFile, PatchLayerCheckOptions options) {
        Phase("walk");
        var entries = (options.Walk ?? PatchTreeAudit.Walk)(root);
        // Must come before the audit, which would otherwise count files that the walk overlooked
        // as absent.
        AddListingMisses(result, manifest, root, entries, options);

        Phase("audit");
        var audit = result.Audit = PatchTreeAudit.Audit(manifest, entries, registered);
        foreach (var member in audit.Absent.Take(MostAbsentTold)) Phase("member-absent", root, member.Path);
        foreach (var member in audit.SizeMismatch)
            Phase("member-size-mismatch", root, member.Path, string.Create(CultureInfo.InvariantCulture, $" expectedBytes={member.Size}"));
        foreach (string path in audit.CaseConflicts) Phase("member-case-conflict", root, path);
        // Files whose names conflict by case are deleted along with the unlisted ones.
        foreach (string path in audit.UnlistedToDelete.Concat(audit.CaseConflicts)) {
            Phase("member-delete-candidate", root, path);
            bool isGone;
            // An answer of false and these two exceptions all count as a failed deletion; other
            // exceptions leave Run.
            try { isGone = deleteFile(path); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { isGone = false; }
            // One failure ends the check before anything is hashed, so Members isn't set by then.
            // Deleted still names the files that went before it.
            if (!isGone) {
                (result.Outcome, result.Detail) = (PatchLayerOutcome.Drop, "delete of an unlisted file failed");
                return;
            }
            result.Deleted.Add(path);
            Phase("member-deleted", root, path);
        }
        if (result.Deleted.Count > 0) {
            // The entries must not name files that are gone when the members are checked. The
            // comparison is ordinal, so deleting "A.lua" leaves an entry "a.lua" in place.
            var deleted = result.Deleted.ToHashSet(StringComparer.Ordinal);
            entries.RemoveAll(entry => deleted.Contains(entry.RelativePath));
        }

        proof?.RetainOnly(manifest);
        Phase("hash-members");
        var members = result.Members = PatchMemberCheck.Check(root, manifest, entries, proof, forceAll, threads);
        foreach (var member in members.Failed) Phase("member-hash-mismatch", root, member.Path);
        foreach (var member in members.Vanished) Phase("member-vanished", root, member.Path);
        // Without MustExist, absent files are counted but not reported as missing. The audit ran
        // after the listing misses were added, so a file found by the second look isn't among
        // them.
        if (options.MustExist is { } mustExist) result.Missing.AddRange(audit.Absent.Where(member => mustExist(member)));
        Judge(result, manifest, audit, members);
    }

    /// <summary>
    /// Looks again, by name, for listed files that the walk didn't return, and adds those found to
    /// the entries. They are also kept in ListingMisses, so that the log shows how often the walk
    /// fell short.
    /// </summary>
    static void AddListingMisses(PatchLayerCheckResult result, PatchManifest manifest, string root, List<TreeEntry> entries, PatchLayerCheckOptions options) {
        var seen = entries.Select(static entry => entry.RelativePath).ToHashSet(StringComparer.Ordinal);
        var unseen = manifest.Members.Select(static member => member.Path).Where(path => !seen.Contains(path)).ToList();
        if (unseen.Count == 0) return;
        foreach (var entry in (options.Confirm ?? PatchTreeAudit.ConfirmMembers)(root, unseen))
            if (entry.Size >= 0 && manifest.Contains(entry.RelativePath) && seen.Add(entry.RelativePath)) {
                entries.Add(entry);
                result.ListingMisses.Add(entry.RelativePath);
            }
        // Makes the order independent of the one in which Confirm answers.
        result.ListingMisses.Sort(StringComparer.Ordinal);
    }

    /// <summary>
    /// CheckFiles calls this last, because it reads Deleted, ListingMisses and Missing from the
    /// result besides the audit and the member check.
    /// </summary>
    static void Judge(PatchLayerCheckResult result, PatchManifest manifest, TreeAuditResult audit, MemberCheckResult members) {
        if (!result.HasConfirmedDefect) {
            result.Outcome = result.Deleted.Count == 0 ? PatchLayerOutcome.Ok : PatchLayerOutcome.OkAfterDelete;
            result.Detail = string.Create(CultureInfo.InvariantCulture, $"members {manifest.Members.Count} present {members.VerifiedPresent.Count}")
                + string.Create(CultureInfo.InvariantCulture, $" hashed {members.Hashed} proof {members.SkippedByProof} absent {members.Absent}")
                + string.Create(CultureInfo.InvariantCulture, $" deleted {result.Deleted.Count} listing-miss {result.ListingMisses.Count}");
            return;
        }
        result.Outcome = PatchLayerOutcome.Repair;
        // Only files that are there with a wrong size or content need deleting. Vanished and
        // missing ones have nothing to delete, and those in a case conflict were deleted by
        // CheckFiles.
        result.ToDeleteForRepair.AddRange(audit.SizeMismatch.Concat(members.Failed).Select(static member => member.Path));
        // The counts always appear, the first names only where there is one. A single file of
        // wrong size gives "size 1 hash 0 vanished 0 case 0 first-size=a.lua listing-miss 0".
        result.Detail = string.Create(CultureInfo.InvariantCulture, $"size {audit.SizeMismatch.Count} hash {members.Failed.Count}")
            + string.Create(CultureInfo.InvariantCulture, $" vanished {members.Vanished.Count} case {audit.CaseConflicts.Count}")
            + First(" first-size=", audit.SizeMismatch.FirstOrDefault()?.Path) + First(" first-hash=", members.Failed.FirstOrDefault()?.Path)
            + First(" first-vanished=", members.Vanished.FirstOrDefault()?.Path) + First(" first-case=", audit.CaseConflicts.FirstOrDefault())
            + string.Create(CultureInfo.InvariantCulture, $" listing-miss {result.ListingMisses.Count}")
            + Missing();

        string Missing() => result.Missing.Count == 0 ? ""
            : string.Create(CultureInfo.InvariantCulture, $" missing {result.Missing.Count} first-missing={result.Missing[0].Path}");
        static string First(string name, string? path) => path == null ? "" : name + path;
    }

    // ---- which version is expected ----

    /// <summary>
    /// By the text of the program's own record. None when there is no layer. A text that can't be read, or is that of another
    /// game, gives a version that no layer has.
    /// </summary>
    public static ExpectedPatchVersion? ExpectedFromVersionText(string? versionText, uint binaryEngine, uint binaryGame) {
        if (versionText == null) return null;
        string text = versionText.Trim();
        bool isVersion = PatchManifestParser.TryParseVersion(text, out uint engine, out uint game, out uint patch);
        // Patch 0 of this very engine and game means no layer. For engine 1 and game 2, a text
        // with patch 7 expects 1, 2 and 7, and an unreadable one expects patch -1. Engine and game
        // are taken from the program even when the text names others; the trimmed text goes along.
        return isVersion && (engine, game, patch) == (binaryEngine, binaryGame, 0u) ? null : new(binaryEngine, binaryGame, isVersion ? patch : -1, text);
    }

    // ---- what the log gets ----

    static void Note(PatchLayerCheckOptions options, string text) => Tell(options.Log ?? LogSink, "[PatchManifest] " + text);

    /// <summary>
    /// Goes to the static sinks only; the Log of the options gets the notes but not the phases.
    /// </summary>
    static void Phase(string name) => Tell(
        PhaseSink ?? LogSink, string.Create(CultureInfo.InvariantCulture, $"[PatchManifest] phase={name} thread={Environment.CurrentManagedThreadId}"));

    // The state of each file costs a look at the disk.
    static void Phase(string name, string root, string path, string more = "") { if (PhaseSink != null) Phase(name + DescribeFile(root, path) + more); }

    static void Tell(Action<string>? sink, string text) {
        try { sink?.Invoke(text); } catch (Exception e) { Trace.TraceError(e.Message); }        // a log that fails must not decide about the layer
    }

    /// <summary>
    /// Keeps an exception on one line: breaks in the message become blanks, and only the first line
    /// of the stack trace is used.
    /// </summary>
    static string Describe(Exception e) =>
        $"{e.GetType().Name}: {Cut(e.Message.Replace('\r', ' ').Replace('\n', ' '))} frame={Cut((e.StackTrace ?? "").Split('\n')[0].Trim())}";

    static string DescribeFile(string root, string path) {
        // Line breaks and tabs in a file name are written as escapes, so that one file stays on
        // one log line.
        string name = path.Replace("\r", "\\r").Replace("\n", "\\n").Replace("\t", "\\t");
        try {
            var file = new FileInfo(Path.Combine(root, path));
            if (!file.Exists) return $" path={name} bytes=absent mtimeUtcTicks=absent";
            // A file that disappears after the Exists test makes Length throw a
            // FileNotFoundException. That is an IOException, so the line then ends in
            // stat=FileNotFoundException and the check goes on.
            return string.Create(CultureInfo.InvariantCulture, $" path={name} bytes={file.Length} mtimeUtcTicks={file.LastWriteTimeUtc.Ticks}");
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return $" path={name} stat={e.GetType().Name}"; }
    }

    static string Cut(string text) => text.Length <= LongestText ? text : text[..LongestText];
}
