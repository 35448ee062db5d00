/*
 * Sorts the members of a patch list into absent, already proven and still to be hashed, and
 * reports which hold the listed content. Check sorts on the calling thread, then starts a few
 * threads that take members from one shared index and judge each with IsRight. The threads share
 * the result lists, each under its own lock, and the proof, which IsRight updates for later
 * checks.
 */
using System.Globalization;

namespace Tq5.Security;

/// <summary>Hashes the files of a patch layer, except for bundles that a proof covers.</summary>
public static class PatchMemberCheck {
    const int MaxThreads = 8;

    /// <summary>Blocks until all is done. The proof learns what was found right.</summary>
    public static MemberCheckResult Check(
        string root, PatchManifest manifest, IEnumerable<TreeEntry> onDisk, VerificationProof? proof, bool forceAll, int threads) {
        var result = new MemberCheckResult();
        var entries = new Dictionary<string, TreeEntry>(StringComparer.Ordinal);
        foreach (var entry in onDisk) entries[entry.RelativePath] = entry;
        var work = new List<PatchManifestMember>();
        foreach (var member in manifest.Members) {
            if (!entries.TryGetValue(member.Path, out var entry)) {
                result.Absent++;
                // Absence alone is no failure: only a member that the proof knows with the same
                // digest counts as vanished.
                if (proof?.Knows(member) == true) result.Vanished.Add(member);
            } else if (forceAll || PatchPathRules.IsCodeKind(member.Path) || proof?.Covers(member, entry) != true) work.Add(member);
            else result.VerifiedPresent.Add(member.Path);
        }
        (result.SkippedByProof, result.Hashed) = (result.VerifiedPresent.Count, work.Count);
        if (work.Count == 0) return result;

        // Starts one below the first index, because a thread increments before it reads: the first
        // one gets 0. With 3 members, a thread that gets 3 stops.
        int last = -1;
        var workers = new Thread[Math.Clamp(threads, 1, MaxThreads)];
        for (int i = 0; i < workers.Length; i++) {
            workers[i] = new(Hash) { IsBackground = true, Name = string.Create(CultureInfo.InvariantCulture, $"tq5-patch-verify-{i}") };
            workers[i].Start();
        }
        foreach (var worker in workers) worker.Join();
        // Threads finish in any order, so the failures are sorted to come out the same each time.
        result.Failed.Sort(static (a, b) => string.CompareOrdinal(a.Path, b.Path));
        return result;

        void Hash() {
            while (Interlocked.Increment(ref last) is var index && index < work.Count) {
                var member = work[index];
                if (IsRight(root, member, proof)) lock (result.VerifiedPresent) result.VerifiedPresent.Add(member.Path);
                else lock (result.Failed) result.Failed.Add(member);
            }
        }
    }

    /// <summary>
    /// True when length and digest match the list. If the time moves between the two looks, or the
    /// size differs by then, the file still counts as right, but the proof isn't updated.
    /// </summary>
    static bool IsRight(string root, PatchManifestMember member, VerificationProof? proof) {
        string path = Path.Combine(root, member.Path.Replace('/', Path.DirectorySeparatorChar));
        try {
            var (digest, length) = Sha256Util.HashFile(path);
            if (!member.Matches(digest, length)) return false;
            // Only what holds still is proven: somebody may have written while it was read.
            if (proof != null && PatchTreeAudit.StatEntry(path, member.Path) is { } first && PatchTreeAudit.StatEntry(path, member.Path) is { } second
                && first.MTimeTicks == second.MTimeTicks && first.Size == length) proof.Record(member, first.MTimeTicks);
            return true;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return false; }       // what can't be read isn't used
    }
}
