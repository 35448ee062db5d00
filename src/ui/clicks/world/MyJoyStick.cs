using System.Numerics;
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using Game.Collider;

namespace Client.UI;

/// <summary>
/// Where the player wants to go: a stick on the screen, or the keys for it, through the same events. A finger that has the stick comes before the keys.
/// A tap on its area, which is no drag, still picks what lies there in the world.
/// </summary>
public sealed partial class MyJoyStick : Joystick {
    const string ActionName_MoveForward = "MoveForward", ActionName_MoveBackward = "MoveBackward", ActionName_MoveLeft = "MoveLeft", ActionName_MoveRight = "MoveRight";
    const float Farthest = 100;

    /// <summary>Turns about the pad and shows the direction while there is one.</summary>
    [Stored] public UIRect? ThumbArrow { get; set; }
    /// <summary>The arrow only knows four directions.</summary>
    [Stored] public bool FourWay { get; set; }
    /// <summary>Is half as strong while no finger is there.</summary>
    [Stored] public UIGroup? ThumbGroup { get; set; }

    bool kInputMove, hasDragged;
    int m_recoveryLastKeyboardMask = -1;
    bool m_recoveryLastKeyboardBlocked;

    public override void OnPointerDown(PointerEvent e) {
        bool wasFree = PointerId < 0;
        base.OnPointerDown(e);
        if (!wasFree || PointerId < 0) return;
        kInputMove = hasDragged = false;
        if (ThumbGroup.Alive()) ThumbGroup.Alpha = 1;
    }

    public override void OnDrag(PointerEvent e) {
        base.OnDrag(e);
        hasDragged |= e.PointerId == PointerId && Pointer.PassedThreshold(e);
    }

    public override void OnPointerUp(PointerEvent e) {
        bool isOwn = PointerId >= 0 && e.PointerId == PointerId;
        base.OnPointerUp(e);
        if (!isOwn || PointerId >= 0) return;
        MyInput.m_bIgnoreJoyStick = false;
        if (ThumbGroup.Alive()) ThumbGroup.Alpha = 0.5f;
        if (!hasDragged && e.CanClick) SelectUnit(e.Position);
    }

    protected override void OnUpdate() {
        FollowKeys();
        base.OnUpdate();
        if (!ThumbArrow.Alive()) return;
        ThumbArrow.SceneObject.Active = Value != default;
        if (Value == default) return;
        float angle = MathF.Atan2(Value.Y, Value.X) * 180 / MathF.PI;
        if (FourWay) angle = 90 * MathF.Floor((angle + 405) % 360 / 90);
        ThumbArrow.LocalEulerAngles = new(0, 0, angle - 90);
    }

    protected override void OnDisabled() {
        kInputMove = false;
        base.OnDisabled();
    }

    void FollowKeys() {
        var input = InputSystemManager.Instance;
        bool forward = input.GetInputKey(ActionName_MoveForward), backward = input.GetInputKey(ActionName_MoveBackward);
        bool left = input.GetInputKey(ActionName_MoveLeft), right = input.GetInputKey(ActionName_MoveRight);
        bool isBlocked = LC_WorldManager.Instance.GetInputBlock();
        int mask = (forward ? 1 : 0) | (backward ? 2 : 0) | (left ? 4 : 0) | (right ? 8 : 0);
        if (mask != m_recoveryLastKeyboardMask || mask != 0 && isBlocked != m_recoveryLastKeyboardBlocked) Trace(input, mask, isBlocked);
        if (PointerId >= 0) return;                     // a finger leads
        var way = isBlocked ? default : new Vector2((mask >> 3 & 1) - (mask >> 2 & 1), (mask & 1) - (mask >> 1 & 1));
        if (way != default) (Value, kInputMove) = (Vector2.Normalize(way), true);
        else if (kInputMove) (Value, kInputMove) = (default, false);
    }

    void Trace(InputSystemManager input, int mask, bool isBlocked) {
        (m_recoveryLastKeyboardMask, m_recoveryLastKeyboardBlocked) = (mask, isBlocked);
        Log.Info($"[RecoveryInputTrace] kind=joystick-poll frame={Time.Frame} mask={mask} forward={(mask & 1) != 0} backward={(mask & 2) != 0} left={(mask & 4) != 0} right={(mask & 8) != 0}"
            + $" blocked={isBlocked} rawWorldBlock={LC_WorldManager.Instance.RecoveryRawInputBlock} canHandle={input.bCanHandleInput} inputFieldFocus={input.RecoveryIsInputFieldFocus}"
            + $" capturingKey={input.RecoveryIsCapturingKey} selectedInputType={(PointerId >= 0 ? "Joystick" : kInputMove ? "Key" : "None")} active={SceneObject.ActiveInTree} enabled={Enabled}");
    }

    // What hovers over the world comes first.
    static void SelectUnit(Vector2 at) {
        if (LC_WorldManager.Instance.m_kMainCamera is not { } camera || !Physics.RayCast(camera.ScreenRay(at), out var hit, Farthest)) return;
        if (MyInput.HudClick?.Invoke(new(at, 0)) == true) return;
        if (CP_ColliderBase.GetColliderBase(hit.Collider!) is { } unit && MyInput.TouchRaycastPos is { } listener && !Callbacks.HasEnded(listener)) listener(hit.Point, unit, true, hit.Normal);
    }
}
