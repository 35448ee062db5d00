using System.Numerics;
using Client.Base;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Game.Collider;

namespace Client.UI;

// What the mouse is over, and whom it snaps to.
public sealed partial class MyInput {
    const float m_fStayHoverTickDuration = 0.9f;

    static readonly List<CastHit> sweep = [];
    static MyTouchType m_eHoverTouchType;
    static float m_fStayHoverTick;
    static CP_ColliderBase? cp;                         // whom it has snapped to

    /// <summary>The mouse is over a unit; it has been over units of this kind for a while.</summary>
    public static bool m_bIsHoverOnUnit, m_bIsHoldHover;
    /// <summary>The mouse snaps to units near it; it has found one.</summary>
    public static bool isNeedAdsorb, isCursorAdsorbed;
    /// <summary>Where that unit is on the screen.</summary>
    public static Vector2 m_kCursorPos;
    /// <summary>How far it snaps, in metres.</summary>
    public static float worldRadius = 1;

    /// <summary>
    /// Tells what the mouse is over, and shows with the cursor what a click would do. The scripts call it in each frame in which that counts.
    /// </summary>
    public static void InputBase_On_Hover() {
        var at = Input.MousePosition;
        if (at.X < 0 || at.X > Screen.Width || at.Y < 0 || at.Y > Screen.Height) return;
        if (isNeedAdsorb) { UpdateAdsorb(); return; }
        var cursor = LC_CursorManager.Instance;
        m_bIsHoverOnUnit &= !cursor.m_bBlockNode;
        if (cursor.m_bBlockNode) return;
        if (SkillInputManager.Instance.GetState() == (int)SkillState.ReleasingSkill) { m_bIsHoverOnUnit = false; return; }
        isCursorAdsorbed = false;
        if (GetTouchRaycastData(new(at, 0), false) is not { } found) {
            m_bIsHoverOnUnit = false;
            cursor.SetCursorType((int)enum_CursorType.NormalAble, false);       // the sky: a click does nothing
            return;
        }
        m_bIsHoverOnUnit = found.HitComponent != null;
        Tell(found, false);
        if (!m_bIsHoverOnUnit || found.touchType != m_eHoverTouchType) (m_eHoverTouchType, m_fStayHoverTick, m_bIsHoldHover) = (found.touchType, 0, false);
        else {
            m_fStayHoverTick += Time.Delta;
            m_bIsHoldHover |= m_fStayHoverTick >= m_fStayHoverTickDuration;
        }
        cursor.SetCursorType((int)(found.touchType switch {
            MyTouchType.TravelPoint => enum_CursorType.Door,
            MyTouchType.ChatNPC => m_bIsHoldHover ? enum_CursorType.ChatFinal : enum_CursorType.Chat,
            MyTouchType.Enemy => enum_CursorType.Attack,
            _ => enum_CursorType.NormalAble
        }), false);
    }

    // ---- aim assist ----

    /// <summary>After <see cref="isNeedAdsorb"/> was changed.</summary>
    public static void SetNeedAdsorb() {
        if (!isNeedAdsorb || IsHoveringUI(null)) (cp, isCursorAdsorbed) = (null, false);
        else TellTarget(null);
    }

    /// <summary>Snaps to whoever is near the mouse.</summary>
    public static void UpdateAdsorb() {
        var now = PerformSphereCast(Input.MousePosition);
        bool isOther = now != cp;
        (cp, isCursorAdsorbed) = (now, now != null);
        if (now != null && Camera.Main is { } camera) {
            var middle = now.SceneObject.GetBelow<Collider>() is { } collider ? collider.Bounds.Centre : now.Transform.Position;
            m_kCursorPos = camera.WorldToScreen(middle).AsVector2();
        }
        if (isOther) TellTarget(now);
    }

    /// <summary>The nearest unit that one can aim at close to a point of the screen.</summary>
    public static CP_ColliderBase? PerformSphereCast(Vector2 screenPoint) {
        if (Camera.Main is not { } camera) return null;
        Physics.SweepAll(Probe.Sphere(worldRadius), camera.ScreenRay(screenPoint), into: sweep);
        CP_ColliderBase? nearest = null;
        foreach (var hit in sweep) {
            if (CP_ColliderBase.GetColliderBase(hit.Collider!) is not { } unit) continue;
            if (!CanUnitSelect.Ask(unit.m_iUUID, true)) continue;
            nearest = unit;
            break;
        }
        sweep.Clear();
        return nearest;
    }

    /// <summary>The number of the unit that it has snapped to; -1: none.</summary>
    public long GetAdsorbedUUID() => isCursorAdsorbed && cp.Alive() ? cp.m_iUUID : -1;

    static void TellTarget(CP_ColliderBase? unit) => ForceSelectUnit.Tell(unit?.m_iType, unit?.m_iUUID);
}
