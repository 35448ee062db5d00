using System.Text.RegularExpressions;

namespace ZkNetProbe;

/// <summary>What may be asked of a probe.</summary>
public static partial class NetworkProbeConfig {
    public const int MIN_COUNT = 1, MAX_COUNT = 100, MIN_TIMEOUT = 100, MAX_TIMEOUT = 30000, MIN_MAX_HOPS = 1, MAX_MAX_HOPS = 64,
        MAX_HOST_LENGTH = 255, MAX_CONCURRENT_TASKS = 1, MAX_QUEUE_SIZE = 10;

    // A tool of the system may get the host on its command line.
    const string DANGEROUS_CHARS = ";&|`$()<>\"'\\\n\r";

    [GeneratedRegex(@"^(?:[a-zA-Z0-9](?:[a-zA-Z0-9-]{0,61}[a-zA-Z0-9])?\.)*[a-zA-Z0-9](?:[a-zA-Z0-9-]{0,61}[a-zA-Z0-9])?\z", RegexOptions.IgnoreCase)]
    private static partial Regex VALID_HOSTNAME_REGEX { get; }

    public static bool IsValidHost(string? host) =>
        // An IPv4 address has the same form.
        !string.IsNullOrWhiteSpace(host) && host.Length <= MAX_HOST_LENGTH && !host.AsSpan().ContainsAny(DANGEROUS_CHARS) && VALID_HOSTNAME_REGEX.IsMatch(host);

    public static bool IsValidCount(int count) => count is >= MIN_COUNT and <= MAX_COUNT;
    public static bool IsValidTimeout(int timeout) => timeout is >= MIN_TIMEOUT and <= MAX_TIMEOUT;
    public static bool IsValidMaxHops(int maxHops) => maxHops is >= MIN_MAX_HOPS and <= MAX_MAX_HOPS;

    /// <summary>Without what is dangerous. It may still be no valid host.</summary>
    public static string SanitizeHost(string? host) {
        string safe = string.Concat((host ?? "").Trim().Where(static c => !DANGEROUS_CHARS.Contains(c)));
        return safe.Length > MAX_HOST_LENGTH ? safe[..MAX_HOST_LENGTH] : safe;
    }
}
