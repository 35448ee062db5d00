using Engine.Assets;

namespace Engine.Scenes;

/// <summary>Runs the stages of each frame. The engine's own steps come first in a stage, added ones after them.</summary>
public static class FrameLoop {
    static readonly List<Action>[] own = Lists(), added = Lists();
    static readonly Action[] core = new Action[(int)FrameStage.EndOfFrame + 1];

    static FrameLoop() {
        core[(int)FrameStage.Input] = static () => { };
        core[(int)FrameStage.Requests] = static () => { MainThread.RunPosted(); Log.Deliver(); Asset.ReleaseUnused(); Operation.StepAll(); };
        core[(int)FrameStage.FixedStep] = static () => { Component.Starts.RunOnce(); Component.FixedSteps.Run(); };
        core[(int)FrameStage.Update] = static () => { Component.Starts.RunOnce(); Component.Updates.Run(); };
        core[(int)FrameStage.Routines] = static () => Routine.StepAll(endOfFrame: false);
        core[(int)FrameStage.LateUpdate] = static () => { Component.Starts.RunOnce(); Component.LateUpdates.Run(); };
        core[(int)FrameStage.EndOfFrame] = static () => Routine.StepAll(endOfFrame: true);
    }

    /// <summary>Adds a step to a stage; it runs last, after those added before.</summary>
    public static void Add(FrameStage stage, Action step) {
        MainThread.Check();
        added[(int)stage].Add(step);
    }

    /// <summary>Takes a step out again.</summary>
    public static void Remove(FrameStage stage, Action step) {
        MainThread.Check();
        added[(int)stage].Remove(step);
    }

    /// <summary>A step of an engine part; parts run in the order they were started.</summary>
    internal static void AddOwn(FrameStage stage, Action step) => own[(int)stage].Add(step);

    internal static void RunFrame() {
        for (var stage = FrameStage.Input; stage <= FrameStage.EndOfFrame; stage++) {
            if (stage == FrameStage.FixedStep) while (Time.TakeFixedStep()) Run(stage);
            else Run(stage);
            if (stage is FrameStage.LateUpdate or FrameStage.EndOfFrame) Life.EndDue();
        }
        if (Time.Frame % 256 == 0) Component.Sweep();
        Pose.ResetLost();
        Native.NativeHeap.EndFrame();
    }

    internal static void Clear() {
        foreach (var steps in own) steps.Clear();
        foreach (var steps in added) steps.Clear();
    }

    static void Run(FrameStage stage) {
        if (core[(int)stage] is { } first) Step(first);
        Run(own[(int)stage]);
        Run(added[(int)stage]);
    }

    static void Run(List<Action> steps) {
        for (int i = 0; i < steps.Count; i++) {
            var step = steps[i];
            Step(step);
            if (i < steps.Count && steps[i] != step) i--;                       // it took itself out, or one before it
        }
    }

    static void Step(Action step) {
        try { step(); } catch (Exception e) { Log.Exception(e); }
    }

    static List<Action>[] Lists() => [.. Enum.GetValues<FrameStage>().Select(_ => new List<Action>())];
}
