/*
 * Moves a phase from 0 to 1 through a state and sets the animator or clip to match. A layer calls
 * Stop, then Play, which copies the request and measures its length; the animator itself is
 * touched by the first Tick. Each Tick settles the speed, moves the phase, handles an end and then
 * lets events happen up to the new second. Callbacks may start or stop a play in the middle of
 * this, so the counter plays tells running code whether its play is still the present one.
 * Subclasses replace how the figure is moved, not how time is counted.
 */
using Client.Base;
using Engine;
using Engine.Motion;
using Engine.Scenes;
using Vexmoor;

namespace Client.Stage;

/// <summary>Plays one state of a figure: counts how far it is, notices its end, and lets its effects and sounds happen.</summary>
public partial class RD_AnimationState {
    const float AlmostEnd = 0.9999f;                    // a clip that repeats would begin again at its very end

    protected readonly RD_AnimationPlayConfig m_kConfig = new();
    protected RD_Visible_Animator? m_kVisibleComponent;
    protected Animator? m_kAnimatorComponent;

    RD_AnimationPlayConfig? request;                    // of the layer, from which its own was copied
    /// <summary>
    /// Play, Stop and Release raise plays; whoever calls out compares it before and after.
    /// </summary>
    int m_iStateNameHash, plays;
    float m_fPhase, m_fInverseAnimationLength = 1, m_fSpeed = 1, m_fOncePlayTime;
    /// <summary>
    /// m_bNewLoop stays set from the first end of a pass until Stop, while m_bNewLoopStart lasts
    /// only until that end is handled. m_bAnimFirstEnded begins as true because there is nobody to
    /// tell before a play.
    /// </summary>
    bool m_bFirstPlay = true, m_bNewLoop, m_bNewLoopStart, m_bIsDefaultLoopAnim, m_bPlaying, m_bSpeedDirty, m_bAnimFirstEnded = true;

    /// <summary>How much of the pass is over, from 0 to 1.</summary>
    public float phase => m_fPhase;
    public bool IsPlaying => m_bPlaying;
    public float speed => m_fSpeed;

    public virtual void Init(Transform modelTransform) {
        m_kVisibleComponent = modelTransform.SceneObject.Get<RD_Visible_Animator>();
        if (m_kVisibleComponent == null) {
            FigureLog.Error("visible is null when init RD_AnimationState");
            return;
        }
        m_kAnimatorComponent = m_kVisibleComponent.AnimatorComponent;
        if (!m_kAnimatorComponent.Alive()) FigureLog.Error($"{m_kVisibleComponent.Name}: animator is null when init RD_AnimationState");
        (m_bPlaying, m_fOncePlayTime) = (false, 0);
    }

    /// <summary>After a stop. The animator begins with the first tick.</summary>
    public virtual void Play(RD_AnimationPlayConfig config) {
        // Phase, first tick and loop flags aren't set here: Play relies on Stop having put them
        // back.
        plays++;
        request = config;
        // Its own copy, since steps and remaining times are counted down in it and the layer's
        // request must stay as it is.
        config.CopyTo(m_kConfig);
        m_iStateNameHash = m_kConfig.m_kStateData?.m_iStateNameHash ?? Animator.IdOf(m_kConfig.m_kStateName!);
        m_bIsDefaultLoopAnim = RD_Visible_Animator.IsLoopName(m_kConfig.m_kStateName!);
        if (m_bIsDefaultLoopAnim) m_kConfig.m_bPlayLoop = true;
        Measure();
        BeginEvents();
        (m_fOncePlayTime, m_bAnimFirstEnded, m_bPlaying, m_bSpeedDirty) = (0, false, true, false);
    }

    public virtual void Tick(float deltaTime) {
        if (!m_bPlaying) return;
        int play = plays;
        // Real seconds, not scaled by the speed; the steps of speed are measured against them.
        m_fOncePlayTime += deltaTime;
        FollowSpeeds(deltaTime);
        // The first tick shows the beginning, whatever its delta.
        if (m_bFirstPlay) m_fPhase = 0;
        else {
            // At speed 2, with 0.1 seconds and a length of 4, the phase grows by 2 * 0.1 / 4 =
            // 0.05.
            m_fPhase += m_fSpeed * deltaTime * m_fInverseAnimationLength;
            if (m_fPhase is >= 1 or < 0) {
                // Keeps what went beyond the end: 1.25 becomes 0.25, and -0.1 becomes 0.9 when it
                // runs backwards. The cap keeps rounding from giving 1. Several passes within one
                // tick count as one end.
                m_fPhase = MathF.Min(m_fPhase - MathF.Floor(m_fPhase), AlmostEnd);
                m_bNewLoop = m_bNewLoopStart = true;
                // Has to come before RepeatEvents, which forgets what has been looked at.
                UpdateEvents(m_kConfig.m_fRealAnimLength);      // what was still to come in this pass
            }
        }
        // A state that stands still has no end to wait for, so whoever waits is told with the
        // first tick.
        if (m_kConfig.m_fLockTime >= 0) TellFirstEnd();
        // The callback has stopped this play or begun another, and the rest of this tick would be
        // applied to that one.
        if (play != plays) return;

        if (m_bFirstPlay) {
            _playAnim(m_kConfig, m_fPhase);
            m_bFirstPlay = false;
        } else if (m_bNewLoop) {
            bool ends = m_bNewLoopStart;
            m_bNewLoopStart = false;
            if (!m_kConfig.m_bPlayLoop) {
                if (ends) _onOnceAnimEnd(m_kConfig);
                // Events of a single pass were finished at the wrap; the new phase must not begin
                // any.
                return;
            }
            if (ends) _onLoopAnimEnd();
            if (play != plays) return;
        }
        UpdateEvents(m_fPhase * m_kConfig.m_fRealAnimLength);
    }

    public virtual void Stop() {
        plays++;
        (m_bPlaying, m_fOncePlayTime, m_fPhase, m_bFirstPlay, m_bNewLoop, m_bNewLoopStart, m_fSpeed) = (false, 0, 0, true, false, false, 1);
        EndEvents();
        // Taken before Reset, which would drop the callback, and told last, so that a play begun
        // by the callback isn't wiped out by this stop.
        var waits = TakeFirstEnd();
        m_kConfig.Reset();
        request = null;
        TellEnd(waits);
    }

    /// <summary>
    /// Comes after Stop, as the layer does it. From here on CanPlay refuses until Init finds a
    /// figure again.
    /// </summary>
    public virtual void Release() {
        plays++;
        m_fSpeed = 1;
        ReleaseEffects();
        (m_kVisibleComponent, m_kAnimatorComponent) = (null, null);
    }

    /// <summary>With another clip. What has ended holds its last picture.</summary>
    internal void GoOn(RD_AnimationPlayConfig other) {
        (m_kConfig.m_kClipPlayable, m_kConfig.m_kClipPath, m_kConfig.m_fRealAnimLength) = (other.m_kClipPlayable, other.m_kClipPath, other.m_fRealAnimLength);
        Measure();
        _playAnim(m_kConfig, m_bPlaying ? m_fPhase : 1);
        // Measure has just given the new clip its speed, so one that has ended must be halted
        // again.
        if (!m_bPlaying) SetBackSpeed(m_kConfig, 0);
    }

    void Measure() {
        // Catches 0, -1 and not-a-number alike. The clip's own length comes next and 1 second
        // last, so the division below has a usable value.
        if (!(m_kConfig.m_fRealAnimLength > 0)) m_kConfig.m_fRealAnimLength = ClipLength is > 0 and var length ? length : 1;
        m_fInverseAnimationLength = 1 / m_kConfig.m_fRealAnimLength;
        _changeSpeed(m_kConfig);
    }

    // ---- its speed ----

    /// <summary>Counts from the next tick on.</summary>
    public void SetSpeedMultiplier(float m) {
        // Tiny differences are dropped; otherwise FollowSpeeds picks the change up through the
        // dirty flag.
        if (UT_Math.Approximately(m_kConfig.m_fSpeedMultiplier, m, 0.001f)) return;
        (m_kConfig.m_fSpeedMultiplier, m_bSpeedDirty) = (m, true);
    }

    void FollowSpeeds(float deltaTime) {
        bool changes = m_bSpeedDirty;
        m_bSpeedDirty = false;
        if (m_kConfig.m_fScaleEndTime > 0 && (m_kConfig.m_fScaleEndTime -= deltaTime) <= 0) {
            // From now on the state takes its own length again, and -1 ends the countdown.
            m_kConfig.m_fScaleEndTime = m_kConfig.m_kDesireAnimeLength = -1;
            changes = true;
        }
        if (m_kConfig is { m_bOpenMultiStepSpeed: true, m_kMultiStepSpeedDatas: { } steps } && m_kConfig.m_iStepIndex < steps.Length)
            changes |= FollowSteps(steps);
        if (changes) _changeSpeed(m_kConfig);
    }

    // True when another speed counts now.
    bool FollowSteps(MultiStepSpeedData[] steps) {
        // For "2|0,0.5,2|1,1.5,0.5" the speed is 2 up to 0.5 seconds, 1 until second 1, 0.5 up to
        // 1.5 and then 1 for good. A tick that passes an end only moves the index; the new speed
        // is found by the next tick. m_bChangeMultiStepSpeed means that the present step hasn't
        // been applied yet.
        var step = steps[m_kConfig.m_iStepIndex];
        if (m_fOncePlayTime > step.endTime) {
            m_kConfig.m_bChangeMultiStepSpeed = ++m_kConfig.m_iStepIndex < steps.Length;
            if (m_kConfig.m_bChangeMultiStepSpeed) return false;
            m_kConfig.ClearMultiStepSpeedData();
            return true;
        }
        if (m_fOncePlayTime >= step.startTime) {
            if (!m_kConfig.m_bChangeMultiStepSpeed) return false;
            (m_kConfig.m_bChangeMultiStepSpeed, m_kConfig.m_fMultiStepSpeed) = (false, step.speed);
            return true;
        }
        // In the gap before a step the speed goes back to 1, once.
        if (MathF.Abs(m_kConfig.m_fMultiStepSpeed - 1) <= 0.01f) return false;
        m_kConfig.m_fMultiStepSpeed = 1;
        return true;
    }

    void _changeSpeed(RD_AnimationPlayConfig config) {
        float speed = config.m_fSpeedMultiplier;
        // Length 2 in a desired 1 second doubles the speed; a multiplier of 1.5 makes that 3.
        if (config.m_kDesireAnimeLength > 0) speed *= config.m_fRealAnimLength / config.m_kDesireAnimeLength;
        if (config.m_bOpenMultiStepSpeed) speed *= config.m_fMultiStepSpeed;
        if (float.IsFinite(speed)) m_fSpeed = speed;
        // When locked, only the picture stands still: m_fSpeed goes on moving the phase, and with
        // it the events.
        SetBackSpeed(config, config.m_fLockTime >= 0 ? 0 : m_fSpeed);
    }

    /// <summary>Seconds of the clip itself, for states of which nobody knows how long they are.</summary>
    protected virtual float ClipLength => m_kConfig.m_kClipPlayable?.Duration ?? 0;

    /// <summary>Of whatever moves the figure.</summary>
    protected virtual void SetBackSpeed(RD_AnimationPlayConfig config, float value) {
        if (config.m_bUsePlayable) { if (config.m_kClipPlayable.Alive()) config.m_kClipPlayable.Speed = value; }
        else if (config.m_kLayer == 0) m_kVisibleComponent?.SetAnimSpeed(value);        // it counts for all layers
    }

    // ---- its ends ----

    void _onLoopAnimEnd() {
        // Set back by hand at the phase that went beyond the end, unless the name marks the state
        // as a loop.
        if (!m_bIsDefaultLoopAnim) _playAnim(m_kConfig, m_fPhase);
        // Before the callback, which may begin another play whose events this would disturb.
        RepeatEvents();
        if (m_kConfig.m_fLockTime < 0) TellFirstEnd();
    }

    protected virtual void _onOnceAnimEnd(RD_AnimationPlayConfig config) {
        int play = plays;
        EndOnce(config);
        // Left alone when a callback has begun or stopped a play meanwhile.
        if (play == plays && m_bNewLoop) m_bPlaying = false;
    }

    /// <summary>Holds the last picture or goes on with what comes after it, and tells who waits.</summary>
    protected void EndOnce(RD_AnimationPlayConfig config) {
        m_fOncePlayTime = 0;
        if (string.IsNullOrEmpty(config.m_kEndStateName) && config.m_fLockTime < 0) {
            _playAnim(config, 1);
            SetBackSpeed(config, 0);
        }
        var waits = TakeFirstEnd();                     // belongs to this play, whatever comes next
        if (request is { m_bCurAnimPlayed: true }) m_kVisibleComponent?.OnAnimEnd(config);        // else somebody waits for a clip already
        // Last, because the callback may begin a play that OnAnimEnd would otherwise override.
        TellEnd(waits);
    }

    /// <summary>Once for each play: at its first end, or when it is cut short.</summary>
    void TellFirstEnd() => TellEnd(TakeFirstEnd());
    internal void TellEnd(Action? waits) => m_kVisibleComponent?.TellEnd(waits);

    internal Action? TakeFirstEnd() {
        // The flag makes this give the callback at most once for a play, whichever of end, lock or
        // stop comes first.
        if (m_bAnimFirstEnded) return null;
        m_bAnimFirstEnded = true;
        var waits = m_kConfig.m_kOnAnimFirstEnd;
        m_kConfig.m_kOnAnimFirstEnd = null;
        return waits;
    }

    // ---- the figure itself ----

    protected virtual void _playAnim(RD_AnimationPlayConfig config, float at) {
        if (!CanPlay()) return;
        if (!m_kAnimatorComponent!.SceneObject.ActiveInTree) return;
        // A locked moment wins over the place asked for, even at the end.
        float start = config.m_fLockTime >= 0 ? config.m_fLockTime : at;
        if (config.m_bUsePlayable) {
            // From a share to seconds: 1 with a length of 2 becomes 1.9998, just short of the end.
            if (config.m_kClipPlayable.Alive()) config.m_kClipPlayable.Time = Math.Min(start, AlmostEnd) * config.m_fRealAnimLength;
            else FigureLog.Error($"模型： {m_kAnimatorComponent.Name} 中动作 [{config.m_kStateName}] 对应的playable为空");
            return;
        }
        // Only reported; the animator is asked to play it all the same.
        if (!m_kAnimatorComponent.HasState(m_iStateNameHash, config.m_kLayer)) TellMissingState(config);
        m_kAnimatorComponent.Play(m_iStateNameHash, config.m_kLayer, start);
        if (config.m_kLayer == 0) m_kVisibleComponent!.SetNormalizeTime(start, config.m_fRealAnimLength);
    }

    protected bool CanPlay() {
        if (m_kVisibleComponent.Alive() && m_kAnimatorComponent.Alive()) return true;
        FigureLog.Error(m_kVisibleComponent.Alive()
            ? $"m_kAnimatorComponent is null, m_kVisibleComponent: {m_kVisibleComponent.Name}"
            : $"m_kVisibleComponent is null, m_kAnimatorComponent: {m_kAnimatorComponent?.Name}");
        return false;
    }

    void TellMissingState(RD_AnimationPlayConfig config) {
        var controller = m_kAnimatorComponent!.Controller;
        FigureLog.Error(controller.Alive()
            ? $"模型： {m_kAnimatorComponent.Name} 状态机：{(controller.Basis ?? controller).Name} 中layer {config.m_kLayer} 动作 [{config.m_kStateName}] 不存在，@美术"
            : $"模型： {m_kAnimatorComponent.Name} 状态机中layer {config.m_kLayer} 动作 [{config.m_kStateName}] 不存在，@美术");
    }
}
