using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>A scroll view with an arrow that shows as long as there is more below.</summary>
public partial class LoopListScrollRect : ScrollView {
    /// <summary>That arrow.</summary>
    [Stored] public SceneObject? m_BottomArrow;
    /// <summary>A drag is over.</summary>
    [Stored] public UIEvent OnDragEnd { get; } = new();

    float m_iContentHeight;

    /// <summary>Where the content was when the drag began.</summary>
    public Vector2 ContentStartPosition => DragStart;

    /// <summary>Places the content.</summary>
    public void SetContentAnchoredPositionPublic(Vector2 positon) => MoveContent(positon);

    /// <summary>The arrow, or none.</summary>
    public void SetBottomArrow(SceneObject? bottomArrow) => m_BottomArrow = bottomArrow;

    /// <summary>Works out from the column in the content where it ends.</summary>
    public void RefreshContentLayout() {
        if (Content is not { } inside || inside.SceneObject.Get<LineLayout>() is not { Vertical: true } column) return;
        float height = (inside.ChildCount - 1) * column.Spacing - column.Padding.Top - column.Padding.Bottom;
        for (int i = 0; i < inside.ChildCount; i++) if (inside.Child(i) is UIRect rect) height += rect.Size.Y;
        m_iContentHeight = height;
    }

    /// <inheritdoc/>
    public override void OnBeginDrag(PointerEvent e) {
        // What is written into or chosen in the content isn't any more.
        for (Transform? at = Pointer.Selected.Alive() ? Pointer.Selected.Transform : null; at != null && Content != null; at = at.Parent)
            if (at == Content) { Pointer.Selected = null; break; }
        base.OnBeginDrag(e);
    }

    /// <inheritdoc/>
    public override void OnEndDrag(PointerEvent e) {
        base.OnEndDrag(e);
        OnDragEnd.Raise();
    }

    /// <inheritdoc/>
    protected override void OnLateUpdate() {
        base.OnLateUpdate();
        bool hasMore = Content is { } inside && Viewport is { } view && inside.AnchoredPosition.Y + view.Size.Y < m_iContentHeight - 0.5f
            && (inside.Size.Y - view.Size.Y) * Position.Y > 0.5f;          // rows may be switched off by now
        if (m_BottomArrow.Alive() && m_BottomArrow.Active != hasMore) m_BottomArrow.Active = hasMore;
    }
}
