/*
 * Turns pointer events on one building into calls that carry its map id. The callbacks and the
 * switches for dragging and interaction are static, so one registration serves all buildings,
 * while the press, the hover state and the tint belong to each. OnCreated finds the renderer and
 * the collider that the tint and the collider methods work on. A click goes through ClickWatch and
 * then the switches; entering, leaving and disabling all go through Hover, which keeps highlight
 * and callbacks in step.
 */
using System.Numerics;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Stage;

/// <summary>A building on the map of territories: it can be clicked, and lights up under the pointer.</summary>
public sealed partial class LC_TerritoryBuildingCollider : Component, IPointerHover, IPointerPress, IRenewed {
    static readonly Colour HIGHLIGHT_COLOR = new(1, 1, 0);

    /// <summary>
    /// One listener each: registering replaces the one before, and null takes it away.
    /// </summary>
    static Action<int>? s_onClickCallback, s_onHoverEnterCallback, s_onHoverExitCallback;
    static bool s_bIsDragging, s_bIsInteractionEnabled = true;

    [Stored] public int m_iMapId, m_eMapType;

    /// <summary>
    /// Must not be readonly: ClickWatch is a struct that changes itself, and Begin would then write
    /// to a copy.
    /// </summary>
    ClickWatch press;
    TintedMaterial building;
    bool m_bIsHovering, m_bColliderOriginalEnabled = true;
    Collider? m_kBuildingCollider;

    public int GetMapId() => m_iMapId;

    public void SetMapId(int mapId) => m_iMapId = mapId;

    public int GetMapType() => m_eMapType;

    public void SetMapType(int mapType) => m_eMapType = mapType;

    public void SetVisible(bool visible) => SceneObject.Active = visible;

    /// <summary>
    /// Leaves m_bIsHovering alone, so a highlight set from outside lasts only until the pointer
    /// next leaves the building.
    /// </summary>
    public void SetHighlight(bool enable) => building.Set(enable ? HIGHLIGHT_COLOR : null);

    public void SetColliderEnabled(bool enabled) { if (m_kBuildingCollider.Alive()) m_kBuildingCollider.Enabled = enabled; }

    /// <summary>As it was made.</summary>
    public void RestoreColliderState() => SetColliderEnabled(m_bColliderOriginalEnabled);

    /// <summary>Where its name belongs.</summary>
    public Vector3 GetNameTransformPosition() => (Transform.Parent?.Find("judian") ?? Transform).Position;

    // ---- for all buildings ----

    public static void RegisterOnClick(Action<int>? callback) => s_onClickCallback = callback;

    public static void RegisterOnHoverEnter(Action<int>? callback) => s_onHoverEnterCallback = callback;

    public static void RegisterOnHoverExit(Action<int>? callback) => s_onHoverExitCallback = callback;

    /// <summary>The map is being dragged: nobody clicks.</summary>
    public static void SetDragging(bool bDragging) => s_bIsDragging = bDragging;

    /// <summary>They take clicks, and light up.</summary>
    public static void SetInteractionEnabled(bool bEnabled) => s_bIsInteractionEnabled = bEnabled;

    /// <summary>
    /// Resets the switches too, because as statics they outlive the buildings, and a drag left on
    /// would block the clicks of the next map.
    /// </summary>
    public static void ClearAllCallbacks() {
        (s_onClickCallback, s_onHoverEnterCallback, s_onHoverExitCallback) = (null, null, null);
        (s_bIsDragging, s_bIsInteractionEnabled) = (false, true);
    }

    // ---- its life ----

    protected override void OnCreated() {
        var renderer = SceneObject.Get<Renderer>();
        building = new(renderer);
        m_kBuildingCollider = SceneObject.Get<Collider>();
        // Has to be read before anybody calls SetColliderEnabled, since RestoreColliderState goes
        // back to this value.
        m_bColliderOriginalEnabled = m_kBuildingCollider?.Enabled ?? true;
        if (renderer == null) Lacks("缺少 Renderer 组件"); else if (!building.HasColour) Lacks("材质缺少 _BaseColor 属性");
        if (m_kBuildingCollider == null) Lacks("缺少 Collider 组件");
    }

    void Lacks(string what) => Log.Warning($"[LC_TerritoryBuildingCollider] {Name} {what}", this);

    void IRenewed.Renew() => SetHighlight(false);

    /// <summary>A map that closes in the middle of a click forgets it.</summary>
    protected override void OnDisabled() {
        press = default;
        // If the pointer was over it, this also sends the exit callback, so listeners aren't left
        // with an open hover.
        Hover(false);
    }

    // ---- the pointer ----

    void IPointerPress.OnPointerDown(PointerEvent e) => press.Begin(e);

    void IPointerPress.OnPointerUp(PointerEvent e) {
        // End comes first so that the press is forgotten even when the click is then refused. Up 3
        // and 4 pixels away from down is a distance of 5, which is no longer a click.
        if (!press.End(e) || s_bIsDragging || !s_bIsInteractionEnabled) return;
        if (s_onClickCallback != null) s_onClickCallback.Tell(m_iMapId);
        else Log.Warning($"[LC_TerritoryBuildingCollider] 单击回调未注册，mapId={m_iMapId}", this);
    }

    void IPointerHover.OnPointerEnter(PointerEvent e) { if (s_bIsInteractionEnabled) Hover(true); }

    /// <summary>
    /// Doesn't ask for the switch, unlike entering: a building that was lit when interaction went
    /// off must still go dark.
    /// </summary>
    void IPointerHover.OnPointerExit(PointerEvent e) => Hover(false);

    void Hover(bool isOver) {
        // Only a change goes on, so enter and exit calls alternate, and an exit without an enter
        // is silent.
        if (m_bIsHovering == isOver) return;
        m_bIsHovering = isOver;
        SetHighlight(isOver);
        (isOver ? s_onHoverEnterCallback : s_onHoverExitCallback).Tell(m_iMapId);
    }
}
