using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;
using ZkQS;
using ZkQS.Render;

namespace Client.UI;

/// <summary>
/// Shows models inside panels. They stand somewhere out of sight, before one camera that draws them all into one texture, as large
/// as the screen; each panel shows the part of it that lies behind it. Scripts say which model belongs to which raw image.
/// </summary>
public sealed partial class UIModelRenderManager : SingletonBehaviour<UIModelRenderManager> {
    /// <summary>The key of a model's node, empty for any other.</summary>
    public Func<Transform, ExportRangeType, int, string?>? GetTransformKey;
    /// <summary>How far the wheel may bring the camera nearer or farther, in metres.</summary>
    public Func<int>? GetCameraMaxNearOffset, GetCameraMaxFarOffset;
    /// <summary>Gives a node the settings that were stored for it.</summary>
    public Action<Transform, TransformLuaExporter>? LuaDeserializationTransformLuaExporter;
    /// <summary>A model has been put behind the middle of its panel: now it can be moved to where it looks best.</summary>
    public Action<Transform, bool>? LuaRefreshUIModel;
    /// <summary>The wheel has moved the camera.</summary>
    public Action<Transform, bool>? LuaScrollRefreshUIModel;

    /// <summary>Draws the canvases; none when they lie on the screen itself.</summary>
    public Camera? m_kUICamera {
        get;
        set {
            field = value;
            PlaceAll();
        }
    }

    /// <summary>How far before the camera models stand, in metres.</summary>
    public int iBaseDepth = 30;

    readonly Dictionary<Canvas, List<Transform>> m_kCanvasToModelMap = [];
    readonly Dictionary<UIRect, List<Transform>> m_kUITransToModelMap = [];
    readonly Dictionary<Transform, UIRect> m_kModelToUITransMap = [];
    readonly Dictionary<Transform, bool> m_kModelNodeActiveStatusMap = [];
    readonly Vector3[] corners = new Vector3[4];
    readonly List<Transform> gone = [];
    RenderTexture? m_kModelRT;
    QS_RenderLevel_RT? kRenderLevelRT;

    /// <summary>How many bindings there are.</summary>
    public int m_iWillShowModelCount { get; private set; }

    public bool ModelCameraNeedShow() => m_iWillShowModelCount >= 1;

    // ---- which model belongs to which panel ----

    /// <summary>Shows a model behind a raw image. If another one had it, that one shows it no longer.</summary>
    public void AddModelUINode(UIRect? kUITrans, Canvas? kCanvas, Transform? kModelNode) {
        if (!kUITrans.Alive() || !kCanvas.Alive() || !kModelNode.Alive()) return;
        if (m_kModelToUITransMap.TryGetValue(kModelNode, out var before) && before != kUITrans) Leave(kModelNode, before);
        m_kModelToUITransMap[kModelNode] = kUITrans;
        if (!m_kUITransToModelMap.TryGetValue(kUITrans, out var models)) m_kUITransToModelMap.Add(kUITrans, models = []);
        if (!models.Contains(kModelNode)) models.Add(kModelNode);
        if (!m_kCanvasToModelMap.TryGetValue(kCanvas, out var shown)) m_kCanvasToModelMap.Add(kCanvas, shown = []);
        shown.Add(kModelNode);
        m_iWillShowModelCount++;
        EnsureModelRT();
        if (kUITrans.SceneObject.Get<UIModelVisibleCtrl>() != null) RefreshUINodeToModelNode(kUITrans); else kUITrans.SceneObject.Add<UIModelVisibleCtrl>();
        // As its panel is, however it was left by the last one.
        if (!kUITrans.SceneObject.ActiveInTree) SetUINodeBindModelNodeStatue(kUITrans, false);
        else if (m_kModelNodeActiveStatusMap.ContainsKey(kModelNode)) m_kModelNodeActiveStatusMap[kModelNode] = true;
        else kModelNode.SceneObject.Active = true;
        UpdateTopCanvas();
    }

    /// <summary>Undoes one binding. With the last one the model is nobody's, and no longer hidden with the others.</summary>
    public void RemoveModelUINode(Transform? kModelNode, Canvas? kCanvas) {
        if (kModelNode is null || kCanvas is null || !m_kCanvasToModelMap.TryGetValue(kCanvas, out var shown) || !shown.Remove(kModelNode)) return;
        m_iWillShowModelCount--;
        if (shown.Count == 0) {
            m_kCanvasToModelMap.Remove(kCanvas);
            m_kStencilSortCanvases.Remove(kCanvas);
        }
        foreach (var others in m_kCanvasToModelMap.Values) if (others.Contains(kModelNode)) return;
        DestroyModelInstancedMats(kModelNode);
        m_kModelStencilRegionMap.Remove(kModelNode);
        if (m_kModelToUITransMap.Remove(kModelNode, out var node)) Leave(kModelNode, node);
        if (m_kModelNodeActiveStatusMap.Remove(kModelNode, out bool wasActive)) Restore(kModelNode, wasActive);
    }

    /// <summary>The first canvas that it was bound under.</summary>
    public Canvas? GetTransformBindCanvas(Transform kModelNode) {
        foreach (var (canvas, models) in m_kCanvasToModelMap) if (models.Contains(kModelNode)) return canvas;
        return null;
    }

    void Leave(Transform model, UIRect node) {
        if (!m_kUITransToModelMap.TryGetValue(node, out var models) || !models.Remove(model) || models.Count > 0) return;
        m_kUITransToModelMap.Remove(node);
        if (!node.Alive()) return;
        node.SceneObject.Get<UIModelVisibleCtrl>().DestroyNow();
        // Else it would show what others draw.
        if (node.SceneObject.Get<RawImage>() is { } image) (image.Texture, image.UV) = (Asset.BuiltIn<Texture>("Clear"), new(0, 0, 1, 1));
    }

    // Nobody unbinds what was destroyed.
    void ForgetGone() {
        gone.Clear();
        foreach (var (model, node) in m_kModelToUITransMap) if (!model.Alive() || !node.Alive()) gone.Add(model);
        foreach (var model in gone) while (GetTransformBindCanvas(model) is { } canvas) RemoveModelUINode(model, canvas);
        foreach (var canvas in m_kCanvasCameraSnapshotMap.Keys) if (!canvas.Alive()) m_kCanvasCameraSnapshotMap.Remove(canvas);
    }

    // ---- where it stands ----

    /// <summary>Puts the models of a raw image behind it, and shows what lies there.</summary>
    public void RefreshUINodeToModelNode(UIRect? kUITrans) {
        if (!kUITrans.Alive() || !m_kModelCamera.Alive() || !IsSeen(kUITrans)) return;
        if (!m_kUITransToModelMap.TryGetValue(kUITrans, out var models) || models.Count == 0) return;
        if (kUITrans.SceneObject.Get<RawImage>() is not { } image) {
            Log.Error("RefreshUINodeToModelNode: RawImage missing on " + kUITrans.Name);
            return;
        }
        var (width, height) = m_kModelRT.Alive() ? (m_kModelRT.Width, m_kModelRT.Height) : (Screen.Width, Screen.Height);
        if (width < 1 || height < 1) return;
        var area = ScreenArea(kUITrans);
        (image.UV, image.Texture) = (new(area.X / width, area.Y / height, area.Width / width, area.Height / height), m_kModelRT);
        var place = BehindFromDefault(area.Position + area.Size / 2);
        if (models.Count == 1) Put(models[0]);
        else foreach (var model in models.ToArray()) if (models.Contains(model)) Put(model);           // who is told may unbind some

        void Put(Transform model) {
            if (!model.Alive()) return;
            model.Position = place;
            LuaRefreshUIModel.Tell(model, false, this);
        }
    }

    // Who is told may bind others.
    void PlaceAll() { foreach (var node in m_kUITransToModelMap.Keys.ToArray()) RefreshUINodeToModelNode(node); }

    /// <summary>The point behind the middle of its panel, seen as the camera stands at first; zero for a model without a panel.</summary>
    public Vector3 GetModelWorldPos(Transform? kModelNode) => MiddleOf(kModelNode) is { } middle ? BehindFromDefault(middle) : default;

    /// <summary>The point behind the middle of its panel, seen as the camera stands now; zero for a model without a panel.</summary>
    public Vector3 GetModelWorldPosWithCurrentCamera(Transform? kModelNode) => MiddleOf(kModelNode) is { } middle ? Behind(middle) : default;

    Vector2? MiddleOf(Transform? model) => model is not null && m_kModelCamera.Alive()
        && m_kModelToUITransMap.TryGetValue(model, out var node) && node.Alive() && IsSeen(node)
        && ScreenArea(node) is var area ? area.Position + area.Size / 2 : null;

    Vector3 Behind(Vector2 point) => m_kModelCamera!.ScreenToWorld(new(point, iBaseDepth));

    // Neither the wheel nor a closer look moves the models.
    Vector3 BehindFromDefault(Vector2 point) {
        var now = CameraSnapshot.Of(m_kModelCamera!);
        defaultPose.Show(m_kModelCamera!);
        var place = Behind(point);
        now.Show(m_kModelCamera!);
        return place;
    }

    // A canvas without a camera lies on the screen itself: its places are pixels.
    bool IsSeen(UIRect rect) => m_kUICamera.Alive() || IsOnScreen(rect);
    static bool IsOnScreen(UIRect rect) => rect.SceneObject.GetAbove<Canvas>()?.Root is { } root
        && (root.Mode == CanvasMode.Overlay || root.Mode == CanvasMode.Camera && !root.Camera.Alive());

    Rect ScreenArea(UIRect rect) {
        rect.GetCorners(corners);
        if (!IsOnScreen(rect)) for (int i = 0; i < corners.Length; i++) corners[i] = m_kUICamera!.WorldToScreen(corners[i]);
        Vector3 low = corners[0], high = corners[0];
        foreach (var corner in corners) (low, high) = (Vector3.Min(low, corner), Vector3.Max(high, corner));
        return new(low.X, low.Y, high.X - low.X, high.Y - low.Y);
    }

    // ---- the texture ----

    void EnsureModelRT() {
        if (m_kModelRT.Alive()) return;
        kRenderLevelRT = QS_QualitySystem.Instance.GetQSType<QS_RenderLevel>((int)QS_ModuleType.QS_RenderLevel)?.RenderTexture;
        m_kModelRT = kRenderLevelRT?.NewRenderTexture(Screen.Width, Screen.Height, 24, true, TextureFormat.Rgba16Float)
            ?? new(Math.Max(1, Screen.Width), Math.Max(1, Screen.Height), TextureFormat.Rgba16Float, depth: true) { Name = "Models of the interface" };
        if (m_kModelCamera.Alive()) m_kModelCamera.Target = m_kModelRT;
    }

    void ReleaseModelRT(bool force) {
        if (m_kModelCamera.Alive()) m_kModelCamera.Target = null;
        if (kRenderLevelRT == null) m_kModelRT.DestroyNow(); else kRenderLevelRT.ReturnNewRenderTexture(m_kModelRT, force);
        m_kModelRT = null;
    }

    protected override void OnUpdate() {
        ForgetGone();
        UpdateTopCanvas();
        if (m_kModelCamera.Alive()) {
            m_kModelCamera.Enabled = ModelCameraNeedShow();
            if (!ModelCameraNeedShow()) ReleaseModelRT(false);
            else if (!m_kModelRT.Alive() || m_kModelRT.Width != Screen.Width || m_kModelRT.Height != Screen.Height) {
                ReleaseModelRT(true);
                EnsureModelRT();
                PlaceAll();
            }
            if (!UpdateCameraLerp() && m_kModelCamera.Enabled) Zoom();
        }
        UpdateModelNodeChange();
    }

    // ---- shown and hidden ----

    /// <summary>Models come and go with their panel.</summary>
    public void SetUINodeBindModelNodeStatue(UIRect? kUITrans, bool bActive) {
        if (kUITrans is null || !m_kUITransToModelMap.TryGetValue(kUITrans, out var models)) return;
        foreach (var model in models.ToArray()) {       // what wakes may bind others
            if (!model.Alive()) continue;
            if (m_kModelNodeActiveStatusMap.ContainsKey(model)) m_kModelNodeActiveStatusMap[model] = bActive;
            model.SceneObject.Active = bActive;
        }
    }

    /// <summary>Hides all models until <see cref="RestoreAllModelNodeStatue"/>. Twice is like once.</summary>
    public void CacheAllModelNodeStatue() {
        foreach (var model in m_kModelToUITransMap.Keys.ToArray()) {
            if (!model.Alive()) continue;
            m_kModelNodeActiveStatusMap.TryAdd(model, model.SceneObject.Active);
            model.SceneObject.Active = false;
        }
    }

    public void RestoreAllModelNodeStatue() {
        var before = m_kModelNodeActiveStatusMap.ToArray();
        m_kModelNodeActiveStatusMap.Clear();
        foreach (var (model, active) in before) Restore(model, active);
    }

    // What its pool has again waits there for somebody else.
    static void Restore(Transform model, bool active) { if (model.Alive() && !UT_PooledSceneNode.IsIdle(model)) model.SceneObject.Active = active; }

    /// <summary>Above 0 the width of a model's outline; -1 gives its renderers back what their materials say.</summary>
    public void SetOutlineSize(Transform? kModelNode, float outlineSize) {
        if (!kModelNode.Alive()) return;
        foreach (var renderer in kModelNode.SceneObject.GetAllBelow<Renderer>(true)) {
            if (outlineSize > 0) renderer.Values.SetFloat("_OutlineWidth", outlineSize);
            else if (outlineSize == -1) renderer.Values.Clear();
        }
    }

    public void DeserializationTransformLuaExporter(Transform? kModelNode, TransformLuaExporter? exporter) {
        if (kModelNode != null && exporter != null) LuaDeserializationTransformLuaExporter.Tell(kModelNode, exporter);
    }
}
