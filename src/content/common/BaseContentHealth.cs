namespace Client.Content;

/// <summary>Gathers faults of the shipped content, and hands them to whoever checks and repairs it.</summary>
public static class BaseContentHealth {
    static int s_sent;

    /// <summary>Makes the next start check the whole content. The checker sets these three.</summary>
    public static Action? InvalidateProof;
    public static Func<bool>? Repair;
    public static Func<string>? Decision;

    /// <summary>A file that must be there can't be read. The first report takes effect; any thread.</summary>
    public static void ReportBaseReadFailure(string what) {
        AssetLogger.ReleaseLogError("[BaseContent] required base read failed: " + what);
        if (InvalidateProof is not { } invalidate || Interlocked.Exchange(ref s_sent, 1) == 1) return;
        try { invalidate(); } catch (Exception e) {
            Volatile.Write(ref s_sent, 0);              // the next report tries again
            AssetLogger.ReleaseLogError("[BaseContent] invalidateProof failed: " + e.GetType().Name);
        }
    }

    /// <summary>True when somebody will repair it.</summary>
    public static bool RequestRepair() {
        try { return Repair?.Invoke() ?? false; } catch (Exception e) {
            AssetLogger.ReleaseLogError("[BaseContent] requestRepair failed: " + e.GetType().Name);
            return false;
        }
    }

    /// <summary>What the checker found, in one line.</summary>
    public static string DecisionLine() {
        try { return Decision?.Invoke() ?? "decision=UNAVAILABLE reason=NoVerifier"; } catch (Exception e) { return "decision=UNAVAILABLE reason=" + e.GetType().Name; }
    }
}
