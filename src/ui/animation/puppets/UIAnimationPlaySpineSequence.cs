/*
 * Puts the listed animations on one track of a puppet, which then runs them itself, so the
 * interpolation methods stay empty. OnStartPlay remembers what the track held before. OnStop only
 * clears the track; OnReset and OnRemove bring the remembered animation back through Restore. That
 * is why there are two flags: a stop ends isRunning, but hasBegun lasts until the restore.
 */
using Engine;
using Engine.Motion;

namespace UIAnimation;

/// <summary>One animation of a sequence, and how often it plays.</summary>
[Stored] public sealed partial class SpineAnimSequenceItem {
    public string kAnimName = "";
    public int iRepeatCount = 1;
}

/// <summary>Plays several animations of a puppet one after another. A reset brings back what played before.</summary>
public sealed partial class UIAnimationPlaySpineSequence() : UIAnimator(1) {
    string m_kInitialAnimName = "";
    bool m_bInitialLoop, isRunning, hasBegun;           // its animations are on the track; it has yet to give back what was there

    [Stored] public PuppetGraphic? m_pkSkeletonGraphic;
    [Stored] public List<SpineAnimSequenceItem> m_tSequenceItems = [];
    [Stored] public int m_iTrackIndex;

    PuppetGraphic? Graphic => m_pkSkeletonGraphic.Alive() && m_pkSkeletonGraphic.IsReady ? m_pkSkeletonGraphic : null;

    /// <summary>Seconds of all animations that the puppet knows.</summary>
    public float CalculateTotalLength() {
        float all = 0;
        if (Graphic is { } graphic)
            foreach (var item in m_tSequenceItems)
                if (graphic.Puppet!.Find(item.kAnimName) is { } known) all += known.Duration * Math.Max(1, item.iRepeatCount);
        return all;
    }

    protected override void OnStartPlay() {
        if (Graphic is not { } graphic) return;
        // While its own animations are on the track they must not be recorded as the earlier one.
        // An empty track leaves the name recorded before as it is.
        if (!isRunning && graphic.GetEntry(m_iTrackIndex) is { } before) (m_kInitialAnimName, m_bInitialLoop) = (before.Animation, before.Loops);
        isRunning = hasBegun = true;
        if (CalculateTotalLength() is > 0 and var all) AnimationLength = all;

        bool isFirst = true;
        foreach (var item in m_tSequenceItems) {
            // An unknown name is skipped before isFirst changes, so the first known one still
            // replaces the track through Play.
            if (graphic.Puppet!.Find(item.kAnimName) == null) continue;
            if (isFirst) graphic.Play(m_iTrackIndex, item.kAnimName, false, item.iRepeatCount);
            else graphic.Queue(m_iTrackIndex, item.kAnimName, false, times: item.iRepeatCount);
            isFirst = false;
        }
    }

    protected override void OnStop() {
        if (isRunning) Graphic?.Clear(m_iTrackIndex);
        isRunning = false;
    }

    protected override void OnReset() => Restore();
    public override void OnRemove() => Restore();

    void Restore() {
        // If the puppet isn't ready, hasBegun stays set and a later reset can still restore.
        if (!hasBegun || Graphic is not { } graphic) return;
        if (m_kInitialAnimName == "") graphic.Clear(m_iTrackIndex); else graphic.Play(m_iTrackIndex, m_kInitialAnimName, m_bInitialLoop);
        isRunning = hasBegun = false;
    }

    public override void OnTargetChanged() { }
    protected override void InternalInterpolate(float t) { }
    protected override void Interpolate(float[] args) { }
    public override string GetTypeSuffix() => "SpineSequence";
}
