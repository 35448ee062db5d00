using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Moves a copy with the pointer that drags it, and ends it once that lets go.</summary>
public sealed class PressDragMovement : Component, IPointerDrag, IPointerHover, IPointerPress, IPointerClick {
    /// <summary>The drag is over; the copy still exists.</summary>
    public Action? onDragEnd;

    Vector2 dragStartPos, startPos;
    Canvas? canvasScaler;
    PointerEvent? pointer;                              // that it was given to; else it goes by the buttons of the mouse
    Vector2? givenAt;
    DropTargets preTrigger;
    bool isOver;

    /// <summary>Its element.</summary>
    public UIRect rectTransform => (UIRect)Transform;

    /// <summary>The press that drags it.</summary>
    internal void Follow(PointerEvent press) => (pointer, givenAt) = (press, press.Position);

    /// <summary>Takes the copy away without a word to whoever made it.</summary>
    public void ForceEndDrag() {
        isOver = true;
        preTrigger.Leave(null);
        if (SceneObject.Alive()) SceneObject.DestroyNow();
    }

    /// <inheritdoc/>
    public void OnBeginDrag(PointerEvent e) {
        canvasScaler = SceneObject.GetAbove<Canvas>()?.Root;
        if (canvasScaler == null) return;
        (dragStartPos, startPos) = ((givenAt ?? e.Position) / canvasScaler.Scale, rectTransform.AnchoredPosition);
    }

    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) { if (canvasScaler.Alive()) rectTransform.AnchoredPosition = startPos + e.Position / canvasScaler.Scale - dragStartPos; }

    /// <inheritdoc/>
    public void OnEndDrag(PointerEvent e) => End(e);

    // These stop here, and don't reach what lies behind.
    /// <inheritdoc/>
    public void OnPointerEnter(PointerEvent e) { }
    /// <inheritdoc/>
    public void OnPointerExit(PointerEvent e) { }
    /// <inheritdoc/>
    public void OnPointerDown(PointerEvent e) { }
    /// <inheritdoc/>
    public void OnPointerUp(PointerEvent e) { }
    /// <inheritdoc/>
    public void OnPointerClick(PointerEvent e) { }

    protected override void OnLateUpdate() {
        bool isHeld = pointer != null ? pointer.DragTarget == SceneObject : Input.IsDown(Key.MouseLeft) || Input.IsDown(Key.MouseRight);
        if (isHeld) preTrigger.Follow(SceneObject, pointer); else End(DropTargets.EventAtMouse());
    }

    // Whoever is told may still ask what the pointer is over, so that is left afterwards.
    void End(PointerEvent e) {
        if (isOver) return;
        isOver = true;
        onDragEnd.Tell(this);
        preTrigger.Leave(e);
        if (SceneObject.Alive()) SceneObject.DestroyNow();
    }
}
