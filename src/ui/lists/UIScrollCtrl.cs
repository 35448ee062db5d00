using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Keeps an element in view for a while, although others still arrive or grow. Beside the scroll view.</summary>
public partial class UIScrollCtrl : Component {
    /// <summary>The row or column in the content.</summary>
    [Stored] public LineLayout? layoutGroup;

    ScrollView? _scrollRect;
    UIRect? targetRect;
    double time;

    /// <summary>The element, and for how many seconds of game time.</summary>
    public void SetTargetPos(UIRect? targetRect, float time) => (this.targetRect, this.time) = (targetRect, Time.Game + time);

    /// <inheritdoc/>
    protected override void OnCreated() {
        _scrollRect = SceneObject.Get<ScrollView>();
        layoutGroup?.Arranged.Add(Follow);
    }

    /// <inheritdoc/>
    protected override void OnDestroyed() { if (layoutGroup.Alive()) layoutGroup.Arranged.Remove(Follow); }

    void Follow() {
        if (Time.Game > time || !targetRect.Alive() || !_scrollRect.Alive() || _scrollRect.Content is not { } content) return;
        int axis = _scrollRect.Vertical ? 1 : 0;
        float view = _scrollRect.Viewport!.Size[axis], most = Math.Max(content.Size[axis] - view, 0);
        // Its start, counted from the start of the content.
        float start = axis == 1
            ? -targetRect.AnchoredPosition.Y - targetRect.Size.Y * (1 - targetRect.Pivot.Y)
            : targetRect.AnchoredPosition.X - targetRect.Size.X * targetRect.Pivot.X;
        var at = content.AnchoredPosition;
        at[axis] = (axis == 1 ? 1 : -1) * Math.Min(start, most);
        content.AnchoredPosition = at;
        _scrollRect.StopMovement();
    }
}
