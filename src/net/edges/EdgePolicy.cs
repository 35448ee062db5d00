using System.Globalization;

namespace TQ5.EdgeGuard;

/// <summary>Decides about endpoints by a signed list, or by the built-in one until there is any. Any thread.</summary>
public sealed class EdgePolicy {
    readonly EdgeSetVerifier? verifier;
    readonly HashSet<string> baseline;
    volatile EdgeSet? active;
    int refused, admitted, observed;

    public EdgePolicy(EdgeSetVerifier? verifier, IEnumerable<string>? baselineDigests, EdgeMode baselineMode = EdgeMode.Enforce) {
        this.verifier = verifier;
        baseline = new((baselineDigests ?? []).Where(EdgeDigest.IsDigest), StringComparer.Ordinal);
        BaselineMode = baselineMode == EdgeMode.Observe ? EdgeMode.Observe : EdgeMode.Enforce;
    }

    public int BaselineCount => baseline.Count;
    public EdgeMode BaselineMode { get; }

    /// <summary>0 while no signed list is installed.</summary>
    public long ActiveVersion => active?.Version ?? 0;

    public EdgeMode Mode => ModeOf(active);
    public bool ObservingNow => Mode == EdgeMode.Observe;
    public int Refused => Volatile.Read(ref refused);
    public int Admitted => Volatile.Read(ref admitted);
    public int Observed => Volatile.Read(ref observed);

    /// <summary>Takes the place of the present list when it is signed and newer; else it says why not.</summary>
    public bool Install(byte[]? document, byte[]? signature, long versionFloor, DateTime utcNow, out string? reason) {
        if (verifier == null) {
            reason = "no_verifier";
            return false;
        }
        if (verifier.Verify(document, signature, versionFloor, utcNow, out reason) is not { } set) return false;
        lock (baseline) {
            if (active is { } present && present.Version >= set.Version) reason = "stale";
            else active = set;
        }
        return reason == null;
    }

    /// <summary>Whether a connection may be made.</summary>
    public bool Admit(string? ip, int port) => Decide(EdgeDigest.Of(ip, port));

    /// <summary>The same for an address, a colon and a port.</summary>
    public bool AdmitEndpoint(string? endpoint) => Decide(EdgeDigest.TrySplit(endpoint, out string? ip, out int port) ? EdgeDigest.Of(ip, port) : null);

    /// <summary>Drops what is refused, as long as something is left to try.</summary>
    public string[]? Filter(string[]? endpoints) {
        var set = active;
        if (endpoints is not { Length: > 0 } || ModeOf(set) == EdgeMode.Observe) return endpoints;
        string[] kept = [.. endpoints.Where(e => EdgeDigest.TrySplit(e, out string? ip, out int port) && IsListed(set, EdgeDigest.Of(ip, port)))];
        return kept.Length == 0 || kept.Length == endpoints.Length ? endpoints : kept;
    }

    /// <summary>For the log.</summary>
    public string Describe() {
        var set = active;
        string source = set == null ? "baseline" : "signed", mode = ModeOf(set) == EdgeMode.Observe ? "observe" : "enforce";
        return string.Create(CultureInfo.InvariantCulture, $"TQ5_EDGE source={source} version={set?.Version ?? 0} mode={mode}")
            + string.Create(CultureInfo.InvariantCulture, $" edges={set?.Count ?? baseline.Count} admitted={Admitted} refused={Refused} observed={Observed}");
    }

    bool Decide(string? digest) {
        var set = active;
        if (IsListed(set, digest)) {
            Interlocked.Increment(ref admitted);
            return true;
        }
        bool isOpen = ModeOf(set) == EdgeMode.Observe;
        Interlocked.Increment(ref isOpen ? ref observed : ref refused);
        return isOpen;
    }

    EdgeMode ModeOf(EdgeSet? set) => set?.Mode ?? BaselineMode;

    bool IsListed(EdgeSet? set, string? digest) => digest != null && (set?.Contains(digest) ?? baseline.Contains(digest));
}
