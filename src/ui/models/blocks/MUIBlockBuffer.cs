using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Jobs;
using Engine.Graphics;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;

namespace Client.UI;

/// <summary>
/// Spares the world behind panels that nobody sees through: it draws them first, as if they were nearer than everything. And it hides
/// elements of the interface that lie behind one. One in a scene.
/// </summary>
public sealed partial class MUIBlockBuffer : Component {
    const float OrdersInLayer = 1 << 16;

    /// <summary>The last one that was enabled.</summary>
    public static MUIBlockBuffer? Instance { get; private set; }

    /// <summary>Added to the depth of a panel, so that what lies in it isn't behind it.</summary>
    [Stored] public float offset = 0.5f;
    /// <summary>Draws the canvases; else the camera of the object "UI Camera". Without either they lie on the screen itself.</summary>
    [Stored] public Camera? uiCamera;
    /// <summary>Draws the world.</summary>
    [Stored] public Camera? mainCamera;

    readonly List<Vector4> rects = [];                  // left, right, bottom, top in pixels
    readonly List<float> rectsDepth = [];
    readonly List<int> items = [];
    readonly Vector3[] corners = new Vector3[4];
    Mesh? square;
    Material? _uiBlockMaterial;
    long taskID;
    bool bInit, rectOn;

    Material? UIBlockMaterial {
        get {
            if (bInit) return _uiBlockMaterial.Alive() ? _uiBlockMaterial : null;
            bInit = true;
            taskID = CoreSetting.m_kResourceLoader?.LoadUObjectAsync("uiblockmat.mat", asset => {
                _uiBlockMaterial = asset as Material;
                if (_uiBlockMaterial == null) Log.Error("UIBlock初始化失败");
            }) ?? 0;
            return null;
        }
    }

    static MUIBlockMgr Manager => MUIBlockMgr.Instance;

    protected override void OnCreated() => Instance = this;
    protected override void OnEnabled() => Instance = this;

    // The next one hides again what has to be hidden.
    protected override void OnDisabled() { if (Instance == this && Scene.Find<MUIBlockMgr>() is { Hides: true }) ShowAll(); }

    protected override void OnUpdate() {
        rectOn = Manager is { RectOn: true, canUpdate: true } && (rectOn || UIBlockMaterial != null);
        if (rectOn && !uiCamera.Alive()) uiCamera = Scene.FindObject("UI Camera")?.Get<Camera>();
    }

    protected override void OnDestroyed() {
        if (Instance == this) Instance = null;
        if (taskID > 0) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(taskID);
    }

    /// <summary>Before a camera draws the world. True: there was something to draw.</summary>
    public bool ExecuteUIBlockCommand(CommandList commands, RenderView view) {
        if (!rectOn) {
            if (Manager.Hides) ShowAll();
            return false;
        }
        if (!mainCamera.Alive() || view.Camera != mainCamera) return false;           // a mirror sees what lies behind the panels
        GatherBlocks();
        RefreshOcclusionTransofrm();
        if (rects.Count == 0 || UIBlockMaterial is not { } material) return false;
        square ??= Asset.BuiltIn<Mesh>("Quad")!;
        var half = new Vector2(Screen.Width, Screen.Height) / 2;
        foreach (var rect in rects) {                   // the material takes places from -1 to 1
            Vector2 low = new Vector2(rect.X, rect.Z) / half - Vector2.One, high = new Vector2(rect.Y, rect.W) / half - Vector2.One;
            commands.Draw(square, Matrix4.Pose(new((low + high) / 2, 0), Quaternion.Identity, new(high - low, 1)), material);
        }
        return true;
    }

    // ---- panels ----

    void GatherBlocks() {
        rects.Clear();
        rectsDepth.Clear();
        foreach (var block in Manager.Blocks) {
            if (!block.Alive()) continue;
            foreach (var image in block.OcclusionImages) if (image.Alive() && image.SceneObject.ActiveInTree) AddBlock(image.Rect);
        }
    }

    void AddBlock(UIRect rect) {
        if (DepthOf(rect) is not { } depth) return;
        rect.GetCorners(corners);
        Vector2 low = new(float.MaxValue), high = new(float.MinValue);
        foreach (var corner in corners) {
            var pixel = CanvasPlaces.ToScreen(corner, uiCamera);
            (low, high) = (Vector2.Min(low, pixel), Vector2.Max(high, pixel));
        }
        rects.Add(new(low.X, high.X, low.Y, high.Y));
        rectsDepth.Add(depth + offset);
    }

    // How far it is from whoever looks at the screen, on which later canvases are nearer. None when it is drawn in another way than the others.
    float? DepthOf(UIRect rect) {
        if (rect.SceneObject.GetAbove<Canvas>() is not { } canvas || canvas.Eye().Alive() != uiCamera.Alive()) return null;
        if (uiCamera.Alive()) return uiCamera.WorldToScreen(rect.Position).Z;
        var leader = canvas.Leader()!;
        return -(leader.SortingLayer * OrdersInLayer + leader.SortingOrder);
    }

    // ---- elements behind them ----

    void RefreshOcclusionTransofrm() {
        if (rects.Count == 0) {
            if (Manager.Hides) ShowAll();
            return;
        }
        var all = Manager.BlockCheckTransforms;
        items.Clear();
        for (int i = 0; i < all.Count; i++) {
            if (!all[i].Alive()) continue;
            if (all[i] is not UIRect rect) Hide(all[i]); else if (DepthOf(rect) != null) items.Add(i);
        }
        Manager.Hides = all.Count > 0;
        if (items.Count == 0) return;
        var job = new JobCheckOccTransform {
            localRects = New<Vector4>(items.Count), localToWorlds = New<Matrix4>(items.Count), occluded = New<byte>(items.Count),
            blockRects = New<Vector4>(rects.Count), blockDepths = New<float>(rects.Count),
            worldToCamera = Matrix4.Identity, projection = Matrix4.Identity, pixelRect = new(0, 0, Screen.Width, Screen.Height)
        };
        if (uiCamera.Alive()) {
            (job.worldToCamera, job.projection) = (uiCamera.WorldToView, uiCamera.Projection);
            job.pixelRect = new(uiCamera.Viewport.X * Screen.Width, uiCamera.Viewport.Y * Screen.Height, uiCamera.PixelWidth, uiCamera.PixelHeight);
        } else {                                        // the places of the elements are pixels
            (job.projection[0, 0], job.projection[1, 1]) = (2f / Screen.Width, 2f / Screen.Height);
            (job.projection[0, 3], job.projection[1, 3]) = (-1, -1);
        }
        for (int i = 0; i < items.Count; i++) {
            var rect = (UIRect)all[items[i]];
            var (area, place) = (rect.Area, rect.LocalToWorld);
            if (!uiCamera.Alive()) place[2, 3] = -DepthOf(rect)!.Value;
            (job.localRects[i], job.localToWorlds[i]) = (new(area.X, area.XMax, area.Y, area.YMax), place);
        }
        for (int i = 0; i < rects.Count; i++) (job.blockRects[i], job.blockDepths[i]) = (rects[i], rectsDepth[i]);
        Job.Each(job, items.Count, 64).Wait();
        for (int i = 0; i < items.Count; i++) {
            if (job.occluded[i] != 0) Hide(all[items[i]]); else Show(all[items[i]]);
        }

        static NativeArray<T> New<T>(int count) where T : unmanaged => new(count, Lifetime.Frame);
    }

    static void Hide(Transform element) => (element.SceneObject.Get<UIGroup>() ?? element.SceneObject.Add<UIGroup>()).Alpha = 0;

    static void Show(Transform element) { if (element.SceneObject.Get<UIGroup>() is { } group) group.Alpha = 1; }

    void ShowAll() {
        Manager.Hides = false;
        var all = Manager.BlockCheckTransforms;
        for (int i = 0; i < all.Count; i++) if (all[i].Alive()) Show(all[i]);
    }
}
