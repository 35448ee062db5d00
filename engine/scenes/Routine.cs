using System.Collections;

namespace Engine.Scenes;

/// <summary>A coroutine: an enumerator that the engine steps, frame by frame. Yield it to wait for its end.</summary>
public sealed class Routine : Wait {
    const int MostParts = 100;                          // begun in one step

    static readonly List<Routine> all = [];
    static long lastNumber;

    readonly Component owner;
    readonly Stack<IEnumerator> levels = new();
    Wait? wait;
    double gameStart, realStart;
    int lastFrame;
    bool stepping;
    long number;
    Routine? before, after;                             // of the same owner, in the order they were started

    Routine(Component owner) => this.owner = owner;

    /// <summary>True until its last step.</summary>
    public bool IsRunning {
        get;
        private set {
            if (field == value) return;
            field = value;
            if (value) Join(); else Part();
        }
    }

    /// <summary>What ended it, if an error did.</summary>
    public Exception? Error { get; private set; }

    /// <inheritdoc/>
    public override bool IsOver(double gameTime, double realTime) => !IsRunning;

    /// <summary>Ends it. Its clean-up blocks run, inner ones first; one that stops itself still runs to its next yield.</summary>
    public void Stop() {
        if (!IsRunning) return;
        IsRunning = false;
        if (!stepping) CleanUp();
    }

    internal static Routine Start(Component owner, IEnumerator steps) {
        MainThread.Check();
        if (owner.IsGone) throw new InvalidOperationException("A destroyed component can't start a routine");
        var routine = new Routine(owner);
        if (!owner.SceneObject.IsLive) {
            Log.Warning($"{owner.GetType().Name} can't start a routine: its object isn't active", owner);
            return routine;
        }
        routine.IsRunning = true;
        routine.levels.Push(steps);
        all.Add(routine);
        routine.Step();
        return routine;
    }

    internal static void StopAll(Component owner) {
        long last = lastNumber;                         // a clean-up may start another one, which stays
        while (owner.FirstRoutine is { } r && r.number <= last) r.Stop();
    }

    void Join() {
        number = ++lastNumber;
        before = owner.LastRoutine;
        if (before == null) owner.FirstRoutine = this; else before.after = this;
        owner.LastRoutine = this;
    }

    void Part() {
        if (before == null) owner.FirstRoutine = after; else before.after = after;
        if (after == null) owner.LastRoutine = before; else after.before = before;
        before = after = null;
    }

    /// <summary>One round of all routines, or of those alone that wait for the end of the frame.</summary>
    internal static void StepAll(bool endOfFrame) {
        int count = all.Count;                          // what starts meanwhile has had its first step
        for (int i = 0; i < count; i++) {
            var r = all[i];
            if (!r.IsRunning || (r.wait == EndOfFrame) != endOfFrame) continue;
            if (!endOfFrame && r.lastFrame == Time.Frame) continue;
            if (r.wait is { } w) {
                bool over;
                try { over = w.IsOver(Time.Game - r.gameStart, Time.RealAtFrameStart - r.realStart); } catch (Exception e) { r.Fail(e); r.CleanUp(); continue; }
                if (!over) continue;
            }
            r.Step();
        }
        if (endOfFrame) all.RemoveAll(static r => !r.IsRunning);
    }

    internal static void Forget() {
        for (int i = 0; i < all.Count; i++) all[i].Stop();
        all.Clear();
    }

    void Step() {
        stepping = true;
        lastFrame = Time.Frame;
        wait = null;
        int parts = 0;
        try {
            while (IsRunning) {
                var top = levels.Peek();
                if (!top.MoveNext()) {
                    levels.Pop();
                    (top as IDisposable)?.Dispose();
                    if (levels.Count == 0) IsRunning = false;
                    continue;                           // the outer one goes on in the same step
                }
                if (top.Current is IEnumerator inner) {
                    levels.Push(inner);
                    if (++parts < MostParts) continue;
                    break;                              // an endless loop over parts that end at once: on with the next frame
                }
                wait = top.Current as Wait;
                (gameStart, realStart) = (Time.Game, Time.RealAtFrameStart);
                break;
            }
        } catch (Exception e) { Fail(e); }
        stepping = false;
        if (!IsRunning) CleanUp();
    }

    void Fail(Exception e) {
        Error = e;
        IsRunning = false;
        Log.Exception(e, owner);
    }

    void CleanUp() {
        while (levels.TryPop(out var level))
            try { (level as IDisposable)?.Dispose(); } catch (Exception e) { Log.Exception(e, owner); }
    }
}
