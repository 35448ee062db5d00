using Engine.Assets;

namespace Engine.Scenes;

/// <summary>Runs the stages of each frame. The engine's own steps come first in a stage, added ones after them.</summary>
public static class FrameLoop {
    static readonly Listeners<Action>[] own = new Listeners<Action>[(int)FrameStage.EndOfFrame + 1], added = new Listeners<Action>[own.Length];
    static readonly Action[] core = new Action[own.Length];

    static FrameLoop() {
        core[(int)FrameStage.Input] = static () => { };
        core[(int)FrameStage.Requests] = static () => { MainThread.RunPosted(); Log.Deliver(); Asset.ReleaseUnused(); Operation.StepAll(); };
        core[(int)FrameStage.FixedStep] = static () => { Component.Starts.RunOnce(); Component.FixedSteps.Run(); };
        core[(int)FrameStage.Update] = static () => { Component.Starts.RunOnce(); Component.Updates.Run(); };
        core[(int)FrameStage.Routines] = static () => Routine.StepAll(endOfFrame: false);
        core[(int)FrameStage.LateUpdate] = static () => { Component.Starts.RunOnce(); Component.LateUpdates.Run(); };
        core[(int)FrameStage.EndOfFrame] = static () => Routine.StepAll(endOfFrame: true);
    }

    /// <summary>Adds a step to a stage; it runs last, after those added before. One that comes while they run waits for the next time.</summary>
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
        for (int i = 0; i < own.Length; i++) { own[i].Clear(); added[i].Clear(); }
    }

    static void Run(FrameStage stage) {
        core[(int)stage].Tell();
        Run(ref own[(int)stage]);
        Run(ref added[(int)stage]);
    }

    static void Run(ref Listeners<Action> steps) {
        int count = steps.Begin();
        for (int i = 0; i < count; i++) steps.At(i).Tell();
        steps.End();
    }
}
