/*
 * Installs a signed document into Guard from two sources, a private folder and a web feed, and
 * logs how each attempt ended. Configure hands over the key and tries the kept pair; Before then
 * puts one download in front of the steps it is given, and what Guard accepts is written back to
 * the folder for the next run. Configure must come first, since Before returns its steps unchanged
 * without it. Failures to download or to write are logged and do not keep the given steps from
 * running.
 */
using System.Collections;
using System.Globalization;
using System.Text;
using Client.Content;
using Engine;
using Engine.Net;
using TQ5.EdgeGuard;

namespace Client.Net;

/// <summary>Brings the signed list of game servers: first what an earlier run kept, then, once a run, the newest one.</summary>
public static class EdgeSetBootstrap {
    public const string
        DocumentName = "edge-set.txt", SignatureName = "edge-set.sig", FloorName = "edge-set.floor", FeedPath = "/android/rodavadezov2689684/na/";
    const string FolderName = "tq5-edge";
    const double RefreshBudgetSeconds = 4;

    static readonly PerRun<Run> present = new(static () => new());

    sealed class Run {
        public string FrontOrigin = "";
        public bool IsConfigured, HasRefreshed;
    }

    static Run Present => present.Value;

    public static void Configure(OriginsTrust? trust, string frontOrigin) {
        var run = Present;
        // Only the first call in a run counts; later ones change neither key nor origin.
        if (run.IsConfigured) return;
        (run.IsConfigured, run.FrontOrigin) = (true, frontOrigin);
        bool hasKey = trust != null && Guard.Configure(trust.Region, trust.KeyId, trust.SpkiBase64);
        Note($"configure key={(hasKey ? "ok" : "rejected")} cache={(hasKey ? TakeKept() : "none")}");
    }

    static string TakeKept() {
        try {
            string folder = PrivateDirectory();
            var (document, signature) = (new FileInfo(Path.Combine(folder, DocumentName)), new FileInfo(Path.Combine(folder, SignatureName)));
            // Sizes are checked before anything is read, so an oversized file never gets into
            // memory.
            if (!document.Exists || document.Length > EdgeSetVerifier.MaxDocumentBytes) return "none";
            if (!signature.Exists || signature.Length != EdgeSetVerifier.SignatureBytes) return "none";
            return Guard.Install(File.ReadAllBytes(document.FullName), File.ReadAllBytes(signature.FullName), ReadFloor(folder), out string? reason)
                ? "ok" : $"rejected:{reason}";
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return "unreadable"; }
    }

    /// <summary>The same steps; the first ones of a run wait until the list is up to date.</summary>
    public static IEnumerator Before(IEnumerator legacy) {
        ArgumentNullException.ThrowIfNull(legacy);
        var run = Present;
        if (run.HasRefreshed || !run.IsConfigured || run.FrontOrigin.Length == 0) return legacy;
        // Set here and not when the download ends, so a second call in the meantime gets its steps
        // back without a download of its own.
        run.HasRefreshed = true;
        return RefreshThen(legacy, run.FrontOrigin);
    }

    static IEnumerator RefreshThen(IEnumerator legacy, string front) {
        try {
            var refresh = Refresh(front);
            try {
                while (Advance(refresh)) yield return refresh.Current;
            } finally { (refresh as IDisposable)?.Dispose(); }
            while (legacy.MoveNext()) yield return legacy.Current;
        } finally { (legacy as IDisposable)?.Dispose(); }
    }

    /// <summary>
    /// An iterator can't yield inside a try that has a catch, so each step is caught here. False
    /// ends the refresh, and the given steps follow.
    /// </summary>
    static bool Advance(IEnumerator refresh) {
        try { return refresh.MoveNext(); } catch (Exception e) {
            Log.Exception(e);
            Note("refresh=exception");
            return false;
        }
    }

    static IEnumerator Refresh(string front) {
        // Both downloads share this start: if the document takes 3 of the 4 seconds, the signature
        // has 1 left.
        double start = Time.Real;
        string outcome = "http";
        var bodies = new List<byte[]>();
        foreach (string name in (string[])[DocumentName, SignatureName]) {
            using var request = new WebRequest(front + FeedPath + name) { RedirectLimit = 0, TimeoutSeconds = (int)RefreshBudgetSeconds };
            request.SetHeader("Cache-Control", "no-cache");
            request.Send();
            while (!request.IsDone && Time.Real - start < RefreshBudgetSeconds) yield return null;
            if (!request.IsDone || request.TimedOut) { outcome = "deadline"; break; }
            if (!request.Succeeded || request.Status != 200) { outcome = $"http_{request.Status}"; break; }
            bodies.Add(request.Bytes!);
        }
        // After a break fewer than two bodies are there, and the outcome set at the break stands.
        if (bodies.Count == 2) outcome = Take(bodies[0], bodies[1]);
        Note($"refresh={outcome}");
    }

    static string Take(byte[] document, byte[] signature) {
        if (document.Length > EdgeSetVerifier.MaxDocumentBytes || signature.Length != EdgeSetVerifier.SignatureBytes) return "rejected:size";
        string? folder = null;
        // Without a folder the list is still installed for this run, with a floor of 1, but not
        // kept.
        try { folder = PrivateDirectory(); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Warning($"The list of game servers can't be kept: {e.Message}");
        }
        if (!Guard.Install(document, signature, folder == null ? 1 : ReadFloor(folder), out string? reason))
            return reason == "stale" ? "current" : $"rejected:{reason}";
        if (folder == null) return "ok_not_cached";
        try {
            // The floor comes last, so it rises only once document and signature are both written.
            // If a write fails, the list stays installed for this run.
            PrivateFiles.Write(Path.Combine(FolderName, DocumentName), document);
            PrivateFiles.Write(Path.Combine(FolderName, SignatureName), signature);
            PrivateFiles.Write(Path.Combine(FolderName, FloorName), Encoding.ASCII.GetBytes(Guard.ActiveVersion.ToString(CultureInfo.InvariantCulture)));
            return "ok";
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return "ok_not_cached"; }
    }

    // The newest version that was ever taken: older ones with a right signature are refused.
    internal static long ReadFloor(string folder) {
        try {
            string text = File.ReadAllText(Path.Combine(folder, FloorName)).Trim();
            // Fewer than 16 characters always fit a long. "42" gives 42, while "0", "-5", an empty
            // text or a missing file give 1.
            return text.Length < 16 && long.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out long floor) ? Math.Max(1, floor) : 1;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) { return 1; }
    }

    static string PrivateDirectory() => Directory.CreateDirectory(Path.Combine(Folders.Private, FolderName)).FullName;

    /// <summary>How the guard stands, into the log.</summary>
    public static void LogState() => Note("state");

    static void Note(string text) => Log.Info($"TQ5_EDGE {text} | {Guard.Describe()}");
}
