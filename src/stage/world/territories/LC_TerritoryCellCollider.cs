/*
 * Turns pointer events on a map cell into hover, click and double click callbacks, and tints the
 * ground beside the cell. The callbacks and the dragging and double click switches are static, so
 * one registration serves all cells and the map id tells them apart. A release either clicks at
 * once or waits as a pending click: OnUpdate tells it when its time is over, and a second release
 * before then makes a double click of both. The tint and the mark work only after OnCreated has
 * found the nodes beside the cell.
 */
using System.Numerics;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.Stage;

/// <summary>A cell of the map of territories: it can be clicked, clicked twice, and coloured. Its ground, its name and its mark lie beside it.</summary>
public sealed partial class LC_TerritoryCellCollider : Component, IPointerHover, IPointerPress, IRenewed {
    /// <summary>
    /// Measured between two releases on the same cell: at 10.00 and 10.15 they are one double
    /// click, at 10.00 and 10.25 two single ones.
    /// </summary>
    const float DOUBLE_CLICK_TIME = 0.2f;
    static readonly Colour
        HIGHLIGHT_COLOR = new(1, 1, 0), DARK_COLOR = new(0.4f, 0.4f, 0.4f),
        GREEN_COLOR = new(0, 1, 0), ORANGE_COLOR = new(1, 0.5f, 0), RED_COLOR = new(1, 0, 0);

    static Action<int>? s_onClickCallback, s_onHoverEnterCallback, s_onHoverExitCallback;
    static Action<int, float, float, float>? s_onDoubleClickCallback;
    static Action? s_onBeforeRenderCallback;
    static bool s_bIsDragging, s_bDoubleClickDetectionEnabled = true;
    /// <summary>
    /// Shared by all cells, so the first one to reach OnLateUpdate in a frame runs the callback for
    /// the rest. Registering sets it back to -1, so a new callback can still run in a frame that
    /// has already served the former one.
    /// </summary>
    static int s_lastCallbackFrame = -1;

    [Stored] public int m_iMapId;

    ClickWatch press;
    TintedMaterial tile;
    double? m_fPendingClickTime;                        // of a click that may still become the first of two
    int pendingCell;                                    // its number then
    bool m_bIsHovering;
    Transform? m_kNameTransform, m_kChoosedTransform;

    public int GetMapId() => m_iMapId;

    /// <summary>
    /// A pending click keeps the number it was made with, but a double click and the hover
    /// callbacks take the number of their own moment.
    /// </summary>
    public void SetMapId(int mapId) => m_iMapId = mapId;

    /// <summary>Where its name belongs.</summary>
    public Transform? GetNameTransform() => m_kNameTransform;

    /// <summary>
    /// There is one tint, not a stack: the last of the three setters wins, and turning off either
    /// the highlight or the dark brings back the material's first colour.
    /// </summary>
    public void SetHighlight(bool enable) => tile.Set(enable ? HIGHLIGHT_COLOR : null);

    public void SetDark(bool enable) => tile.Set(enable ? DARK_COLOR : null);

    public void SetHighlightByType(int mapType) => tile.Set(mapType switch { 1 => GREEN_COLOR, 2 => ORANGE_COLOR, 3 => RED_COLOR, _ => HIGHLIGHT_COLOR });

    /// <summary>Shows that it is the chosen one.</summary>
    public void SetChoosed(bool bChoosed) { if (m_kChoosedTransform.Alive()) m_kChoosedTransform.SceneObject.Active = bChoosed; }

    // ---- for all cells ----

    public static void RegisterOnClick(Action<int>? callback) => s_onClickCallback = callback;

    /// <summary>Hears the cell, and where it was hit.</summary>
    public static void RegisterOnDoubleClick(Action<int, float, float, float>? callback) => s_onDoubleClickCallback = callback;

    public static void RegisterOnHoverEnter(Action<int>? callback) => s_onHoverEnterCallback = callback;

    public static void RegisterOnHoverExit(Action<int>? callback) => s_onHoverExitCallback = callback;

    /// <summary>The map is being dragged: nobody clicks.</summary>
    public static void SetDragging(bool bDragging) => s_bIsDragging = bDragging;

    /// <summary>Without it a click is told at once.</summary>
    public static void SetDoubleClickDetectionEnabled(bool bEnabled) => s_bDoubleClickDetectionEnabled = bEnabled;

    /// <summary>Is called once in each frame in which there are cells.</summary>
    public static void RegisterOnBeforeRender(Action? callback) => (s_onBeforeRenderCallback, s_lastCallbackFrame) = (callback, -1);

    public static void UnregisterOnBeforeRender() => s_onBeforeRenderCallback = null;

    /// <summary>
    /// Also puts the two switches back to their first state, so a drag that was never ended can't
    /// silence the next map.
    /// </summary>
    public static void ClearAllCallbacks() {
        (s_onClickCallback, s_onDoubleClickCallback, s_onHoverEnterCallback, s_onHoverExitCallback, s_onBeforeRenderCallback) = (null, null, null, null, null);
        (s_bIsDragging, s_bDoubleClickDetectionEnabled) = (false, true);
    }

    // ---- its life ----

    protected override void OnCreated() {
        m_kNameTransform = Beside("name");
        m_kChoosedTransform = Beside("Choosed");
        if (m_kNameTransform == null) Log.Warning($"[LC_TerritoryCellCollider] {Name} 缺少 name 节点", this);
        // Without this node tile stays at its default, which has no material, and each later tint
        // does nothing.
        if (Beside("dikuai") is { } ground) tile = new(ground.SceneObject.Get<Renderer>());
        else Log.Warning($"[LC_TerritoryCellCollider] {Name} 缺少 dikuai 节点", this);
        SetChoosed(false);
    }

    void IRenewed.Renew() => SetHighlight(false);

    protected override void OnUpdate() {
        if (m_fPendingClickTime is not { } at || Input.Time - at < DOUBLE_CLICK_TIME) return;
        // Forgotten before it is told, or the next update would tell the same click again.
        m_fPendingClickTime = null;
        Click(pendingCell);
    }

    protected override void OnLateUpdate() {
        if (s_onBeforeRenderCallback == null || s_lastCallbackFrame == Time.Frame) return;
        s_lastCallbackFrame = Time.Frame;
        s_onBeforeRenderCallback.Tell();
    }

    /// <summary>A map that closes in the middle of a click forgets it.</summary>
    protected override void OnDisabled() {
        // The hover is ended here too, so listeners hear an exit even if the pointer never leaves
        // the disabled cell.
        press = default;
        m_fPendingClickTime = null;
        Hover(false);
    }

    // ---- the pointer ----

    void IPointerPress.OnPointerDown(PointerEvent e) => press.Begin(e);

    void IPointerPress.OnPointerUp(PointerEvent e) {
        // The watch is asked before the drag flag, so it hears of the release even when a drag
        // makes it count for nothing.
        if (!press.End(e) || s_bIsDragging) return;
        double now = Input.Time;
        if (!s_bDoubleClickDetectionEnabled) Click(m_iMapId);
        else if (m_fPendingClickTime is not { } first || now - first >= DOUBLE_CLICK_TIME) {
            // The new click would overwrite the old one and lose it. With one pending from 10.00
            // and a release at 10.21 that comes before OnUpdate, the first is told here and the
            // second waits from 10.21.
            if (m_fPendingClickTime != null) Click(pendingCell);   // in the frame in which it was due
            (m_fPendingClickTime, pendingCell) = (now, m_iMapId);
        } else {
            // Neither of the two releases is told as a single click, even when the ray in
            // DoubleClick hits nothing.
            m_fPendingClickTime = null;
            DoubleClick(e.Position);
        }
    }

    void IPointerHover.OnPointerEnter(PointerEvent e) => Hover(true);

    void IPointerHover.OnPointerExit(PointerEvent e) => Hover(false);

    void Hover(bool isOver) {
        // Only a change is told, so OnDisabled after a normal exit doesn't report a second one.
        if (m_bIsHovering == isOver) return;
        m_bIsHovering = isOver;
        (isOver ? s_onHoverEnterCallback : s_onHoverExitCallback).Tell(m_iMapId);
    }

    void Click(int mapId) {
        if (s_onClickCallback != null) s_onClickCallback.Tell(mapId);
        else Log.Warning($"[LC_TerritoryCellCollider] 单击回调未注册，mapId={mapId}", this);
    }

    /// <summary>
    /// The id is this cell's, but the point is that of whatever the ray from the main camera hits.
    /// Without a camera or a hit nothing is told.
    /// </summary>
    void DoubleClick(Vector2 at) {
        if (Camera.Main is not { } camera || !Physics.RayCast(camera.ScreenRay(at), out var hit, layers: -1)) return;
        if (s_onDoubleClickCallback != null) s_onDoubleClickCallback.Tell(m_iMapId, hit.Point.X, hit.Point.Y, hit.Point.Z);
        else Log.Warning($"[LC_TerritoryCellCollider] 双击回调未注册，mapId={m_iMapId}", this);
    }

    /// <summary>
    /// Takes the first of the parent's children whose name starts this way, with case counting:
    /// "name" finds "name_01" but not "Name". A cell without a parent has nothing beside it.
    /// </summary>
    Transform? Beside(string start) {
        if (Transform.Parent is not { } parent) return null;
        for (int i = 0; i < parent.ChildCount; i++) if (parent.Child(i).Name.StartsWith(start, StringComparison.Ordinal)) return parent.Child(i);
        return null;
    }
}
