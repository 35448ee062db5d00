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
    const string
        ActionName_MoveForward = "MoveForward", ActionName_MoveBackward = "MoveBackward",
        ActionName_MoveLeft = "MoveLeft", ActionName_MoveRight = "MoveRight";
    const float Farthest = 100;

    /// <summary>Turns about the pad and shows the direction while there is one.</summary>
    [Stored] public UIRect? ThumbArrow { get; set; }
    /// <summary>The arrow only knows four directions.</summary>
    [Stored] public bool FourWay { get; set; }
    /// <summary>Is half as strong while no finger is there.</summary>
    [Stored] public UIGroup? ThumbGroup { get; set; }
    /// <summary>The share of its way to the finger that the thumb goes in a second; 0: it is there at once.</summary>
    [Stored] public float ThumbMoveSpeed { get; set; }
    /// <summary>A press beside the middle already moves; else the finger has to.</summary>
    [Stored] public bool NoOffsetThumb { get; set; }

    /// <summary>The part of what it lies in, usually the screen, that takes the finger.</summary>
    [Stored] public JoystickArea Area { get; set { field = value; TakeArea(); } }

    /// <summary>Where the middle of the pad can be with all of the pad still on the area, counted from its anchor.</summary>
    public Rect inSideRect {
        get {
            if (Transform is not UIRect { Area: var area, AnchoredPosition: var at }) return default;
            return Rect.Between(at.X + area.XMin + Radius, at.Y + area.YMin + Radius, at.X + area.XMax - Radius, at.Y + area.YMax - Radius);
        }
    }

    bool kInputMove, hasDragged;
    Vector2? finger;                                    // leads from its first move on
    Vector2 thumbOffset;
    int steps;                                          // frames that it has led
    int m_recoveryLastKeyboardMask = -1;
    bool m_recoveryLastKeyboardBlocked;

    /// <summary>The thumb and the arrow wait for the second step, and so does whoever is led.</summary>
    protected override bool IsLate => Leads && steps < 2;

    bool Leads => PointerId >= 0 && finger != null;

    // ---- the finger ----

    public override void OnPointerDown(PointerEvent e) {
        bool wasFree = PointerId < 0;
        if (wasFree) (finger, thumbOffset, steps, hasDragged) = (null, default, 0, false);
        base.OnPointerDown(e);
        if (wasFree && !NoOffsetThumb) finger = null;
    }

    protected override void Follow(Vector2 at) => finger = at;

    public override void OnDrag(PointerEvent e) {
        base.OnDrag(e);
        hasDragged |= e.PointerId == PointerId && Pointer.HasMoved(e);
    }

    public override void OnPointerUp(PointerEvent e) {
        bool isOwn = PointerId >= 0 && e.PointerId == PointerId;
        base.OnPointerUp(e);
        if (!isOwn || PointerId >= 0) return;
        MyInput.m_bIgnoreJoyStick = kInputMove = false;
        Fade();
        if (!hasDragged && e.CanClick) SelectUnit(e.Position);
    }

    void Fade() { if (ThumbGroup.Alive()) ThumbGroup.Alpha = 0.5f; }

    // A finger that is held still leads on, and the thumb comes after it.
    void FollowFinger() {
        if (!Leads || OffsetOf(finger!.Value) is not { } offset) return;
        kInputMove = false;
        if (ThumbGroup.Alive()) ThumbGroup.Alpha = 1;
        if (ThumbMoveSpeed > 0) offset = Vector2.Lerp(thumbOffset, offset, Math.Min(ThumbMoveSpeed * Time.Delta, 1));
        steps++;
        if (!IsLate) thumbOffset = offset;
        Lead(offset, !IsLate);
    }

    // ---- from frame to frame ----

    protected override void OnCreated() => Log.Info($"[RecoveryInputTrace] kind=joystick-lifecycle frame={Time.Frame} state=awake "
        + $"object={SceneObject.Name} active={SceneObject.ActiveInTree} enabled={Enabled}");

    protected override void OnEnabled() {
        base.OnEnabled();
        TakeArea();
    }

    protected override void OnUpdate() {
        FollowKeys();
        FollowFinger();
        base.OnUpdate();
        if (!ThumbArrow.Alive()) return;
        bool isShown = Value != default && !IsLate;
        ThumbArrow.SceneObject.Active = isShown;
        if (!isShown) return;
        float angle = MathF.Atan2(Value.Y, Value.X) * 180 / MathF.PI;
        if (FourWay) angle = 90 * MathF.Floor((angle + 405) % 360 / 90);
        ThumbArrow.LocalEulerAngles = new(0, 0, angle - 90);
    }

    protected override void OnDisabled() {
        kInputMove = false;
        base.OnDisabled();
        Fade();
    }

    // Its own rectangle is what takes the finger.
    void TakeArea() {
        if (Area == JoystickArea.UserDefined || !Enabled || Transform is not UIRect rect) return;
        float left = Area is JoystickArea.Right or JoystickArea.TopRight or JoystickArea.BottomRight ? 0.5f : 0;
        float right = Area is JoystickArea.Left or JoystickArea.TopLeft or JoystickArea.BottomLeft ? 0.5f : 1;
        float bottom = Area is JoystickArea.Top or JoystickArea.TopLeft or JoystickArea.TopRight ? 0.5f : 0;
        float top = Area is JoystickArea.Bottom or JoystickArea.BottomLeft or JoystickArea.BottomRight ? 0.5f : 1;
        rect.SetAnchors(new(left, bottom), new(right, top));
        (rect.AnchoredPosition, rect.SizeDelta) = (default, default);
    }

    // ---- the keys ----

    void FollowKeys() {
        var input = InputSystemManager.Instance;
        bool forward = input.GetInputKey(ActionName_MoveForward), backward = input.GetInputKey(ActionName_MoveBackward);
        bool left = input.GetInputKey(ActionName_MoveLeft), right = input.GetInputKey(ActionName_MoveRight);
        bool isBlocked = LC_WorldManager.Instance.GetInputBlock();
        int mask = (forward ? 1 : 0) | (backward ? 2 : 0) | (left ? 4 : 0) | (right ? 8 : 0);
        if (mask != m_recoveryLastKeyboardMask || mask != 0 && isBlocked != m_recoveryLastKeyboardBlocked) Trace(input, mask, isBlocked);
        if (Leads) return;
        var way = isBlocked ? default : new Vector2((mask >> 3 & 1) - (mask >> 2 & 1), (mask & 1) - (mask >> 1 & 1));
        if (way != default) (Value, kInputMove) = (Vector2.Normalize(way), true);
        else if (kInputMove) (Value, kInputMove) = (default, false);
    }

    void Trace(InputSystemManager input, int mask, bool isBlocked) {
        (m_recoveryLastKeyboardMask, m_recoveryLastKeyboardBlocked) = (mask, isBlocked);
        string selected = Leads ? "Joystick" : kInputMove ? "Key" : "None";
        Log.Info($"[RecoveryInputTrace] kind=joystick-poll frame={Time.Frame} mask={mask} "
            + $"forward={(mask & 1) != 0} backward={(mask & 2) != 0} left={(mask & 4) != 0} right={(mask & 8) != 0} "
            + $"blocked={isBlocked} rawWorldBlock={LC_WorldManager.Instance.RecoveryRawInputBlock} canHandle={input.bCanHandleInput} "
            + $"inputFieldFocus={input.RecoveryIsInputFieldFocus} capturingKey={input.RecoveryIsCapturingKey} "
            + $"selectedInputType={selected} active={SceneObject.ActiveInTree} enabled={Enabled}");
    }

    // What hovers over the world comes first.
    static void SelectUnit(Vector2 at) {
        if (LC_WorldManager.Instance.m_kMainCamera is not { } camera || !Physics.RayCast(camera.ScreenRay(at), out var hit, Farthest)) return;
        if (MyInput.HudClick.Ask(new Vector3(at, 0), false)) return;
        if (CP_ColliderBase.GetColliderBase(hit.Collider!) is { } unit) MyInput.TouchRaycastPos.Tell(hit.Point, unit, true, hit.Normal);
    }
}
