namespace Engine.Motion;

/// <summary>One animator being posed: what it plays at this moment, and the events on the way.</summary>
sealed class PoseRound {
    /// <summary>A clip at a moment. Higher layers overwrite what they move.</summary>
    public struct Part { public MotionClip Clip; public double Time; public float Weight; public int Layer; }

    readonly List<(Animator Animator, ClipEvent Event)> passed = [];
    Animator animator = null!;
    int calledCount;
    bool isCalling;

    public readonly List<Part> Parts = [];
    public int LastLayer { get; private set; }

    /// <summary>Seconds that have gone by, whatever the speeds.</summary>
    public float Seconds { get; private set; }

    /// <summary>What clips before have moved, and these don't, goes back to its rest. Else it stays.</summary>
    public bool IsWholePose;

    public void Begin(Animator of, float seconds) {
        (animator, Seconds, IsWholePose) = (of, seconds, false);
        Parts.Clear();
        LastLayer = 0;
    }

    public void Add(MotionClip clip, double time, float weight, int layer = 0) {
        Parts.Add(new() { Clip = clip, Time = time, Weight = weight, Layer = layer });
        LastLayer = Math.Max(LastLayer, layer);
    }

    public void Pass(ClipEvent e) => passed.Add((animator, e));

    /// <summary>Calls what was passed. A called method may pose others, which call theirs in turn.</summary>
    public void CallEvents() {
        if (passed.Count == 0) return;
        bool outer = !isCalling;
        isCalling = true;
        while (calledCount < passed.Count) {
            var (who, e) = passed[calledCount++];
            if (who.Alive()) who.Tell(e);
        }
        if (!outer) return;
        passed.Clear();
        (calledCount, isCalling) = (0, false);
    }

    public void Forget() {
        passed.Clear();
        Parts.Clear();
        (calledCount, isCalling, animator) = (0, false, null!);
    }
}
