using System.Collections;
using Engine;
using Engine.Net;

namespace Client.Net;

/// <summary>The one session of a run that knows where the operator's services are.</summary>
public static class SealedFallbackRuntime {
    static readonly PerRun<SealedRuntimeSession?> session = new();
    static readonly Lock initializationLock = new();

    static SealedRuntimeSession? Present => session.Value;
    static SealedRuntimeSession Session => Present ?? throw new InvalidOperationException("Session routing is not initialized");

    /// <summary>Later calls change nothing.</summary>
    public static void Initialize(string region, string primaryOrigin, IEnumerable<string> imageOrigins) {
        lock (initializationLock) session.Value ??= new(region, primaryOrigin, imageOrigins);
    }

    public static string? RewriteUrl(string? url) => Session.RewriteUrl(url);
    public static string? NormalizeForGuard(string? url) => Session.NormalizeForGuard(url);
    public static string? NormalizeForGuard(string? url, string legacyOrigin) => Session.NormalizeForGuard(url, legacyOrigin);
    public static IEnumerator WrapLogin(IEnumerator legacy, Action<string>? withOrigin = null, Action? failed = null) =>
        Session.WrapLogin(legacy, withOrigin, failed);
    public static void ConfigureLoginRequest(WebRequest request) => Session.ConfigureLoginRequest(request);
    public static string EnsureOrigin() => Session.EnsureOrigin();

    /// <summary>Without the operator's hosts, for the log.</summary>
    public static string? RedactDiagnostic(string? text) => Present == null ? text : Present.RedactDiagnostic(text);

    /// <summary>The same for each text among these; a copy when anything changes.</summary>
    public static object?[]? RedactDiagnosticArguments(object?[]? arguments) {
        var changed = arguments;
        for (int i = 0; i < arguments?.Length; i++) {
            if (arguments[i] is not string text || RedactDiagnostic(text) is var redacted && ReferenceEquals(text, redacted)) continue;
            if (changed == arguments) changed = [.. arguments];
            changed![i] = redacted;
        }
        return changed;
    }
}
