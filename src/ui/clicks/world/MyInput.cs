using System.Numerics;
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using Game.Collider;

namespace Client.UI;

/// <summary>
/// What pointers mean in the world: which unit or which ground lies under them, and how they turn the camera. The scripts set the callbacks and say what
/// follows. What fingers do stands in the second file, what a mouse hovers over in the third.
/// </summary>
public sealed partial class MyInput : Component {
    const float RAYCAST_MAX_DISTANCE = 2100;
    const int RAYCAST_BUFFER_SIZE = 16;

    static readonly List<CastHit> kResHits = new(RAYCAST_BUFFER_SIZE);
    static readonly List<PointerHit> uiHits = [];
    static MyInput? own;
    static bool m_bInit;

    /// <summary>One of <see cref="Tq5GameMode"/>.</summary>
    public static int m_iCurGameMode = (int)Tq5GameMode.Fashion;
    /// <summary>Taps select nobody: the camera is being turned, or a skill aimed.</summary>
    public static bool m_bIsBlockTouch;
    /// <summary>A tap also tells where it was.</summary>
    public static bool m_bIsShiftKeyPressing;
    /// <summary>A drag with the right button that begins on the interface turns the camera all the same.</summary>
    public static bool m_bIgnoreJoyStick;

    // Kept for the scripts.
    public static int m_iPlayerMoveMode = 1, m_iSelectButton, m_iMoveButton, m_iCameraDragMode, m_iLastScale;
    public static bool m_bIsShowPathGfx = true, m_bIsUIDragging, m_bIsCursorLoading, m_bIgnoreUIOnScroll;
    public static bool m_bEnableMouseMove = true, m_bEnableKeyboardMove = true, m_bIsCtrlKeyPressing, m_bIsCameraDragging;
    public static float m_fPlayingPathGFXDuration = 0.5f, m_fPlayingPathGFXTick, m_fMoveTick, m_fLastScaleValue;
    public const float m_fTickDuration = 0.1f, RIGHT_DRAG_SCALE_FACTOR = 0.02f;
    public const int SCALE_DONE_FRAME_THRESHOLD = 10;
    public static Action<Vector2>? DoubleRightTap, onMouseMove;
    public static Action<bool>? LeftMouseClick;

    // ---- what the scripts say, and hear ----

    /// <summary>The kind of a unit, as <see cref="MyTouchType"/>. Without it there is only ground.</summary>
    public static Func<long, int>? GetUnitType;
    /// <summary>Whether a unit can be aimed at.</summary>
    public static Func<long, bool>? CanUnitSelect;
    /// <summary>Place, unit or none, whether it was a click, and which way the surface faces.</summary>
    public static Action<Vector3, CP_ColliderBase?, bool, Vector3>? TouchRaycastPos;
    /// <summary>Each tap, and each touch of the interface, in pixels.</summary>
    public static Action<Vector3>? TouchScreenPos;
    /// <summary>A tap with the key for it held.</summary>
    public static Action<Vector3>? ShiftSingleTap;
    /// <summary>Somebody else is aimed at: kind and number, or nothing.</summary>
    public static Action<int?, long?>? ForceSelectUnit;
    /// <summary>Pixels that a finger has moved.</summary>
    public static Action<Vector2>? DragHandler, SwipeEnd;
    public static Action? DragStart, DragEnd, ShowPathDestGfx;
    /// <summary>The right button turns the camera.</summary>
    public static Action<Vector2>? RightDragHandler;
    public static Action? RightDragStart, RightDragEnd;
    /// <summary>Two fingers come nearer or go apart.</summary>
    public static Action<float, bool>? Scale;
    public static Action<float>? ScaleDone;

    /// <summary>Set by what hovers over the world: takes a click and says so.</summary>
    internal static Func<Vector3, bool>? HudClick;

    /// <summary>Begins to listen.</summary>
    public static void Init() {
        if (m_bInit) return;
        m_bInit = true;
        if (!own.Alive() && Scene.Find<MyInput>() == null) {
            var holder = new SceneObject("MyInput") { Scene = Scene.Persistent };
            holder.Add<MyInput>();
        }
        Gestures.Tapped += OnTap;
        Gestures.Touched += OnTouch;
        Gestures.DragStarted += OnDragStart;
        Gestures.Dragged += OnSwipe;
        Gestures.DragEnded += OnDragEnd;
        Gestures.Pinched += OnPinch;
    }

    /// <summary>Listens no longer. What was going on ends.</summary>
    public static void UnInit() {
        if (!m_bInit) return;
        m_bInit = false;
        Gestures.Tapped -= OnTap;
        Gestures.Touched -= OnTouch;
        Gestures.DragStarted -= OnDragStart;
        Gestures.Dragged -= OnSwipe;
        Gestures.DragEnded -= OnDragEnd;
        Gestures.Pinched -= OnPinch;
        if (own.Alive()) own.EndRightDrag();
        TouchUpReset();
        SkillInputManager.Instance.SetState((int)SkillState.Regular, -1, -1);
        (TouchRaycastPos, GetUnitType, ShiftSingleTap, ShowPathDestGfx, ForceSelectUnit) = (null, null, null, null, null);
        (cp, isCursorAdsorbed, m_bIsHoverOnUnit) = (null, false, false);
    }

    // ---- what lies under a point ----

    /// <summary>The layer of the ground.</summary>
    public static int GROUND_LAYER => UT_Layer.ID_GROUND;

    /// <summary>The nearest unit, also one behind the ground, else the ground. For a movement only the ground counts.</summary>
    public static TouchRayData? GetTouchRaycastData(Vector3 position, bool isMovement) {
        if (!m_bInit || LC_WorldManager.Instance.m_kMainCamera is not { } camera) return null;
        int layers = isMovement ? 1 << GROUND_LAYER : -1;
        Physics.RayCastAll(camera.ScreenRay(position.AsVector2()), RAYCAST_MAX_DISTANCE, layers, most: RAYCAST_BUFFER_SIZE, into: kResHits);
        TouchRayData? found = null;
        foreach (var hit in kResHits) {
            if (found == null && hit.Collider!.SceneObject.Layer == GROUND_LAYER) {
                found = new(MyTouchType.None, hit, null);
                if (isMovement) break;
            } else if (CP_ColliderBase.GetColliderBase(hit.Collider!) is { } unit && TypeOf(unit) is var type && type != MyTouchType.WalkUnitArea) {
                found = new(type, hit, unit);
                break;
            }
        }
        kResHits.Clear();
        return found;
    }

    /// <summary>Puts the nearest of the first hits in front; equally far ones keep their order.</summary>
    public static void SortRaycastHitsByDistance(CastHit[] hits, int count) {
        for (int i = 1; i < count; i++) {
            var hit = hits[i];
            int at = i;
            for (; at > 0 && hits[at - 1].Distance > hit.Distance; at--) hits[at] = hits[at - 1];
            hits[at] = hit;
        }
    }

    static MyTouchType TypeOf(CP_ColliderBase unit) => (MyTouchType)GetUnitType.Ask(unit.m_iUUID, (int)MyTouchType.WalkUnitArea);

    /// <summary>A tap or a click at a point: true when it has met a unit.</summary>
    public static bool PointerSelection(Vector3 position) {
        if (m_bIsBlockTouch || HudClick.Ask(position, false) || IsUI(position)) return false;
        if (SkillInputManager.Instance.GetState() != (int)SkillState.Regular) return false;
        if (GetTouchRaycastData(position, false) is not { } found) return false;
        if (m_bIsShiftKeyPressing) ShiftSingleTap.Tell(found.RayHit.Point);
        if (found.HitComponent == null) return false;
        Tell(found, true);
        return true;
    }

    /// <summary>A click that says where to go.</summary>
    public static void PointerMovement(Vector3 position) {
        var skill = SkillInputManager.Instance;
        if (IsUI(position) || skill.GetState() != (int)SkillState.Regular || skill.IsInMoveCooldown()) return;
        LC_CursorManager.Instance.SetCursorType((int)enum_CursorType.NormalAble, true);
        if (GetTouchRaycastData(position, true) is { } found) Tell(found, true);
    }

    static void Tell(in TouchRayData found, bool isClick) => TouchRaycastPos.Tell(found.RayHit.Point, found.HitComponent, isClick, found.RayHit.Normal);

    // Another finger may well hold the stick.
    static bool IsUI(Vector3 position) => Pointer.Cast(position.AsVector2(), uiHits).Count > 0;

    /// <summary>Whether the pointer is over the interface; what has one of the tags doesn't count.</summary>
    public static bool IsHoveringUI(string[]? excludeTags) => Pointer.IsOverUI(excludeTags ?? []);

    /// <summary>How far the mouse has moved in this frame.</summary>
    public static void GetMouseDeltaPosition(out float x, out float y) => (x, y) = (Input.MouseMovement.X, Input.MouseMovement.Y);

    /// <summary>Scripts follow the wheel themselves: this changes nothing.</summary>
    public static void HandleScroll(float y) { }

    /// <summary>Taps and cursor are as if nothing had been pressed.</summary>
    public static void TouchUpReset() {
        var cursor = LC_CursorManager.Instance;
        m_bIsBlockTouch = m_bIsCameraDragging = cursor.m_bBlockNode = false;
        if (cursor.m_eCurCursorType != enum_CursorType.NormalAble) cursor.SetCursorType((int)enum_CursorType.NormalAble, false);
        m_bIsShowPathGfx = true;
        m_fPlayingPathGFXTick = m_fMoveTick = 0;
    }

    // ---- the program ----

    protected override void OnEnabled() {
        own = this;
        App.FocusChanged += OnFocus;
        App.PauseChanged += OnPause;
    }

    protected override void OnDisabled() {
        App.FocusChanged -= OnFocus;
        App.PauseChanged -= OnPause;
        EndRightDrag();
        if (own == this) own = null;
    }

    static bool IsMobile => m_iCurGameMode == (int)Tq5GameMode.Mobile;

    static void OnFocus(bool hasFocus) {
        var cursor = LC_CursorManager.Instance;
        if (IsMobile) return;
        if (hasFocus) cursor.OnFocusRestore();
        else if (!cursor.m_bIsAttachMode && cursor.m_bVisible) cursor.ResetCursor();
    }

    static void OnPause(bool isPaused) {
        if (isPaused || IsMobile) LC_CursorManager.Instance.ResetCursor();
        else LC_CursorManager.Instance.SetCursorType((int)enum_CursorType.NormalAble, true);
    }
}
