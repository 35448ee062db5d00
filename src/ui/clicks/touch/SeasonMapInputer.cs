using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Moves a map of up to three layers, each with more in it. Wheel, fingers or a slider bring it nearer; at the end of a layer it goes to the
/// region in the middle and on into the next one, or back out. Scripts play that change and then call <see cref="TransitionFinish"/>.
/// </summary>
public sealed partial class SeasonMapInputer : Component, IPointerDrag, IPointerWheel, IRenewed {
    /// <summary>From the whole to the smallest part.</summary>
    public enum MapLayer { Zone, State, Point, Count }

    const float PinchStep = 0.001f, UsualSpeed = 5, Arrived = 0.1f, Still = 0.01f;

    /// <summary>The object of each layer.</summary>
    [Stored] public UIRect?[] m_MapTrans = [];
    /// <summary>Kept for templates.</summary>
    [Stored] public float m_RegionLockDistance = 50;
    /// <summary>Units a pixel; a share a step of the wheel; and how fast it goes to a region.</summary>
    [Stored] public float m_MoveSpeed = 1, m_ZoomSpeed = 0.1f, m_SnapSpeed = 10;

    /// <summary>It has gone from a layer to another one, by a region (-1: none).</summary>
    public Action<int, int, int>? m_TransitionAction;
    /// <summary>How large the layer is, and where the slider stands.</summary>
    public Action<float, float>? m_TransformScaleChangeAction;

    List<UIRect>[] m_LayerRegions = [[], [], []];
    readonly Dictionary<UIRect, int> m_RegionIds = [];
    [Kept("they are the same for all")] readonly Vector2[] m_ScaleRange = [new(0.4f, 0.5f), new(0.5f, 1), new(0.53f, 1)];
    UIRect? m_NowSnapRectTransfrom;
    bool m_ScaleLocked, m_MapUpdating, m_SnappingRegion;
    MapLayer m_InLayer, m_PendingSwitchLayer;
    Vector2 m_TargetLocalPos;
    float m_TargetLocalScale = 1, m_SliderValue;
    int m_LayerNum = 3;

    /// <summary>Nothing makes it larger or smaller, since it is between two layers.</summary>
    public bool ScaleLocked => m_ScaleLocked;

    // ---- for scripts ----

    /// <summary>3, or 2: there is no whole.</summary>
    public void SetLayerNum(int layerNum) => m_LayerNum = layerNum;
    /// <summary>Where it begins.</summary>
    public void SetInitLayer(int layer) => m_InLayer = (MapLayer)layer;

    /// <summary>Another map begins: it has no places yet.</summary>
    public partial void Renew();

    /// <summary>Shows the first layer, as small as it gets.</summary>
    public void Init() {
        if (Layer == null) { Log.Error($"The map has no layer {m_InLayer}", this); return; }
        (m_TargetLocalPos, m_TargetLocalScale) = (default, Range.X);
        (m_ScaleLocked, m_MapUpdating, m_SnappingRegion, m_SliderValue) = (false, false, false, 0);
        for (int i = 0; i < m_MapTrans.Length; i++)
            if (m_MapTrans[i] is { } layer && layer.Alive()) (layer.LocalPosition, layer.LocalScale) = (default, new(m_ScaleRange[i].X));
        ShowOnly(m_InLayer);
    }

    /// <summary>A place where one can go deeper, and its number.</summary>
    public void AddLayerSnapRegion(int layer, UIRect region, int regionId) {
        m_LayerRegions[layer].Add(region);
        m_RegionIds[region] = regionId;
    }

    /// <summary>Forgets the places of a layer.</summary>
    public void ClearLayerSnapRegions(int layer) {
        foreach (var region in m_LayerRegions[layer]) m_RegionIds.Remove(region);
        m_LayerRegions[layer].Clear();
    }

    /// <summary>Where the layer is to be, once it moves again.</summary>
    public void SetTargetPos(float x, float y) { if (float.IsFinite(x + y)) m_TargetLocalPos = new(x, y); }

    /// <summary>Goes to an object of a layer, and into the next one if there is one.</summary>
    public void SnapToTransform(int layer, Transform target) {
        if (Layer is not { } map) return;
        bool isLast = layer + 1 >= (int)MapLayer.Count;
        m_TargetLocalScale = m_ScaleRange[layer].Y;
        m_TargetLocalPos = -Flat(map.ToLocal(target.Position)) * m_TargetLocalScale;
        (m_ScaleLocked, m_MapUpdating, m_SnappingRegion) = (!isLast, true, !isLast);
        m_PendingSwitchLayer = (MapLayer)(layer + 1);
        if (target is UIRect region) m_NowSnapRectTransfrom = region;
    }

    /// <summary>The change to a layer is over: it alone is seen.</summary>
    public void TransitionFinish(int layer) {
        m_ScaleLocked = m_MapUpdating = m_SnappingRegion = false;
        if (Layer is { } map) map.LocalPosition = new(m_TargetLocalPos = Within(map, m_TargetLocalPos), 0);
        ShowOnly((MapLayer)layer);
    }

    /// <summary>From the smallest whole, 0, to the largest part, 1.</summary>
    public void SetSlider(float value) {
        if (m_ScaleLocked || m_SnappingRegion || !float.IsFinite(value)) return;
        float before = m_SliderValue, share = 1f / m_LayerNum;
        m_SliderValue = Calc.Clamp(value, 0, 1);
        m_TargetLocalScale = Calc.Lerp(Range.X, Range.Y, (value - share * FirstShare(m_InLayer)) / share);
        m_MapUpdating = true;
        TryRegionSnapOrSwitch(value - before);
    }

    // ---- hands ----

    /// <inheritdoc/>
    public void OnPotentialDrag(PointerEvent e) => e.IgnoresThreshold = true;
    /// <inheritdoc/>
    public void OnDrag(PointerEvent e) => Pan(e.Movement / Math.Max(1, Input.Touches.Count));           // each finger tells of its own way

    /// <inheritdoc/>
    public void OnPointerWheel(PointerEvent e) => Zoom(e.Position, e.Wheel.Y * m_ZoomSpeed);

    void Swipe(Gesture g) { if (!g.OverUI) Pan(g.Movement); }                                               // else it comes as a drag

    void Pan(Vector2 by) {
        if (m_SnappingRegion) return;
        m_TargetLocalPos += by * m_MoveSpeed;
        m_MapUpdating = true;
    }

    void Pinch(Gesture g) {
        if (g.Finger < 0 || g.OverUI && !Pointer.IsOver(SceneObject) || !Zoom(g.Position, g.Pinch * PinchStep)) return;         // the wheel comes by itself
        m_SliderValue = SliderFromScale();
    }

    bool Zoom(Vector2 point, float by) {
        if (m_ScaleLocked || m_SnappingRegion || Layer is not { } map || map.FromScreen(point) is not { } at) return false;
        float before = m_TargetLocalScale;
        m_TargetLocalScale = Calc.Clamp(before * (1 + by), Range.X, Range.Y);
        m_TargetLocalPos -= at * (m_TargetLocalScale * (m_TargetLocalScale / before - 1));
        TryRegionSnapOrSwitch(by);
        return m_MapUpdating = true;
    }

    protected override void OnEnabled() {
        Gestures.Pinched += Pinch;
        Gestures.Dragged += Swipe;
    }

    protected override void OnDisabled() {
        Gestures.Pinched -= Pinch;
        Gestures.Dragged -= Swipe;
    }

    // ---- from layer to layer ----

    void TryRegionSnapOrSwitch(float by) {
        bool isDeeper = by > 0 && m_TargetLocalScale >= Range.Y, isOut = by < 0 && m_TargetLocalScale <= Range.X;
        if (isDeeper && m_InLayer < MapLayer.Point && AttemptRegionSnap()) (m_SnappingRegion, m_PendingSwitchLayer) = (true, m_InLayer + 1);
        else if (isOut && m_InLayer > (m_LayerNum == 2 ? MapLayer.State : MapLayer.Zone)) PerformSwitchLayer(m_InLayer - 1);
    }

    // The region on the screen that lies nearest to the middle.
    bool AttemptRegionSnap() {
        UIRect? best = null;
        float nearest = float.MaxValue;
        var camera = SceneObject.GetAbove<Canvas>().Eye();
        foreach (var region in m_LayerRegions[(int)m_InLayer]) {
            if (!region.Alive()) continue;
            var at = CanvasPlaces.ToScreen(region.Position, camera);
            if (at.X < 0 || at.X >= Screen.Width || at.Y < 0 || at.Y >= Screen.Height) continue;
            float away = Vector2.DistanceSquared(at, new Vector2(Screen.Width, Screen.Height) / 2);
            if (away < nearest) (best, nearest) = (region, away);
        }
        if (best == null) return false;
        m_NowSnapRectTransfrom = best;
        m_TargetLocalPos = -Flat(Layer!.ToLocal(best.Position)) * m_TargetLocalScale;
        return true;
    }

    void PerformSwitchLayer(MapLayer next) {
        var before = m_InLayer;
        m_InLayer = next;
        if (Layer is not { } map) { m_InLayer = before; return; }
        m_ScaleLocked = true;
        map.SceneObject.Active = true;
        m_TargetLocalScale = next > before ? Range.X : Range.Y;
        map.LocalScale = new(m_TargetLocalScale);
        if (next > before) map.LocalPosition = default; // not where it was left the last time
        m_TargetLocalPos = Flat(map.LocalPosition);
        int region = m_NowSnapRectTransfrom.Alive() ? m_RegionIds.GetValueOrDefault(m_NowSnapRectTransfrom, -1) : -1;
        if (m_TransitionAction is { } listener) try { listener((int)before, (int)next, region); } catch (Exception e) { Log.Exception(e, this); }
    }

    // ---- movement ----

    protected override void OnUpdate() {
        if (!m_MapUpdating || Layer is not { } map) return;
        m_TargetLocalScale = Calc.Clamp(m_TargetLocalScale, Range.X, Range.Y);
        float part = Calc.Clamp((m_SnappingRegion ? m_SnapSpeed : UsualSpeed) * Time.Delta, 0, 1);
        float scale = Calc.Lerp(map.LocalScale.X, m_TargetLocalScale, part);
        map.LocalScale = new(scale);
        m_TargetLocalPos = Within(map, m_TargetLocalPos);
        var at = Vector2.Lerp(Flat(map.LocalPosition), m_TargetLocalPos, part);
        map.LocalPosition = new(at, 0);
        m_SliderValue = SliderFromScale();
        m_TransformScaleChangeAction.Tell(scale, m_SliderValue, this);
        float left = Vector2.Distance(at, m_TargetLocalPos);
        if (m_SnappingRegion && left < Arrived) {
            m_SnappingRegion = false;
            PerformSwitchLayer(m_PendingSwitchLayer);   // where scripts may say where to go in the new one
        } else if (left < Still && MathF.Abs(scale - m_TargetLocalScale) < Still) m_MapUpdating = false;
    }

    // It goes to each side until its edge is seen.
    Vector2 Within(UIRect map, Vector2 place) {
        var seen = (map.SceneObject.GetAbove<RectMask>()?.Transform ?? map.SceneObject.GetAbove<Canvas>(true)?.Root.Transform) as UIRect;
        var most = seen == null ? default : Vector2.Max(default, (map.Size * m_TargetLocalScale - seen.Size) / 2);
        return Vector2.Clamp(place, -most, most);
    }

    float SliderFromScale() {
        float part = Range.Y > Range.X ? Calc.Clamp((m_TargetLocalScale - Range.X) / (Range.Y - Range.X), 0, 1) : 0;
        return (Math.Max(0, FirstShare(m_InLayer)) + part) / m_LayerNum;
    }

    int FirstShare(MapLayer layer) => (int)layer - (m_LayerNum == 3 ? 0 : 1);

    UIRect? Layer => (uint)m_InLayer < (uint)m_MapTrans.Length && m_MapTrans[(int)m_InLayer] is { } map && map.Alive() ? map : null;
    Vector2 Range => m_ScaleRange[(int)m_InLayer];

    void ShowOnly(MapLayer layer) {
        for (int i = 0; i < m_MapTrans.Length; i++)
            if (m_MapTrans[i].Alive()) m_MapTrans[i]!.SceneObject.Active = i == (int)layer;
    }

    static Vector2 Flat(Vector3 at) => new(at.X, at.Y);
}
