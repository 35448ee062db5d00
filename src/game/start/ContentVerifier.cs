using System.Globalization;
using System.Security.Cryptography;
using System.Text;
using Client.Content;
using Engine;

namespace Client.Game;

/// <summary>
/// Checks the installed content on a worker. A check that went well leaves a proof, so that the next start only looks
/// whether the files have changed since.
/// </summary>
public static class ContentVerifier {
    const string Running = "running", Complete = "complete", Failed = "failed";
    const int ShortWaitMs = 250;                        // most checks take less, and then nothing needs to be shown

    static volatile string state = "", decision = "none";
    static volatile StartText trouble = "";
    static int done, all;

    static string ProofFile => Path.Combine(Folders.Private, "content-proof.txt");

    public static string status => state;
    public static string phase => "Verifying game files";
    /// <summary>What is wrong and what the player can do.</summary>
    public static string error => trouble.Shown;
    /// <summary>The same for the log.</summary>
    internal static string fault => trouble.ToString();
    public static int count => Volatile.Read(ref done);
    public static int total => Volatile.Read(ref all);
    public static string decisionLine => decision;

    // Nothing is fetched here: what a server has comes when it is needed.
    public static long downloaded => 0;
    public static long bytes => 0;
    public static string rateText => "";

    /// <summary>Begins to check the files that will be used against the shipped list, which must have this digest.</summary>
    public static void startNative(RecoveryContentRoot root, string treeDigest) {
        var check = ContentVerifier.ahead is { } ahead && ahead.Root == root.PhysicalRoot && ahead.Digest == treeDigest ? ahead.Check : Begin(root, treeDigest);
        ContentVerifier.ahead = null;
        BaseContentHealth.Use(new Checker(treeDigest));
        check.Wait(ShortWaitMs);
    }

    /// <summary>The same beside the start of the program; the next <see cref="startNative"/> takes it over.</summary>
    public static void StartAhead(RecoveryContentRoot root) {
        string digest;
        try { digest = File.ReadAllText(Path.Combine(root.ShippedRoot, ContentTree.DigestFile)).Trim(); }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return; }         // whoever needs it tells
        ahead = (root.PhysicalRoot, digest, Begin(root, digest));
    }
    static (string Root, string Digest, Task Check)? ahead;

    static Task Begin(RecoveryContentRoot root, string treeDigest) {
        (state, trouble, done, all) = (Running, "", 0, 0);
        string proof = ProofFile;
        return Task.Run(() => Check(root, treeDigest, proof));
    }

    sealed class Checker(string treeDigest) : IContentVerifier {
        public string DecisionLine => decision;
        public void InvalidateProof() => File.Delete(ProofFile);
        public void RequestRepair() => InvalidateProof();

        // The check has compared everything with the list of this digest.
        public string Take(string root) => state == Complete ? treeDigest : throw new InvalidOperationException($"{root} isn't checked");
    }

    static void Check(RecoveryContentRoot root, string treeDigest, string proof) {
        try {
            var files = ContentTree.Read(root.ShippedRoot, treeDigest);
            string stamp = StampOf(root, treeDigest, files);
            if (File.Exists(proof) && File.ReadAllText(proof) == stamp) decision = "decision=PROOF";
            else {
                Volatile.Write(ref all, files.Count);
                var bad = FindBad(root, files);
                decision = string.Create(CultureInfo.InvariantCulture, $"decision=FULL files={files.Count} bad={bad.Count}");
                if (bad.Count > 0) {
                    Fail(bad.Count == 1
                        ? new StartText("START_DAMAGED", bad[0])
                        : new StartText("START_DAMAGED_MANY", bad.Count, bad[0]));
                    return;
                }
                // Without the proof, on a full disk for example, the next start takes longer.
                try { File.WriteAllText(proof, stamp); }
                catch (Exception e) when (e is IOException or UnauthorizedAccessException) { Log.Warning($"{proof}: {e.Message}"); }
            }
            state = Complete;
        } catch (Exception e) {                         // on a worker: nobody else would hear of it
            decision = "decision=ERROR reason=" + e.GetType().Name;
            Fail(new StartText("START_UNCHECKED", e.Message.TrimEnd('.')));
        }
    }

    static void Fail(StartText what) {
        trouble = what;
        state = Failed;
    }

    // The largest first, and each taken by whoever is free: a third of all lies in one file. The rest of the start has two processors for itself.
    static List<string> FindBad(RecoveryContentRoot root, List<ContentTree.Entry> files) {
        var isBad = new bool[files.Count];
        int[] order = [.. Enumerable.Range(0, files.Count).OrderByDescending(i => files[i].Size)];
        int next = -1;
        void Work() { while (Interlocked.Increment(ref next) is var k && k < order.Length) isBad[order[k]] = !IsSound(root, files[order[k]]); }
        Task.WaitAll([.. Enumerable.Range(0, Math.Max(1, Environment.ProcessorCount - 2)).Select(_ => Task.Run(Work))]);
        return [.. files.Where((_, i) => isBad[i]).Select(file => root.NameOf(file.Path))];
    }

    static bool IsSound(RecoveryContentRoot root, ContentTree.Entry file) {
        string path = root.PathOf(file.Path);
        Interlocked.Increment(ref done);
        try {
            var found = new FileInfo(path);
            return found.Exists && found.Length == file.Size && ContentTree.DigestOf(path) == file.Digest;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return false; }
    }

    /// <summary>Changes whenever one of the files was written.</summary>
    static string StampOf(RecoveryContentRoot root, string treeDigest, List<ContentTree.Entry> files) {
        var summary = new StringBuilder(treeDigest).Append(root.PhysicalRoot);
        foreach (var file in files) {
            var found = new FileInfo(root.PathOf(file.Path));
            var (length, time) = found.Exists ? (found.Length, found.LastWriteTimeUtc.Ticks) : (-1, 0);
            summary.Append(CultureInfo.InvariantCulture, $"\n{file.Path} {length} {time}");
        }
        return Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(summary.ToString())));
    }
}
