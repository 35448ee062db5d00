using System.Numerics;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace UIAnimation;

/// <summary>A stack of notices in the order in which they came. Each <see cref="Play"/> lets the oldest one leave, and the others close up.</summary>
public partial class UIAnimationLayout : Component, ILayoutControl, IRenewed {
    /// <summary>0: side by side, 1: one below the other.</summary>
    [Stored] public int axis = 1;
    /// <summary>Where the stack stands in its rectangle.</summary>
    [Stored] public Vector2 pivot = new(0, 1);
    /// <summary>After each child.</summary>
    [Stored] public float spacing;
    /// <summary>Seconds until the oldest one is gone.</summary>
    [Stored] public float playTime = 0.5f;
    /// <summary>For scripts, which say when to play.</summary>
    [Stored] public float stayTime = 3, playInterval = 0.5f;
    /// <summary>Moves the group meanwhile.</summary>
    [Stored] public UIAnimationCommonTrigger? trigger;
    /// <summary>Which of its animations.</summary>
    [Stored] public CommonTriggerType triggerType = CommonTriggerType.Custom1;
    /// <summary>The oldest one has an animation of its own.</summary>
    [Stored] public bool isPlayingDisappearAnim = true;
    /// <summary>Which one.</summary>
    [Stored] public CommonTriggerType disappearTriggerType = CommonTriggerType.Custom1;

    readonly List<UIRect> childrenRTransform = [];      // the oldest first
    SceneObject? hidden;
    UIRect? leaving;
    Action? callback;
    bool isPlaying;
    int timer = -1;

    /// <summary>The direction across the stack.</summary>
    public int axisOther => axis ^ 1;

    /// <summary>The oldest one leaves. One that is still leaving is gone at once.</summary>
    public void Play(Action? callback = null) {
        for (int left = childrenRTransform.Count + 1; isPlaying && left > 0; left--) End();          // whose callback may have begun the next one
        RefreshChildren();
        (this.callback, isPlaying, leaving) = (callback, true, childrenRTransform.Count > 0 ? childrenRTransform[0] : null);
        if (trigger.Alive()) trigger.PlayAll(triggerType);
        if (isPlayingDisappearAnim && leaving.Alive()) leaving.SceneObject.GetBelow<UIAnimationCommonTrigger>()?.PlayAll(disappearTriggerType);
        timer = TimerManager.Instance.CreateTimer(playTime, End);
    }

    /// <summary>All that have left come back, behind the others.</summary>
    public void ResetAnim() {
        End();
        while (hidden.Alive() && hidden.Transform.ChildCount > 0) hidden.Transform.Child(0).SetParent(Transform, keepWorldPose: false);
    }

    /// <summary>Places all children.</summary>
    public void Refresh() {
        RefreshLayOut();
        RefreshLayOutOther();
    }

    /// <summary>New children come last, wherever they stand among the others.</summary>
    public void RefreshChildren() {
        childrenRTransform.RemoveAll(child => !child.Alive() || child.Parent != Transform);
        for (int i = 0; i < Transform.ChildCount; i++)
            if (Transform.Child(i) is UIRect child && child.SceneObject != hidden && !childrenRTransform.Contains(child)) childrenRTransform.Add(child);
    }

    /// <summary>Places them along the stack.</summary>
    public void RefreshLayOut() {
        CheckAxis();
        var own = (UIRect)Transform;
        float free = own.Size[axis] - Length(axis), at = free * (axis == 0 ? pivot.X : 1 - pivot.Y);
        foreach (var child in childrenRTransform) {
            Put(child, axis, at);
            at += child.Size[axis] + spacing;
        }
    }

    /// <summary>Places them across it.</summary>
    public void RefreshLayOutOther() {
        CheckAxis();
        int across = axisOther;
        float room = ((UIRect)Transform).Size[across], part = across == 0 ? pivot.X : 1 - pivot.Y;
        foreach (var child in childrenRTransform) Put(child, across, (room - child.Size[across]) * part);
    }

    /// <summary>How long the stack is.</summary>
    public float CaculateHeight() => Length(axis);

    /// <summary>How broad it is.</summary>
    public float CaculateWidth() {
        float most = 0;
        foreach (var child in childrenRTransform) most = Math.Max(most, child.Size[axisOther]);
        return most;
    }

    /// <summary>A step of the layout.</summary>
    public void SetLayoutHorizontal() { if (axis == 0) RefreshLayOut(); else RefreshLayOutOther(); }
    /// <summary>A step of the layout.</summary>
    public void SetLayoutVertical() { if (axis == 1) RefreshLayOut(); else RefreshLayOutOther(); }

    void ILayoutControl.Arrange(int axis) { if (axis == 0) SetLayoutHorizontal(); else SetLayoutVertical(); }

    float Length(int along) {
        float sum = 0;
        foreach (var child in childrenRTransform) sum += child.Size[along] + spacing;
        return sum;
    }

    // Counted from the upper left corner.
    static void Put(UIRect child, int axis, float start) {
        child.SetAnchors(Vector2.UnitY, Vector2.UnitY);
        var at = child.AnchoredPosition;
        at[axis] = axis == 0 ? start + child.Size.X * child.Pivot.X : -start - child.Size.Y * (1 - child.Pivot.Y);
        if (at != child.AnchoredPosition) child.AnchoredPosition = at;
    }

    void CheckAxis() { if (axis is not (0 or 1)) throw new ArgumentOutOfRangeException(nameof(axis), axis, "Invalid Vector2 index!"); }

    void End() {
        StopTimer();
        if (!isPlaying) return;
        isPlaying = false;
        if (leaving.Alive() && leaving.Parent == Transform) {
            leaving.SetParent(Hidden);
            if (isPlayingDisappearAnim) leaving.SceneObject.GetBelow<UIAnimationCommonTrigger>(true)?.ResetAll(disappearTriggerType);
        }
        leaving = null;
        RefreshChildren();
        if (trigger.Alive()) trigger.ResetAll(triggerType);
        Refresh();
        var done = callback;
        callback = null;
        done.Tell(this);
    }

    Transform Hidden {
        get {
            if (hidden.Alive()) return hidden.Transform;
            hidden = new("Hidden", Transform) { Active = false };
            return hidden.Add<UIRect>();
        }
    }

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        RefreshChildren();
        Refresh();
    }

    void IRenewed.Renew() {
        StopTimer();
        (isPlaying, leaving, callback) = (false, null, null);
        childrenRTransform.Clear();
    }

    /// <inheritdoc/>
    protected override void OnDestroyed() => StopTimer();

    void StopTimer() {
        if (timer >= 0) TimerManager.Instance.CancelTimer(timer);
        timer = -1;
    }
}
