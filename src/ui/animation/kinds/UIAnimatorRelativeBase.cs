using System.Numerics;
using System.Runtime.CompilerServices;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace UIAnimation;

/// <summary>Begins or ends where the element stands.</summary>
public abstract partial class UIAnimatorRelativeBase : UIAnimator {
    /// <summary>It ends where it stands now; else it begins there.</summary>
    [Stored] public bool CurrentPosAsTarget = true;
    /// <summary>At the end it is back at its beginning.</summary>
    [Stored] public bool IsFinishResetPos;

    /// <summary>How an element stands, for all that move it so: one brings it in, another takes it away, and it comes back to the same place.</summary>
    private protected sealed class Standing {
        public Vector3 Rest, Last, Goal;                // where somebody has put it; where one of them has; and where that one leads
    }

    Standing standing = new();
    (Vector3 From, Vector3 To)? found;                  // both ends, counted from the rest
    Vector3 left;                                       // where this one has put it last

    private protected UIAnimatorRelativeBase(int channels) : base(channels) { }

    /// <summary>The target, if it is a rectangle.</summary>
    public UIRect? RectTransform => Target?.Transform as UIRect;

    /// <summary>It stays where its end has left it.</summary>
    public bool NeedLockEditor => CurrentPosAsTarget || IsFinishResetPos ? isDriven : true;

    /// <summary>What is moved, as it is now.</summary>
    private protected abstract Vector3 Place { get; set; }
    private protected abstract ConditionalWeakTable<SceneObject, Standing> Standings { get; }
    /// <summary>How far it goes.</summary>
    private protected abstract Vector3 Way { get; }
    /// <summary>Both ends, where somebody has said them; else they are equal.</summary>
    private protected abstract (Vector3 From, Vector3 To) Recorded { get; set; }

    private protected (Vector3 From, Vector3 To) Ends =>
        IsRecorded || found == null ? Recorded : (found.Value.From + standing.Rest, found.Value.To + standing.Rest);
    bool IsRecorded => Recorded.From != Recorded.To;
    bool WasMoved => !IsSame(Place, left);

    /// <summary>Works out both ends from where it stands now, and keeps them.</summary>
    public void RecordPostions() => Recorded = EndsFrom(Place);
    /// <summary>Puts it back to where it stood.</summary>
    public void RelativeMoveReset() => Put(CurrentPosAsTarget ? Ends.To : Ends.From);

    public override void OnTargetChanged() { }
    public override void OnRemove() { }

    public override bool Play(bool init) {
        FollowElement();
        return base.Play(init);
    }

    public override void Finish() {
        base.Finish();
        if (!IsPlaying() && (!NeedLockEditor || IsFinishResetPos)) Rest();           // else whoever heard of its end has begun it anew
    }

    public override void Stop() {
        base.Stop();
        standing.Goal = Place;
        if (!NeedLockEditor) Rest();
    }

    public override void ResetToInitialState(bool init) {
        FollowElement();
        base.ResetToInitialState(init);
        if (!NeedLockEditor) Rest();
    }

    protected override void OnDriven(bool isDriven) { if (!isDriven) Rest(); }

    protected override void InternalInterpolate(float t) {
        if (found == null) FollowElement(); else FollowLayout();
        base.InternalInterpolate(t == 1 && IsFinishResetPos ? 0 : t);
        standing.Goal = IsFinishResetPos ? Ends.From : Ends.To;
    }

    private protected void Put(Vector3 place) {
        Place = place;
        standing.Last = standing.Goal = left = Place;
    }

    void FollowElement() {
        if (IsRecorded || Target is not { } target) return;
        var place = Place;
        if (!Standings.TryGetValue(target, out var known)) Standings.Add(target, known = new() { Rest = place, Last = place, Goal = place });
        standing = known;
        if (!IsSame(place, known.Last)) known.Rest = known.Last = known.Goal = place;          // somebody else has moved it
        if (found != null) return;
        var (from, to) = EndsFrom(CurrentPosAsTarget ? known.Rest : known.Goal);
        (found, left) = ((from - known.Rest, to - known.Rest), place);
    }

    // A layout that arranges its children meanwhile says where they rest. What it has left alone, rests where it did.
    void FollowLayout() {
        if (IsRecorded || !IsArranged || Place is var place && IsSame(place, standing.Last)) return;
        for (int axis = 0; axis < 3; axis++) if (!IsSame(place[axis], standing.Last[axis])) standing.Rest[axis] = place[axis];
        standing.Last = standing.Goal = place;
    }

    bool IsArranged => Target?.Transform.Parent?.SceneObject is { } around
        && (around.Get<LayoutGroup>() != null || around.Get<UIAxisLayout>() != null || around.Get<UIAnimationLayout>() != null
            || around.GetAbove<ScrollView>(includeInactive: true)?.Content == around.Transform);

    // Another size of the window moves everything by a rounding.
    static bool IsSame(Vector3 one, Vector3 other) => IsSame(one.X, other.X) && IsSame(one.Y, other.Y) && IsSame(one.Z, other.Z);
    static bool IsSame(float one, float other) => MathF.Abs(one - other) < 0.01f;

    (Vector3 From, Vector3 To) EndsFrom(Vector3 place) => CurrentPosAsTarget ? (place + Way, place) : (place, place + Way);

    // One that never moved it has nowhere to put it, nor one that somebody else has moved it away from.
    void Rest() { if (IsRecorded || found != null && !WasMoved) RelativeMoveReset(); }
}
