using System.Globalization;
using System.Numerics;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// The pointer of a game in which things are put on a grid in the world. It tells which cell or thing was clicked, and where something that is
/// pulled would lie. What that means is up to the scripts, who name the things: "GoodsRoot_ID7" is number 7, "FloatingGoodsRoot" the one in the hand.
/// </summary>
public sealed partial class NoviceChallenge_PlaceGame_InputHandler : Component {
    const float DRAG_THRESHOLD_SQ = 25, Farthest = 200;
    const string PLACED_GO_PREFIX = "GoodsRoot_ID", FLOATING_GO_NAME = "FloatingGoodsRoot";
    const int Floating = -2;

    static readonly Vector3 k_pointExtents = new(0.01f);

    /// <summary>What is pulled would rest on something: -1 and the place.</summary>
    public Action<int, float, float, float>? OnGridHit;
    /// <summary>Kept for scripts.</summary>
    public Action? OnGridLeave;
    /// <summary>A thing (its number, 0) or a cell (column, row, from 1 on) was clicked.</summary>
    public Action<int, int>? OnGridClick;
    /// <summary>It was let go.</summary>
    public Action? OnDragRelease;
    /// <summary>What is pulled would lie on the ground, there.</summary>
    public Action<float, float, float>? OnWorldHit;
    /// <summary>The one in the hand (-1, 0), a thing (its number, 0) or a cell is pulled.</summary>
    public Action<int, int>? OnModelDragBegin;

    /// <summary>How high the ground lies, how large a cell is, and where the first one begins.</summary>
    [Stored] public float gridPlaneY, gridSize = 1, gridOriginX, gridOriginZ;
    /// <summary>What can be met, a bit for each layer.</summary>
    [Stored] public int groundLayerMask;

    readonly List<PointerHit> m_uiRaycastResults = [];
    readonly List<CastHit> met = [];
    Camera? m_mainCamera;
    bool m_isDragging, m_isPotentialDrag;
    Vector2 m_mouseDownPos;
    int m_potentialInstanceId = -1, m_potentialGridCol = -1, m_potentialGridRow = -1;
    Vector3 m_boxHalfExtents = k_pointExtents;

    /// <summary>Something is pulled from now on, until the button is up.</summary>
    public void BeginDrag() => (m_isDragging, m_isPotentialDrag) = (true, false);
    /// <summary>Nothing is pulled any more, and nobody is told.</summary>
    public void CancelDrag() => m_isDragging = m_isPotentialDrag = false;
    /// <summary>Half the size of what is pulled.</summary>
    public void SetBoxCastExtents(float halfX, float halfY, float halfZ) => m_boxHalfExtents = new(halfX, halfY, halfZ);
    /// <summary>It is a point again.</summary>
    public void ResetBoxCastExtents() => m_boxHalfExtents = k_pointExtents;

    protected override void OnUpdate() {
        if (!m_isDragging && Input.WentDown(Key.MouseLeft)) Press();
        if (m_isPotentialDrag && !m_isDragging && Vector2.DistanceSquared(Input.MousePosition, m_mouseDownPos) > DRAG_THRESHOLD_SQ) StartDrag();
        if (m_isDragging) Drag();
        if (Input.WentUp(Key.MouseLeft)) Release();
    }

    protected override void OnDisabled() => CancelDrag();

    Camera? Eye => m_mainCamera.Alive() ? m_mainCamera : m_mainCamera = Camera.Main;

    // ---- what the button does ----

    void Press() {
        foreach (var hit in Pointer.Cast(Input.MousePosition, m_uiRaycastResults)) if (hit.Target?.Get<Button>() is { PassesClickOn: false }) return;
        if (Eye is not { } eye) return;
        (m_mouseDownPos, m_isPotentialDrag) = (Input.MousePosition, true);
        (m_potentialInstanceId, m_potentialGridCol, m_potentialGridRow) = (-1, -1, -1);
        if (!Physics.RayCast(eye.ScreenRay(m_mouseDownPos), out var ground, Farthest, groundLayerMask)) return;
        m_potentialInstanceId = ground.Collider!.Name == FLOATING_GO_NAME ? Floating : ParseInstanceId(ground.Collider.Name);
        (m_potentialGridCol, m_potentialGridRow) = (Cell(ground.Point.X - gridOriginX), Cell(ground.Point.Z - gridOriginZ));
    }

    void StartDrag() {
        BeginDrag();
        if (m_potentialInstanceId == Floating) Tell(OnModelDragBegin, -1, 0);
        else Tell(OnModelDragBegin);
        if (m_isDragging) Drag();
    }

    void Release() {
        bool isClick = m_isPotentialDrag, isDrop = m_isDragging;
        CancelDrag();
        if (isClick) Tell(OnGridClick);
        if (isDrop) OnDragRelease.Tell(this);
    }

    void Drag() {
        if (Eye is not { } eye) return;
        var ray = eye.ScreenRay(Input.MousePosition);
        CastHit? nearest = null;
        foreach (var hit in Physics.SweepAll(Probe.Box(m_boxHalfExtents), ray, Farthest, groundLayerMask, into: met))
            if (hit.Collider!.Name != FLOATING_GO_NAME && (nearest == null || hit.Distance < nearest.Value.Distance)) nearest = hit;
        if (nearest is { } top && ray.At(top.Distance) is var at && at.Y - gridPlaneY - m_boxHalfExtents.Y >= 0.001f) {
            if (OnGridHit is { } rests) try { rests(-1, at.X, MathF.Floor(at.Y * 100) * 0.01f, at.Z); } catch (Exception e) { Log.Exception(e, this); }
            return;
        }
        if (MathF.Abs(ray.Direction.Y) <= 0.0001f || (gridPlaneY - ray.Origin.Y) / ray.Direction.Y is not (> 0 and var way)) return;
        var place = ray.At(way);
        if (OnWorldHit is { } lies) try { lies(place.X, place.Y, place.Z); } catch (Exception e) { Log.Exception(e, this); }
    }

    // ---- things and cells ----

    void Tell(Action<int, int>? listener) {
        if (m_potentialInstanceId >= 1) Tell(listener, m_potentialInstanceId, 0);
        else if (m_potentialGridCol >= 1) Tell(listener, m_potentialGridCol, m_potentialGridRow);
    }

    void Tell(Action<int, int>? listener, int first, int second) => listener.Tell(first, second, this);

    int Cell(float way) => (int)MathF.Floor(way / gridSize) + 1;

    // "GoodsRoot_ID17" and "GoodsRoot_ID17_Box" are 17.
    static int ParseInstanceId(string name) {
        if (!name.StartsWith(PLACED_GO_PREFIX, StringComparison.Ordinal)) return -1;
        var number = name.AsSpan(PLACED_GO_PREFIX.Length);
        if (number.IndexOf('_') is >= 0 and var end) number = number[..end];
        return int.TryParse(number, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out int id) ? id : -1;
    }
}
