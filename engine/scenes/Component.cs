using System.Collections;

namespace Engine.Scenes;

/// <summary>A plain class with callbacks. Whatever acts in a scene is one.</summary>
public abstract class Component : EngineObject {
    static long lastStamp;

    internal static readonly StepList Starts = new(static c => { c.IsStarted = true; c.OnStart(); });
    internal static readonly StepList FixedSteps = new(static c => c.OnFixedStep());
    internal static readonly StepList Updates = new(static c => c.OnUpdate());
    internal static readonly StepList LateUpdates = new(static c => c.OnLateUpdate());
    internal static readonly StepList Guis = new(static c => c.OnGui());
    internal static readonly StepList Pauses = new(static c => c.OnPaused(AppState.IsPaused));
    internal static readonly StepList Focuses = new(static c => c.OnFocused(AppState.HasFocus));
    internal static readonly StepList Quits = new(static c => c.OnQuit());

    internal readonly ComponentKind ClassKind;
    internal bool IsCreated, IsStarted, IsOver;         // over: its last callbacks have begun

    /// <summary>It came to a copy for a pool that was complete.</summary>
    internal bool IsAdded;

    /// <summary>Its running routines, chained in the order they were started.</summary>
    internal Routine? FirstRoutine, LastRoutine;

    /// <summary>A new number whenever it becomes enabled in the tree, 0 while it is not.</summary>
    internal long Stamp;

    SceneObject? sceneObject;
    bool enabled = true;

    /// <summary>Made by <see cref="SceneObject.Add{T}"/>; it has no object yet, so begin in <see cref="OnCreated"/>.</summary>
    protected Component() => ClassKind = ComponentKind.Of(GetType());

    /// <summary>The object that it belongs to.</summary>
    public SceneObject SceneObject => sceneObject ?? throw new InvalidOperationException($"{GetType().Name} has no object yet: begin in OnCreated");

    /// <summary>The transform of its object.</summary>
    public Transform Transform => SceneObject.Transform;

    /// <summary>The name of its object.</summary>
    public override string Name { get => sceneObject?.Name ?? ""; set => SceneObject.Name = value; }

    /// <summary>Its own switch.</summary>
    public bool Enabled {
        get => enabled;
        set {
            MainThread.Check();
            if (enabled == value) return;
            enabled = value;
            if (sceneObject is not { IsLive: true } || IsGone) return;
            if (value) Enable(); else Disable();
        }
    }

    /// <summary>Enabled, on an object that is active in the tree.</summary>
    public bool EnabledInTree => enabled && !IsGone && sceneObject is { ActiveInTree: true };

    /// <summary>Runs the steps of an enumerator over the next frames, the first inside the call.</summary>
    public Routine StartRoutine(IEnumerator steps) => Routine.Start(this, steps);

    /// <summary>Ends all routines of this component.</summary>
    public void StopRoutines() => Routine.StopAll(this);

    /// <summary>Once, when its object is first active in the tree.</summary>
    protected virtual void OnCreated() { }
    /// <summary>It became enabled in the tree.</summary>
    protected virtual void OnEnabled() { }
    /// <summary>Once, before its first step of any kind.</summary>
    protected virtual void OnStart() { }
    /// <summary>For one that is <see cref="IRenewed"/>: its <see cref="OnStart"/> comes once more, for its next user.</summary>
    protected void StartAgain() {
        if (IsStarted && Stamp != 0) Starts.Add(this);
        IsStarted = false;
    }
    /// <summary>Every fixed step of game time.</summary>
    protected virtual void OnFixedStep() { }
    /// <summary>Every frame.</summary>
    protected virtual void OnUpdate() { }
    /// <summary>Every frame, after all updates and animations.</summary>
    protected virtual void OnLateUpdate() { }
    /// <summary>Several passes a frame, for developer panels.</summary>
    protected virtual void OnGui() { }
    /// <summary>It is no longer enabled in the tree.</summary>
    protected virtual void OnDisabled() { }
    /// <summary>Once, only if <see cref="OnCreated"/> ran.</summary>
    protected virtual void OnDestroyed() { }
    /// <summary>Its object has another parent.</summary>
    protected virtual void OnParentChanged() { }
    /// <summary>A direct child came, went or moved.</summary>
    protected virtual void OnChildrenChanged() { }
    /// <summary>The program was paused, or goes on.</summary>
    protected virtual void OnPaused(bool paused) { }
    /// <summary>The window got or lost the focus.</summary>
    protected virtual void OnFocused(bool focused) { }
    /// <summary>The program ends.</summary>
    protected virtual void OnQuit() { }

    /// <summary>Runs once it has its object, before any callback, also on inactive objects and in templates.</summary>
    internal virtual void AfterAdd() { }
    /// <summary>Its object has another layer.</summary>
    internal virtual void OnLayerChanged() { }

    /// <summary>One pass of the developer panels: the GUI does for each component what surrounds its <see cref="OnGui"/>.</summary>
    internal static void RunGui(Action<Component> step) { Starts.RunOnce(); Guis.Run(step); }

    internal void CallGui() => OnGui();

    internal void Attach(SceneObject to) {
        sceneObject = to;
        AfterAdd();
    }

    internal void Create() {
        if (IsCreated || IsGone || !SceneObject.IsLive) return;
        IsCreated = true;
        if ((ClassKind.Has & ComponentCalls.Created) == 0) return;
        try { OnCreated(); } catch (Exception e) { Log.Exception(e, this); }
    }

    internal void Enable() {
        if (Stamp != 0 || !enabled || IsGone || IsOver || !IsCreated || !SceneObject.IsLive) return;
        Stamp = ++lastStamp;
        var has = ClassKind.Has;
        if ((has & ~(ComponentCalls.Created | ComponentCalls.Destroyed | ComponentCalls.Disabled)) != 0) {
            if ((has & ComponentCalls.Start) != 0 && !IsStarted) Starts.Add(this);
            if ((has & ComponentCalls.FixedStep) != 0) FixedSteps.Add(this);
            if ((has & ComponentCalls.Update) != 0) Updates.Add(this);
            if ((has & ComponentCalls.LateUpdate) != 0) LateUpdates.Add(this);
            if ((has & ComponentCalls.Gui) != 0) Guis.Add(this);
            if ((has & ComponentCalls.Paused) != 0) Pauses.Add(this);
            if ((has & ComponentCalls.Focused) != 0) Focuses.Add(this);
            if ((has & ComponentCalls.Quit) != 0) Quits.Add(this);
            if ((has & ComponentCalls.Enabled) == 0) return;
            try { OnEnabled(); } catch (Exception e) { Log.Exception(e, this); }
        }
    }

    internal void Disable() {
        if (Stamp == 0) return;
        Stamp = 0;
        if ((ClassKind.Has & ComponentCalls.Disabled) == 0) return;
        try { OnDisabled(); } catch (Exception e) { Log.Exception(e, this); }
    }

    internal void Leave() {
        if (!IsCreated || IsOver || IsGone) return;
        IsOver = true;                                  // from now on nothing enables it
        Disable();
        if ((ClassKind.Has & ComponentCalls.Destroyed) == 0) return;
        try { OnDestroyed(); } catch (Exception e) { Log.Exception(e, this); }
    }

    internal void Tell(ComponentCalls callback) {
        if ((ClassKind.Has & callback) == 0 || !IsCreated || IsGone || IsOver) return;
        try {
            if (callback == ComponentCalls.ParentChanged) OnParentChanged(); else OnChildrenChanged();
        } catch (Exception e) { Log.Exception(e, this); }
    }

    internal override void End() {
        if (IsGone || IsOver) return;
        Leave();
        Remove();
    }

    internal void Remove() {
        if (IsGone) return;
        IsGone = true;
        Routine.StopAll(this);
        ForgetListeners();
        sceneObject?.Forget(this);
    }

    internal virtual void ForgetListeners() {
        foreach (var member in ClassKind.Events) ((StoredCalls?)member.Get(this))?.Forget();
    }

    /// <summary>It will serve somebody else: functions of scripts don't hear of it any more.</summary>
    internal virtual void ForgetScripts() {
        foreach (var member in ClassKind.Events) ((StoredCalls?)member.Get(this))?.ForgetScripts();
        foreach (var field in ClassKind.Callbacks)
            if (field.GetValue(this) is Delegate given && Calls.WithoutScripts(given) is var own && own != given) field.SetValue(this, own);
    }

    static readonly StepList[] lists = [Starts, FixedSteps, Updates, LateUpdates, Guis, Pauses, Focuses, Quits];

    /// <summary>The lists behind the steps let go of all that is no longer there.</summary>
    internal static void Sweep() {
        foreach (var list in lists) list.Sweep();
        Transform.SweepMoved();
    }

    internal static void ClearSteps() { foreach (var list in lists) list.Clear(); }
}
