using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace UIAnimation;

/// <summary>Hears that an animation goes over from one state into another.</summary>
public delegate void UIAnimatorStateChanged(UIAnimator animator, EState from, EState to);

/// <summary>Hears of a new animator.</summary>
public delegate void UIAnimatorCreateCallback(UIAnimator animator);

/// <summary>Moves one property of an element from one value to another. Its kinds say which; this is the clock of all.</summary>
public abstract partial class UIAnimator : Component, IRenewed {
    /// <summary>Shorter times count as none.</summary>
    public const float eps = 1e-6f;
    /// <summary>A place for scripts.</summary>
    public static UIAnimatorCreateCallback? uiAnimatorCreate;

    readonly int curveCount;
    readonly float[] args;
    EaseType[]? eases;                                  // a place for those of the channels
    [Stored("target")] SceneObject? target;
    (Type, SceneObject?) _animatorKey;
    bool _isAnimatorKeyInited, _isDriven;
    EState state;
    float interpolationArg;

    [Stored] public string showName = "";
    [Stored] public bool isInit;
    [Stored] public ELoopMode LoopMode;
    [Stored] public EInterpolateMode InterpolateMode;
    /// <summary>One for each channel.</summary>
    [Stored] public EaseType[]? EaseTypes;
    [Stored] public RodavadEzovEaseChannels easeChannels = new();
    /// <summary>Seconds before the first run, of a run, and between two.</summary>
    [Stored] public float AnimationDelay, AnimationLength = 0.5f, LoopInterval;
    /// <summary>One for each channel.</summary>
    [Stored] public CurveWrapper[]? curves;
    [Stored] public RodavadEzovCurveChannel[]? curveChannels;
    /// <summary>Hears each change of state, until the animation is stopped or reset.</summary>
    public UIAnimatorStateChanged? OnStateChanged;
    /// <summary>A place for scripts.</summary>
    public Action<UIAnimator>? DisposableOnFinish;
    [Stored] public Colour inspectBgColor = Colour.White, inspectDefaultColor = Colour.White;
    [Stored] public bool expand = true;

    private protected UIAnimator(int channels) => (curveCount, args) = (channels, new float[channels]);

    /// <summary>What is moved: its own object, unless it was given another. None when that is gone.</summary>
    public SceneObject? Target {
        get => (target ??= SceneObject).Alive() ? target : null;
        set => target = value;
    }

    /// <summary>Tells apart what is moved how.</summary>
    public (Type, SceneObject?) AnimatorKey {
        get {
            if (!_isAnimatorKeyInited) (_animatorKey, _isAnimatorKeyInited) = ((GetType(), Target), true);
            return _animatorKey;
        }
    }

    /// <summary>Seconds before the first run.</summary>
    public float delay { get => AnimationDelay = Positive(AnimationDelay); set => AnimationDelay = value; }
    /// <summary>Seconds of a run. One without length waits at its beginning until it is finished or stopped.</summary>
    public float length { get => AnimationLength = Positive(AnimationLength); set => AnimationLength = value; }
    /// <summary>Seconds between two runs.</summary>
    public float interval { get => LoopInterval = Positive(LoopInterval); set => LoopInterval = value; }
    /// <summary>What it is doing.</summary>
    public EState State => state;
    /// <summary>How far it has come in that.</summary>
    public float InterpolationArg => interpolationArg;
    /// <summary>How many curves stand in <see cref="curveChannels"/>; -1 without.</summary>
    public int RodavadEzovChannelCount => curveChannels?.Length ?? -1;

    /// <summary>Something else than the clock moves it, such as a slider.</summary>
    public bool isDriven {
        get => _isDriven;
        set {
            if (_isDriven == value) return;
            _isDriven = value;
            OnDriven(value);
        }
    }

    // ---- playing ----

    /// <summary>Begins; one that runs is finished first. With init the element jumps to its beginning inside the call, else when its run begins.</summary>
    public virtual bool Play(bool init) {
        if (state != EState.STOP) Finish();
        interpolationArg = 0;
        OnPlay();
        if (init) InternalInterpolate(0);
        SetState(EState.DELAY);
        return true;
    }

    /// <summary>Puts the element to the beginning.</summary>
    public void PlayInit() => InternalInterpolate(0);

    /// <summary>Puts the element to the end, and ends.</summary>
    public virtual void Finish() {
        interpolationArg = 1;
        InternalInterpolate(1);
        SetState(EState.STOP);
        OnStop();
    }

    /// <summary>Ends, and leaves the element as it is. The listener hears nothing.</summary>
    public virtual void Stop() {
        OnStateChanged = null;
        interpolationArg = 0;
        SetState(EState.STOP);
        OnStop();
    }

    /// <summary>Ends, with init at the beginning. The listener hears nothing.</summary>
    public virtual void ResetToInitialState(bool init) {
        OnStateChanged = null;
        OnReset();
        interpolationArg = 0;
        if (init) InternalInterpolate(0);
        SetState(EState.STOP);
    }

    /// <summary>Whether it has begun and not yet ended.</summary>
    public bool IsPlaying() => state != EState.STOP;

    /// <summary>Goes on by one frame.</summary>
    public void Animate() {
        float run = length;
        if (state == EState.STOP || run < eps) return;
        float step = Time.Delta / run;
        switch (state) {
            case EState.DELAY: Wait(delay, run); break;
            case EState.INTERVAL: Wait(interval, run); break;
            case EState.PLAY:
                interpolationArg += step;
                if (interpolationArg < 1) InternalInterpolate(interpolationArg); else EndRun(run);
                break;
            case EState.PINGPONG:
                interpolationArg -= step;
                if (interpolationArg > 0) { InternalInterpolate(interpolationArg); break; }
                interpolationArg = Carried(-interpolationArg, run, interval);
                InternalInterpolate(0);
                SetState(EState.INTERVAL);
                break;
        }
    }

    /// <summary>Goes a frame on, for tools that show an animation while the game stands still.</summary>
    public void EditorUpdate() => Animate();

    // What is left of a frame counts for what follows.
    void Wait(float pause, float run) {
        if (pause < eps) interpolationArg = Time.Delta / run;
        else {
            interpolationArg += Time.Delta / pause;
            if (interpolationArg <= 1) return;
            interpolationArg = (interpolationArg - 1) * pause / run;
        }
        OnStartPlay();
        SetState(EState.PLAY);
    }

    void EndRun(float run) {
        switch (LoopMode) {
            case ELoopMode.ONCE: Finish(); break;
            case ELoopMode.LOOP:
                interpolationArg = Carried(interpolationArg - 1, run, interval);
                InternalInterpolate(1);
                SetState(EState.INTERVAL);
                break;
            case ELoopMode.PINGPONG:
                interpolationArg = Math.Max(0, 2 - interpolationArg);
                InternalInterpolate(interpolationArg);
                SetState(EState.PINGPONG);
                break;
        }
    }

    static float Carried(float rest, float run, float pause) => pause < eps ? 0 : rest * run / pause;

    void SetState(EState to) {
        var from = state;
        if (from == to) return;
        state = to;
        if (from == EState.STOP || to == EState.STOP) Enabled = from == EState.STOP;
        OnStateChanged.Each((By: this, from, to), static (one, change) => one(change.By, change.from, change.to), this);
    }

    static float Positive(float seconds) => seconds > 0 ? seconds : 0;

    // ---- any moment ----

    /// <summary>Puts the element to where it is so many seconds after the start. Nothing happens before its delay.</summary>
    public void Animate(float time) {
        interpolationArg = GetInterpolationArg(time);
        if (interpolationArg >= 0) InternalInterpolate(interpolationArg);
    }

    /// <summary>How far the run has come so many seconds after the start; -1 before its delay.</summary>
    public float GetInterpolationArg(float time) {
        float run = length, t = time - delay;
        if (t < -eps) return -1;
        if (run < eps) return 1;
        switch (LoopMode) {
            case ELoopMode.PINGPONG:
                t %= 2 * run + interval;
                if (t > run) t = 2 * run - t;
                break;
            case ELoopMode.LOOP: t %= run + interval; break;
            case not ELoopMode.ONCE: return -1;
        }
        return Calc.Clamp(t / run, 0, 1);
    }

    /// <summary>When it last moved the element, up to so many seconds after the start.</summary>
    public float GetLastTime(float time) {
        float run = length, t = time - delay;
        if (t < -eps) return delay;
        switch (LoopMode) {
            case ELoopMode.ONCE: return t > run ? delay + run : time;
            case ELoopMode.LOOP: return EndOfRun(run, run + interval);
            case ELoopMode.PINGPONG: return EndOfRun(2 * run, 2 * run + interval);
            default: return 0;
        }

        float EndOfRun(float moving, float period) => period > 0 && t % period > moving ? MathF.Floor(t / period) * period + delay + moving : time;
    }

    // ---- the share of the way ----

    /// <summary>Puts the element to a share of the time, 0 to 1.</summary>
    protected virtual void InternalInterpolate(float t) {
        switch (InterpolateMode) {
            case EInterpolateMode.Ease: Array.Fill(args, EaseAt(0, t)); break;
            case EInterpolateMode.IndependentEase: for (int i = 0; i < args.Length; i++) args[i] = EaseAt(i, t); break;
            default:
                RebuildCurves();
                for (int i = 0; i < args.Length; i++) args[i] = curves != null && i < curves.Length && HasKeys(curves[i]) ? curves[i].Curve!.At(t) : t;
                break;
        }
        Interpolate(args);
    }

    /// <summary>Puts the element to a share of the way, for each channel.</summary>
    protected abstract void Interpolate(float[] args);

    float EaseAt(int channel, float t) {
        if (EaseTypes is not { Length: > 0 }) EaseTypes = easeChannels.First(eases ??= new EaseType[Math.Min(curveCount, 4)]);
        // Panels count on eases that don't swing past their ends: what is to do so has a curve.
        return EaseManager.ToEaseFunction(channel < EaseTypes.Length ? EaseTypes[channel] : EaseType.Linear)(t, 1, 0, 0);
    }

    void RebuildCurves() {
        if (curveChannels is not { Length: > 0 } || curves is { Length: > 0 } && Array.TrueForAll(curves, HasKeys)) return;
        if (curveChannels.Length != curveCount) throw new InvalidOperationException("RodavadEzov UI curve channel count mismatch: " + Name);
        curves = Array.ConvertAll(curveChannels, channel => new CurveWrapper {
            Curve = channel?.Build() ?? throw new InvalidOperationException("Unsupported RodavadEzov UI curve channel: " + Name)
        });
    }

    static bool HasKeys(CurveWrapper? wrapper) => wrapper?.Curve?.Keys.Count > 0;

    /// <summary>Empty curves and straight eases for all channels.</summary>
    public void ResetCurve() {
        curves = new CurveWrapper[curveCount];
        for (int i = 0; i < curveCount; i++) curves[i] = new();
        EaseTypes = new EaseType[curveCount];
    }

    // ---- for tools ----

    /// <summary>Does nothing.</summary>
    public void TargetChange() { }

    /// <summary>Remembers how the target rests.</summary>
    public abstract void OnTargetChanged();
    /// <summary>Gives the target its rest back, when the animation is taken away.</summary>
    public abstract void OnRemove();

    /// <summary>What it is called in lists.</summary>
    public virtual string GetTypeSuffix() => GetType().Name is var name && name.StartsWith("UIAnimator") ? name["UIAnimator".Length..] : name;

    /// <summary>A light colour that always belongs to the same target.</summary>
    public Colour RandomColor() => RandomColor((EngineObject?)Target ?? this);

    internal static Colour RandomColor(EngineObject of) {
        var random = new RandomSource((uint)of.GetHashCode());
        return new(random.Range(0.6f, 1), random.Range(0.6f, 1), random.Range(0.6f, 1), 1);
    }

    // ---- for its kinds ----

    /// <summary>Something else moves it from now on, or no longer.</summary>
    protected virtual void OnDriven(bool isDriven) { }
    /// <summary>It was asked to play.</summary>
    protected virtual void OnPlay() { }
    /// <summary>A run forwards begins, after its delay.</summary>
    protected virtual void OnStartPlay() { }
    /// <summary>It was finished or stopped.</summary>
    protected virtual void OnStop() { }
    /// <summary>It goes back to its beginning.</summary>
    protected virtual void OnReset() { }

    /// <inheritdoc/>
    protected override void OnCreated() => Enabled = state != EState.STOP;

    /// <inheritdoc/>
    protected override void OnUpdate() {
        PerformanceMonitor.StartProfiling();
        try { Animate(); }
        catch { End(); throw; }                         // it would fail again in each frame
        finally { PerformanceMonitor.EndProfiling(); }
    }

    /// <inheritdoc/>
    protected override void OnDestroyed() => OnStateChanged = null;

    void IRenewed.Renew() => Stop();

    void End() {
        SetState(EState.STOP);
        OnStop();
    }
}
