using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.UI;

namespace Client.UI;

// Fingers, and the right button of a mouse. One finger turns the camera also while another holds a control of the interface; two in the scene pinch.
public sealed partial class MyInput {
    const float PINCH_SCALE_FACTOR = 0.1f;

    /// <summary>Two fingers only count in the middle of the screen: this share of it, measured from the far edge.</summary>
    public static float m_screenWidthScale = 0.9f, m_screenHeightScale = 0.9f;

    Vector2 rightStart;
    bool isRightDown, isRightOverUI, hasRightDragged;

    static void OnTap(Gesture g) {
        if (g.OverUI) return;                           // the touch has told already
        var at = new Vector3(g.Position, 0);
        TouchScreenPos.Tell(at);
        if (IsMobile) PointerSelection(at);
    }

    static void OnTouch(Gesture g) { if (g.OverUI) TouchScreenPos.Tell(new Vector3(g.Position, 0)); }

    static void OnDragStart(Gesture g) { if (!g.OverUI) DragStart.Tell(); }

    static void OnSwipe(Gesture g) { if (!g.OverUI) DragHandler.Tell(g.Movement); }

    static void OnDragEnd(Gesture g) {
        if (g.OverUI) return;
        SwipeEnd.Tell(g.Movement);
        DragEnd.Tell();
    }

    static void OnPinch(Gesture g) {
        if (!g.OverUI && IsInZone(g.First) && IsInZone(g.Second)) Scale.Tell(g.Pinch * PINCH_SCALE_FACTOR, true);
    }

    static bool IsInZone(Vector2 at) => IsBetween(at.X, m_screenWidthScale, Screen.Width) && IsBetween(at.Y, m_screenHeightScale, Screen.Height);

    static bool IsBetween(float at, float scale, float size) => at >= (1 - scale) * size && at <= scale * size;

    // A button that is lost with the focus, or with the mouse, is up as well.
    protected override void OnUpdate() {
        if (!isRightDown && m_bInit && IsMobile && Input.WentDown(Key.MouseRight)) {
            (isRightDown, hasRightDragged, rightStart, isRightOverUI) = (true, false, Input.MousePosition, IsHoveringUI(null));
            RightDragStart.Tell();
        }
        if (!isRightDown) return;
        if (!Input.IsDown(Key.MouseRight)) { EndRightDrag(); return; }
        if (isRightOverUI && !m_bIgnoreJoyStick) return;
        if (Vector2.DistanceSquared(Input.MousePosition, rightStart) <= (float)Pointer.DragThreshold * Pointer.DragThreshold) return;
        m_bIsBlockTouch = hasRightDragged = true;
        RightDragHandler.Tell(Input.MouseMovement);
    }

    void EndRightDrag() {
        if (!isRightDown) return;
        isRightDown = false;
        RightDragEnd.Tell();
        if (!hasRightDragged) return;
        ScaleDone.Tell(m_fLastScaleValue);
        TouchUpReset();
    }
}
