using Engine;
using Engine.UI;

namespace UIAnimation;

/// <summary>Begins or ends where the element stands.</summary>
public abstract partial class UIAnimatorRelativeBase : UIAnimator {
    /// <summary>It ends where it stands now; else it begins there.</summary>
    [Stored] public bool CurrentPosAsTarget = true;
    /// <summary>At the end it is back at its beginning.</summary>
    [Stored] public bool IsFinishResetPos;

    private protected UIAnimatorRelativeBase(int channels) : base(channels) { }

    /// <summary>The target, if it is a rectangle.</summary>
    public UIRect? RectTransform => Target?.Transform as UIRect;

    /// <summary>It stays where its end has left it.</summary>
    public bool NeedLockEditor => CurrentPosAsTarget || IsFinishResetPos ? isDriven : true;

    /// <summary>Both ends were never worked out.</summary>
    private protected abstract bool IsUnknown { get; }

    /// <summary>Works out both ends from where it stands now.</summary>
    public abstract void RecordPostions();
    /// <summary>Puts it back to where it stood.</summary>
    public abstract void RelativeMoveReset();

    public override void OnTargetChanged() { }
    public override void OnRemove() { }

    public override bool Play(bool init) {
        if (IsUnknown) RecordPostions();
        return base.Play(init);
    }

    public override void Finish() {
        base.Finish();
        if (!IsPlaying() && (!NeedLockEditor || IsFinishResetPos)) Rest();           // else whoever heard of its end has begun it anew
    }

    public override void Stop() {
        base.Stop();
        if (!NeedLockEditor) Rest();
    }

    public override void ResetToInitialState(bool init) {
        base.ResetToInitialState(init);
        if (!NeedLockEditor) Rest();
    }

    protected override void OnDriven(bool isDriven) { if (!isDriven) Rest(); }

    protected override void InternalInterpolate(float t) {
        if (IsUnknown) RecordPostions();
        base.InternalInterpolate(t == 1 && IsFinishResetPos ? 0 : t);
    }

    // One that never moved it has nowhere to put it.
    void Rest() { if (!IsUnknown) RelativeMoveReset(); }
}
