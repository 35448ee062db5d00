using Engine.Scenes;

namespace Engine.Motion;

/// <summary>What a name in a timeline stands for in this scene.</summary>
[Stored]
public sealed partial class TimelineTarget {
    /// <summary>That of a track, or one that clips use.</summary>
    public string Name = "";
    /// <summary>An object, a component or an asset.</summary>
    public EngineObject? Target;
}

/// <summary>Plays a timeline on objects of its scene.</summary>
public sealed partial class TimelineDirector : Component, IRenewed {
    enum Command { Play, Pause, Resume, Stop }

    readonly List<Command> waiting = [];                // given in a step: they act when the steps of the frame are done
    TimelineRun? run;
    double time;
    bool isNew, isStepping, isCut, hasJumped;
    bool isAtEnd;                                       // it has run out: the next run begins anew, however long it is

    /// <summary>Another one counts from the next run on.</summary>
    [Stored] public Timeline? Timeline { get; set; }
    /// <summary>Looked at in the first Animation stage after enabling, so that whoever activates it can still clear it.</summary>
    [Stored] public bool PlayOnEnable { get; set; } = true;
    /// <summary>What the names in the timeline stand for. It may change while it plays.</summary>
    [Stored] public List<TimelineTarget> Targets { get; set; } = [];

    /// <summary>What a name stands for; none when nothing is set or it was destroyed.</summary>
    public EngineObject? GetTarget(string name) {
        int place = 0;
        return FindTarget(name, ref place);
    }

    /// <summary>Sets what a name stands for.</summary>
    public void SetTarget(string name, EngineObject? target) {
        MainThread.Check();
        if (Targets.Find(t => t.Name == name) is { } known) known.Target = target;
        else Targets.Add(new() { Name = name, Target = target });
    }

    /// <summary>Seconds. At the end it stays at the duration. Setting it is a jump: no marker in between is told.</summary>
    public double Time {
        get => time;
        set {
            MainThread.Check();
            double wanted = double.IsNaN(value) ? 0 : Math.Clamp(value, 0, run?.Duration ?? double.MaxValue);
            if (wanted != time) (time, hasJumped) = (wanted, true);
            isAtEnd = false;
        }
    }

    /// <summary>Seconds of the timeline, 0 without one.</summary>
    public double Duration => run?.Duration ?? (Timeline.Alive() ? Timeline.Duration : 0);
    /// <summary>How fast its time runs; 0 holds the picture.</summary>
    public float Speed { get; set => field = Calc.Finite(value, field); } = 1;
    /// <summary>For tracks that wait for something: the time stands still, whatever its speed is and whoever pauses it meanwhile. No run begins so.</summary>
    public bool IsHeld { get; set; }
    /// <summary>From <see cref="Play"/> to the end, but not while paused.</summary>
    public bool IsPlaying => run != null && !IsPaused;
    /// <summary>A run was begun, and stands still.</summary>
    internal bool IsPaused { get; private set; }
    /// <summary>The moment from which the present frame has moved on.</summary>
    internal double StepFrom { get; private set; }

    /// <summary>Begins a run at <see cref="Time"/>, or at 0 when that is the end. Goes on after a pause.</summary>
    public void Play() => Do(Command.Play);
    /// <summary>Holds everything as it is.</summary>
    public void Pause() => Do(Command.Pause);
    /// <summary>Goes on after a pause, and else does nothing.</summary>
    public void Resume() => Do(Command.Resume);
    /// <summary>Ends the run. What the tracks have changed stays as it is.</summary>
    public void Stop() => Do(Command.Stop);

    /// <summary>Exactly once for each run, when everything is over.</summary>
    public event Action<TimelineDirector>? Stopped;

    /// <summary>In the Animation stage.</summary>
    internal void Step(float gameDelta, float realDelta) {
        if (isNew) {
            isNew = false;
            if (PlayOnEnable && run == null) Play();
        }
        var stepped = run;
        if (stepped != null) {
            isStepping = true;
            if (IsPaused) stepped.Hold();
            else {
                bool jumped = hasJumped;
                float speed = IsHeld ? 0 : Speed;
                (StepFrom, hasJumped) = (time, false);
                time = Math.Clamp(time + (double)gameDelta * speed, 0, stepped.Duration);
                stepped.Step(StepFrom, time, jumped, realDelta * speed);
            }
            EndSteps();
        }
        for (int left = waiting.Count; left > 0 && waiting.Count > 0; left--) {         // what these lead to waits for the next frame
            var command = waiting[0];
            waiting.RemoveAt(0);
            Do(command);
        }
        if (stepped != null && run == stepped && !IsPaused && time >= stepped.Duration) End(rewind: false);
    }

    /// <summary>Looks first where it was the last time.</summary>
    internal EngineObject? FindTarget(string name, ref int place) {
        if (name.Length == 0) return null;
        if ((uint)place >= (uint)Targets.Count || Targets[place].Name != name) {
            for (place = 0; place < Targets.Count && Targets[place].Name != name; place++) { }
            if (place == Targets.Count) return null;
        }
        var target = Targets[place].Target;
        return target.Alive() ? target : null;
    }

    void IRenewed.Renew() {
        if (!isStepping) End(rewind: true);
        (Speed, IsHeld, time, hasJumped, Stopped) = (1, false, 0, false, null);
    }

    /// <inheritdoc/>
    protected override void OnEnabled() {
        isNew = true;
        MotionPart.Directors.Add(this);
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        MotionPart.Directors.Remove(this);
        waiting.Clear();
        if (isStepping) isCut = true; else End(rewind: true);
    }

    void Do(Command command) {
        MainThread.Check();
        if (isStepping) { waiting.Add(command); return; }
        switch (command) {
            case Command.Play when run == null: Begin(); break;
            case Command.Play or Command.Resume when run != null && IsPaused:
                IsPaused = false;
                isStepping = true;
                run.Resume();
                EndSteps();
                break;
            case Command.Pause when run != null && !IsPaused:
                IsPaused = true;
                isStepping = true;
                run.Pause();
                EndSteps();
                break;
            case Command.Stop: End(rewind: true); break;
        }
    }

    void Begin() {
        if (!EnabledInTree) { Log.Warning($"The timeline of \"{Name}\" can't play while its director is disabled", this); return; }
        if (!Timeline.Alive()) { Log.Warning($"\"{Name}\" has no timeline to play", this); return; }
        isStepping = true;
        run = new(this, Timeline);
        if (isAtEnd || time >= run.Duration) time = 0;
        (hasJumped, isAtEnd) = (true, false);
        run.Start();
        EndSteps();
    }

    // A callback may have disabled the director.
    void EndSteps() {
        isStepping = false;
        if (isCut) End(rewind: true);
    }

    void End(bool rewind) {
        if (run != null) {
            (IsPaused, isStepping) = (false, true);
            run.End();
        }
        if (rewind) time = 0;
        isAtEnd = !rewind;
        bool ended = run != null;
        (run, isStepping, isCut, IsHeld) = (null, false, false, false);
        if (ended) Stopped.Tell(this);
    }
}
