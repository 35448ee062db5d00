using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Held still for a moment, it gives a copy of something to the pointer.</summary>
public partial class PressDragButton : Button {
    /// <summary>Seconds to hold it.</summary>
    [Stored] public float m_PressTimeThreshold = 0.5f;
    /// <summary>Pixels that the pointer may go meanwhile.</summary>
    [Stored] public float m_DragDistanceThreshold = 10;
    /// <summary>What is copied.</summary>
    [Stored] public SceneObject? m_DragObj;
    /// <summary>The copy begins under the pointer, not on the button.</summary>
    [Stored] public bool m_IsCopyCenter = true;

    public Action? onDragEnd, onDragBegin, onPointEnter, onPointExit;

    PointerEvent? press;
    Vector2 pressPos;
    double pressTime;
    bool isPressing;
    SceneObject? dragObjCopy;

    /// <inheritdoc/>
    public override void OnPointerDown(PointerEvent e) {
        base.OnPointerDown(e);
        (isPressing, pressTime, pressPos, press) = (true, Input.Time, e.Position, e);
    }

    /// <inheritdoc/>
    public override void OnPointerUp(PointerEvent e) {
        base.OnPointerUp(e);
        isPressing = false;
    }

    /// <inheritdoc/>
    public override void OnPointerEnter(PointerEvent e) {
        base.OnPointerEnter(e);
        onPointEnter.Tell(this);
    }

    /// <inheritdoc/>
    public override void OnPointerExit(PointerEvent e) {
        base.OnPointerExit(e);
        onPointExit.Tell(this);
    }

    protected override void OnUpdate() {
        if (!isPressing || press == null) return;
        if (Vector2.Distance(press.Position, pressPos) > m_DragDistanceThreshold) { isPressing = false; return; }
        if (Input.Time - pressTime <= m_PressTimeThreshold) return;
        isPressing = false;
        if (m_DragObj.Alive()) Give(press, m_DragObj);
    }

    protected override void OnEnabled() {
        base.OnEnabled();
        if (HasPointer) onPointEnter.Tell(this);        // it was off for a moment only
    }

    protected override void OnDisabled() {
        bool hadPointer = HasPointer;
        base.OnDisabled();
        isPressing = false;
        if (hadPointer) onPointExit.Tell(this);         // what is hidden is told of no pointer
    }

    void Give(PointerEvent pointer, SceneObject template) {
        var (copy, _) = DragCopies.Make(template, this, pointer, m_IsCopyCenter);
        var movement = copy.Add<PressDragMovement>();
        movement.Follow(pointer);
        movement.onDragEnd = () => {
            copy.DestroyNow();
            if (dragObjCopy == copy) dragObjCopy = null;
            if (this.Alive()) onDragEnd.Tell(this);
        };
        dragObjCopy = copy;
        copy.Active = true;
        OnPointerUp(pointer);
        DragCopies.HandOver(pointer, copy);
        onDragBegin.Tell(this);
    }
}
