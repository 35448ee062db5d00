using System.Diagnostics.CodeAnalysis;

namespace Engine;

/// <summary>Tests whether engine objects are still there, and ends them. All of it also takes none.</summary>
public static class Life {
    static readonly List<(EngineObject Object, double Due)> waiting = [];

    /// <summary>True while the object exists. Test with it whatever you hold for longer than a call; any thread.</summary>
    public static bool Alive([NotNullWhen(true)] this EngineObject? o) => o is { IsGone: false };

    /// <summary>True while the object exists, and nobody has destroyed it in this frame: for whoever hands it on to others.</summary>
    public static bool Stays([NotNullWhen(true)] this EngineObject? o) => o is { IsGone: false, IsLeaving: false };

    /// <summary>Ends the object later in this frame, or after some seconds of game time.</summary>
    public static void Destroy(this EngineObject? o, float afterSeconds = 0) {
        MainThread.Check();
        if (!o.Alive() || o.IsLeaving || Refused(o)) return;
        if (afterSeconds <= 0) o.IsLeaving = true;
        waiting.Add((o, afterSeconds > 0 ? Time.Game + afterSeconds : 0));
    }

    /// <summary>Ends the object inside the call.</summary>
    public static void DestroyNow(this EngineObject? o) {
        MainThread.Check();
        if (o.Alive() && !Refused(o)) o.End();
    }

    /// <summary>Ends everything that is due. What the callbacks destroy in turn goes in the same call, unless that has no end.</summary>
    internal static void EndDue() {
        int seen = 0, kept = 0;
        for (int round = 0; seen < waiting.Count && round < 100; round++)
            for (int end = waiting.Count; seen < end; seen++) {
                var (o, due) = waiting[seen];
                if (o.IsGone || due > Time.Game) continue;
                o.IsLeaving = true;
                Calls.Safely(o.End);
                if (!o.EndsLate) o.IsGone = true;
            }
        for (int i = 0; i < waiting.Count; i++)
            if (i >= seen || !waiting[i].Object.IsGone && !waiting[i].Object.IsLeaving) waiting[kept++] = waiting[i];
        waiting.RemoveRange(kept, waiting.Count - kept);
    }

    internal static void Forget() => waiting.Clear();

    static bool Refused(EngineObject o) {
        if (o.WhyStays is not { } reason) return false;
        Log.Warning(reason, o);
        return true;
    }
}
