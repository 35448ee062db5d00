namespace TQ5.EdgeGuard;

/// <summary>Asked before every connection to a game server. Any thread.</summary>
public static class Guard {
    /// <summary>The only key whose lists are taken.</summary>
    public const string NaKeyId = "tq5-origins-na-2026-10";

    public const EdgeMode CompiledBaselineMode = EdgeMode.Observe;

    static readonly Lock gate = new();
    static bool configured;
    static volatile EdgePolicy policy = Unarmed();

    /// <summary>Digest of that key, in hexadecimal. It belongs to the deployment, which sets it before <see cref="Configure"/>.</summary>
    public static string NaSpkiSha256 { get; set; } = "";

    /// <summary>From now on signed lists can be installed. False, and nothing changes, when this is not the pinned key.</summary>
    public static bool Configure(string? region, string? keyId, string? spkiBase64) {
        if (region != "na" || keyId != NaKeyId || string.IsNullOrEmpty(spkiBase64)) return false;
        lock (gate) {
            if (configured) return true;
            try {
                policy = new(new(region, keyId, Convert.FromBase64String(spkiBase64), NaSpkiSha256), EdgeBaseline.Digests, CompiledBaselineMode);
                return configured = true;
            } catch (Exception e) {
                Engine.Log.Warning($"The key for lists of game servers isn't taken: {e.Message}");
                return false;
            }
        }
    }

    /// <summary>Takes a signed list, which must be newer than the present one.</summary>
    public static bool Install(byte[]? document, byte[]? signature, long versionFloor, out string? reason) =>
        policy.Install(document, signature, versionFloor, DateTime.UtcNow, out reason);

    /// <summary>Whether a connection may be made.</summary>
    public static bool Admit(string ip, int port) => policy.Admit(ip, port);

    /// <summary>Drops what would be refused from a list of gates, as long as something is left to try.</summary>
    public static string[]? Filter(string[]? endpoints) => policy.Filter(endpoints);

    public static long ActiveVersion => policy.ActiveVersion;
    public static int Refused => policy.Refused;
    public static int Observed => policy.Observed;
    public static EdgeMode Mode => policy.Mode;

    /// <summary>For the log.</summary>
    public static string Describe() => policy.Describe();

    /// <summary>Before the next start in this process.</summary>
    internal static void Forget() {
        lock (gate) (configured, policy, NaSpkiSha256) = (false, Unarmed(), "");
    }

    static EdgePolicy Unarmed() => new(null, EdgeBaseline.Digests, CompiledBaselineMode);
}
