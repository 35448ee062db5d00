using Engine;
using Engine.Scenes;

namespace Client.Content;

/// <summary>Tells whoever checks the content that a file of it can't be read, and asks for repairs. Any thread reports; the main thread passes it on.</summary>
public static class BaseContentHealth {
    static int s_pending, s_sent;
    static IContentVerifier? verifier;

    /// <summary>Once at the start of the program, on the main thread.</summary>
    public static void Install() => FrameLoop.Add(FrameStage.BeforeRender, Pump);

    /// <summary>From now on this one hears of faults; those from before its check are settled by it.</summary>
    public static void Use(IContentVerifier verifier) => (BaseContentHealth.verifier, s_pending, s_sent) = (verifier, 0, 0);

    /// <summary>A file that must be there can't be read: the next start checks everything. The first report takes effect.</summary>
    public static void ReportBaseReadFailure(string what) {
        AssetLogger.ReleaseLogError("[BaseContent] required base read failed: " + what);
        if (Volatile.Read(ref s_sent) == 1) return;
        Interlocked.Exchange(ref s_pending, 1);
        if (MainThread.IsCurrent) Pump();
    }

    /// <summary>Passes a report on; one that fails is tried again in the next frame. While nobody checks the content it waits.</summary>
    public static void Pump() {
        if (verifier == null || Interlocked.Exchange(ref s_pending, 0) == 0) return;
        try {
            Checker.InvalidateProof();
            Interlocked.Exchange(ref s_sent, 1);
        } catch (Exception e) {
            Interlocked.Exchange(ref s_pending, 1);
            AssetLogger.ReleaseLogError("[BaseContent] invalidateProof failed: " + e.GetType().Name);
        }
    }

    /// <summary>True when somebody will repair it.</summary>
    public static bool RequestRepair() {
        try {
            Checker.RequestRepair();
            return true;
        } catch (Exception e) {
            AssetLogger.ReleaseLogError("[BaseContent] requestRepair failed: " + e.GetType().Name);
            return false;
        }
    }

    /// <summary>What the checker found, in one line.</summary>
    public static string DecisionLine() {
        try { return Checker.DecisionLine; } catch (Exception e) { return "decision=UNAVAILABLE reason=" + e.GetType().Name; }
    }

    /// <summary>The digest of a content root that was checked.</summary>
    public static string Take(string root) => Checker.Take(root);

    static IContentVerifier Checker => verifier ?? throw new InvalidOperationException("nobody checks the content");
}
