using System.Numerics;
using System.Runtime.InteropServices;
using Client.Stage;
using Engine;
using Engine.Jobs;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>
/// Spares the world behind panels that nobody sees through: it draws them first, as if they were nearer than everything. And it hides
/// elements of the interface that lie behind one. One in a scene.
/// </summary>
public sealed partial class MUIBlockBuffer : Component {
    static readonly int[] square = [0, 1, 2, 2, 3, 0];

    /// <summary>The last one that was enabled.</summary>
    public static MUIBlockBuffer? Instance { get; private set; }

    /// <summary>Added to the depth of a panel, so that what lies in it isn't behind it.</summary>
    [Stored] public float offset = 0.5f;
    /// <summary>Draws the canvases; else the camera of the object "UI Camera".</summary>
    [Stored] public Camera? uiCamera;
    /// <summary>Draws the world.</summary>
    [Stored] public Camera? mainCamera;

    readonly List<Vector4> rects = [];                  // left, right, bottom, top in pixels
    readonly List<float> rectsDepth = [];
    readonly List<Vector3> verticesList = [];
    readonly List<int> triangleList = [], items = [];
    readonly Vector3[] corners = new Vector3[4];
    Mesh? allPreZMesh;
    Material? _uiBlockMaterial;
    long taskID;
    bool bInit, rectOn, hides;

    Material? UIBlockMaterial {
        get {
            if (bInit) return _uiBlockMaterial.Alive() ? _uiBlockMaterial : null;
            bInit = true;
            taskID = RD_RenderSetting.m_kResourceLoder?.LoadUObjectAsync("uiblockmat.mat", asset => {
                _uiBlockMaterial = asset as Material;
                if (_uiBlockMaterial == null) Log.Error("UIBlock初始化失败");
            }) ?? 0;
            return null;
        }
    }

    static MUIBlockMgr Manager => MUIBlockMgr.Instance;

    protected override void OnCreated() => Instance = this;
    protected override void OnEnabled() => Instance = this;
    protected override void OnUpdate() => rectOn = Manager is { RectOn: true, canUpdate: true } && (rectOn || UIBlockMaterial != null);

    protected override void OnDestroyed() {
        if (Instance == this) Instance = null;
        if (taskID > 0) RD_RenderSetting.m_kResourceLoder?.UnLoadUObjectByID(taskID);
        allPreZMesh.DestroyNow();
    }

    /// <summary>Before a camera draws the world. True: there was something to draw.</summary>
    public bool ExecuteUIBlockCommand(CommandList commands, RenderView view) {
        if (!rectOn) {
            if (hides) ShowAll();
            return false;
        }
        if (!uiCamera.Alive()) uiCamera = Scene.FindObject("UI Camera")?.Get<Camera>();
        if (!uiCamera.Alive() || !mainCamera.Alive()) return false;
        GatherBlocks(view.Camera);
        RefreshOcclusionTransofrm();
        if (triangleList.Count == 0 || UIBlockMaterial is not { } material) return false;
        commands.Draw(allPreZMesh!, Matrix4.Identity, material);
        return true;
    }

    // ---- panels ----

    void GatherBlocks(Camera eye) {
        rects.Clear();
        rectsDepth.Clear();
        verticesList.Clear();
        triangleList.Clear();
        foreach (var block in Manager.kUIBlockCompents.Values) if (block.Alive()) foreach (var image in block.OcclusionImages) if (image.Alive() && image.EnabledInTree) AddBlock(image.Rect, eye);
        allPreZMesh ??= new() { Name = "AllPreZMesh" };
        allPreZMesh.Set<Vector3>(VertexData.Position, CollectionsMarshal.AsSpan(verticesList));
        allPreZMesh.SetIndices([.. triangleList]);
    }

    // Where it lies on the screen, and the same place before the camera that draws now.
    void AddBlock(UIRect rect, Camera eye) {
        rect.GetCorners(corners);
        int first = verticesList.Count;
        Vector2 low = new(float.MaxValue), high = new(float.MinValue);
        foreach (var corner in corners) {
            var pixel = uiCamera!.WorldToScreen(corner);
            (low, high) = (Vector2.Min(low, new(pixel.X, pixel.Y)), Vector2.Max(high, new(pixel.X, pixel.Y)));
            verticesList.Add(eye.ScreenToWorld(pixel with { Z = eye.Near * 2 }));
        }
        foreach (int i in square) triangleList.Add(first + i);
        rects.Add(new(low.X, high.X, low.Y, high.Y));
        rectsDepth.Add(uiCamera!.WorldToScreen(rect.Position).Z + offset);
    }

    // ---- elements behind them ----

    void RefreshOcclusionTransofrm() {
        if (rects.Count == 0) {
            ShowAll();
            return;
        }
        var all = Manager.BlockCheckTransforms;
        items.Clear();
        for (int i = 0; i < all.Count; i++) {
            if (!all[i].Alive()) continue;
            if (all[i] is UIRect) items.Add(i); else Hide(all[i]);
        }
        hides = all.Count > 0;
        if (items.Count == 0) return;
        var job = new JobCheckOccTransform {
            localRects = new(items.Count), localToWorlds = new(items.Count), occluded = new(items.Count), blockRects = new(rects.Count), blockDepths = new(rects.Count),
            worldToCamera = uiCamera!.WorldToView, projection = uiCamera.Projection,
            pixelRect = new(uiCamera.Viewport.X * Screen.Width, uiCamera.Viewport.Y * Screen.Height, uiCamera.PixelWidth, uiCamera.PixelHeight)
        };
        try {
            for (int i = 0; i < items.Count; i++) {
                var rect = (UIRect)all[items[i]];
                var area = rect.Area;
                (job.localRects[i], job.localToWorlds[i]) = (new(area.X, area.XMax, area.Y, area.YMax), rect.LocalToWorld);
            }
            for (int i = 0; i < rects.Count; i++) (job.blockRects[i], job.blockDepths[i]) = (rects[i], rectsDepth[i]);
            Job.Each(job, items.Count, 64).Wait();
            for (int i = 0; i < items.Count; i++) {
                if (job.occluded[i] != 0) Hide(all[items[i]]);
                else if (all[items[i]].SceneObject.Get<UIGroup>() is { } group) group.Alpha = 1;
            }
        } finally {
            job.localRects.Dispose();
            job.localToWorlds.Dispose();
            job.occluded.Dispose();
            job.blockRects.Dispose();
            job.blockDepths.Dispose();
        }
    }

    static void Hide(Transform element) => (element.SceneObject.Get<UIGroup>() ?? element.SceneObject.Add<UIGroup>()).Alpha = 0;

    void ShowAll() {
        hides = false;
        foreach (var element in Manager.BlockCheckTransforms) if (element.Alive() && element.SceneObject.Get<UIGroup>() is { } group) group.Alpha = 1;
    }
}
