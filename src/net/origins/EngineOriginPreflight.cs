using System.Collections;
using System.Globalization;
using System.Text;
using Engine;
using Engine.Net;

namespace Client.Net;

/// <summary>Finds out which of the operator's web services answers, before the first request. That one is used until the program ends.</summary>
public sealed class EngineOriginPreflight {
    const string HealthPath = "/sdk/health", Folder = ".tq5-update", FileName = "last-origin.txt";
    const int RequestTimeout = 8;
    const double HeaderDeadline = 4, TotalDeadline = 8;

    readonly string[] candidates;
    string? selected;
    bool complete, selecting;

    public EngineOriginPreflight(string region, string primaryOrigin) {
        _ = new SealedLoginSession(region, primaryOrigin);
        candidates = CompiledOrigins(region, primaryOrigin);
    }

    /// <summary>All places of the service, the usual one first.</summary>
    public static string[] CompiledOrigins(string region, string primaryOrigin) => region == "na"
        ? DeploymentOrigins.Web : throw new ArgumentException("Invalid region", nameof(region));

    /// <summary>The chosen one; the usual one until there is any.</summary>
    public string CurrentOrigin => selected ?? candidates[0];

    /// <summary>Chooses, then runs the steps. Several may wait for one choice.</summary>
    public IEnumerator Wrap(IEnumerator legacy, Action<string>? withOrigin = null, Action? failed = null) {
        ArgumentNullException.ThrowIfNull(legacy);
        return SelectThenLogin(legacy, withOrigin);
    }

    IEnumerator SelectThenLogin(IEnumerator legacy, Action<string>? withOrigin) {
        try {
            var choice = Select();
            try {
                while (Advance(choice)) yield return choice.Current;
            } finally { (choice as IDisposable)?.Dispose(); }
            withOrigin.Tell(CurrentOrigin);
            while (legacy.MoveNext()) yield return legacy.Current;
        } finally { (legacy as IDisposable)?.Dispose(); }
    }

    bool Advance(IEnumerator choice) {
        try { return choice.MoveNext(); } catch (Exception e) {
            Log.Exception(e);
            Commit(0, true);
            return false;
        }
    }

    /// <summary>Asks one after the other for its health. When none answers, the usual one is taken for now, and a later request asks again.</summary>
    public IEnumerator Select() {
        if (complete) yield break;
        if (selecting) {
            while (selecting) yield return null;
            yield break;
        }
        selecting = true;
        bool hasChosen = false;
        try {
            for (int i = 0; i < candidates.Length && !hasChosen; i++) {
                double start = Time.Real;
                long status = 0;
                string outcome = "http";
                using (var request = new WebRequest(candidates[i] + HealthPath) { RedirectLimit = 0, TimeoutSeconds = RequestTimeout }) {
                    if (!TrySend(request)) outcome = "transport_exception";
                    while (!request.IsDone && outcome == "http") {
                        double passed = Time.Real - start;
                        if (passed >= TotalDeadline) outcome = "total_deadline";
                        else if (passed >= HeaderDeadline && request.Status < 1) outcome = "header_deadline";
                        else yield return null;
                    }
                    if (outcome == "http") status = request.Status;
                }
                LogCandidate(i, status, Time.Real - start, outcome);
                if (status is < 200 or >= 300) continue;
                Commit(i, false);
                hasChosen = true;
            }
        } finally {
            if (!hasChosen) Commit(0, true);
            selecting = false;
        }
    }

    static bool TrySend(WebRequest request) {
        try {
            request.Send();
            return true;
        } catch (Exception e) {
            Log.Exception(e);
            return false;
        }
    }

    void Commit(int index, bool failOpen) {
        if (complete) return;
        (selected, complete) = (candidates[index], !failOpen);
        Log.Info($"TQ5_ORIGIN selected=host#{index + 1} fail_open={(failOpen ? 1 : 0)}");
        try { Keep(candidates[index]); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Info($"The chosen web service isn't noted: {e.Message}");
        }
    }

    // Never through a link: it could lead out of the player's folder.
    static void Keep(string origin) {
        for (var at = new DirectoryInfo(Folders.Persistent); at != null; at = at.Parent) if (IsLink(at)) return;
        var folder = new DirectoryInfo(Path.Combine(Folders.Persistent, Folder));
        if (IsLink(folder)) return;
        folder.Create();
        var file = new FileInfo(Path.Combine(folder.FullName, FileName));
        if (!IsLink(file)) File.WriteAllText(file.FullName, origin + "\n", new UTF8Encoding(false));
    }

    static bool IsLink(FileSystemInfo place) => place.Exists && (place.Attributes & FileAttributes.ReparsePoint) != 0;

    static void LogCandidate(int index, long status, double seconds, string outcome) =>
        Log.Info(string.Create(CultureInfo.InvariantCulture,
            $"TQ5_ORIGIN host#{index + 1} status={status} ms={Math.Max(0, (long)(seconds * 1000))} outcome={outcome}"));

    /// <summary>Puts "host#1" and so on in place of the operator's hosts.</summary>
    public string? RedactDiagnostic(string? text) {
        for (int i = 0; i < candidates.Length && !string.IsNullOrEmpty(text); i++) text = Redact(text, candidates[i]["https://".Length..], $"host#{i + 1}");
        return text;
    }

    static string Redact(string text, string host, string name) {
        const string scheme = "https://";
        StringBuilder? changed = null;
        int kept = 0;
        int Next(int from) => text.IndexOf(host, from, StringComparison.OrdinalIgnoreCase);
        for (int at = Next(0); at >= 0; at = Next(at + host.Length)) {
            int end = at + host.Length;
            bool hasScheme = at - kept >= scheme.Length && text.AsSpan(at - scheme.Length, scheme.Length).Equals(scheme, StringComparison.OrdinalIgnoreCase);
            bool begins = hasScheme || at == 0 || !IsHostCharacter(text[at - 1]);
            bool ends = end == text.Length || !IsHostCharacter(text[end]) || text[end] == '.' && (end + 1 == text.Length || !IsHostCharacter(text[end + 1]));
            if (!begins || !ends) continue;
            (changed ??= new()).Append(text, kept, at - kept - (hasScheme ? scheme.Length : 0)).Append(name);
            kept = end;
        }
        return changed == null ? text : changed.Append(text, kept, text.Length - kept).ToString();
    }

    static bool IsHostCharacter(char c) => char.IsAsciiLetterOrDigit(c) || c is '-' or '.' or '_';
}
