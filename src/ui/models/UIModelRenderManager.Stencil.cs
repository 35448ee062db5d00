using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

// Each model shows only inside its panel. A flat box before it writes the panel's number into the stencil, higher canvases later;
// the model is drawn where that number still stands.
public sealed partial class UIModelRenderManager {
    const int Never = 1, Equal = 3, Always = 8, RegionId = 255, MostIds = RegionId - 1;
    const float Thickness = 0.1f;

    static readonly ValueName
        ShaderStencilValueID = "_StencilValue", ShaderStencilRedID = "_StencilRef", ShaderStencilFuncID = "_StencilCompParam",
        ShaderStencilCompID = "_StencilComp", ShaderStencilParamsID = "_StencilParam", ShaderStencil = "_Stencil";

    // Shaders call them by any of these names.
    static readonly ValueName[] references = [ShaderStencilValueID, ShaderStencilRedID, ShaderStencilParamsID, ShaderStencil],
        tests = [ShaderStencilFuncID, ShaderStencilCompID];

    static Matrix4[] s_tCubeMatrices = new Matrix4[16];
    static int[] s_tCubeStencilIds = new int[16];
    static int s_iActiveCubeCount;

    readonly Dictionary<UIRect, int> m_kUITransStencilCache = [];
    readonly HashSet<Canvas> m_kStencilSortCanvases = [];
    readonly Dictionary<Transform, UIRect> m_kModelStencilRegionMap = [];
    readonly List<Canvas> m_TmpCanvases = new(16);
    readonly List<Transform> m_TmpSortedModelNodes = new(16);
    readonly List<RawImage> m_TmpRawImages = new(16);
    readonly Dictionary<Transform, List<Renderer>> cut = [];       // by model
    readonly List<Renderer> renderers = new(64);
    readonly Comparison<Canvas> topFirst;
    bool hasToldIds;

    public UIModelRenderManager() => topFirst = (a, b) => {
        if (a.SortingOrder != b.SortingOrder) return b.SortingOrder.CompareTo(a.SortingOrder);
        float x = EyeDepth(a), y = EyeDepth(b);
        return MathF.Abs(y - x) < MathF.Max(0.000001f * MathF.Max(MathF.Abs(x), MathF.Abs(y)), 8 * float.Epsilon) ? 0 : x.CompareTo(y);
    };

    /// <summary>The boxes that cut the models of the last picture.</summary>
    public static int GetActiveCubeCount() => s_iActiveCubeCount;
    public static Matrix4 GetCubeMatrix(int idx) => s_tCubeMatrices[idx];
    public static int GetCubeStencilId(int idx) => s_tCubeStencilIds[idx];

    /// <summary>Each raw image of the canvas cuts for itself, in tree order.</summary>
    public void RegisterStencilSortCanvas(Canvas? canvas) { if (canvas.Alive()) m_kStencilSortCanvases.Add(canvas); }
    public void UnregisterStencilSortCanvas(Canvas? canvas) { if (canvas is not null) m_kStencilSortCanvases.Remove(canvas); }

    /// <summary>The model is not cut by its panel, and covers this region in place of it; none: as before.</summary>
    public void SetModelStencilRegion(Transform? kModelNode, UIRect? kRegionRect) {
        if (kModelNode is null) return;
        if (kRegionRect is null) m_kModelStencilRegionMap.Remove(kModelNode); else m_kModelStencilRegionMap[kModelNode] = kRegionRect;
    }

    /// <summary>The model is no longer cut: what its materials say counts again.</summary>
    public void DestroyModelInstancedMats(Transform? kModelNode) { if (kModelNode is not null) Cut(kModelNode, 0, null); }

    /// <summary>Says where in the stencil a material shows: everywhere, or only at a number.</summary>
    public void SetModelMaterialStencilValue(Material? mat, float fStencilValue, bool bCompAlways) {
        if (!mat.Alive()) return;
        var (value, test) = bCompAlways ? (0, Always) : (fStencilValue, Equal);
        foreach (var name in references) if (mat.Has(name)) mat.SetFloat(name, value);
        foreach (var name in tests) if (mat.Has(name)) mat.SetFloat(name, test);
    }

    /// <summary>Works out the boxes for the picture that is about to be drawn.</summary>
    public void ExcuteCanvasLayerRender() {
        s_iActiveCubeCount = 0;
        if (!m_kModelCamera.Alive()) return;
        SortModels();
        foreach (var model in m_TmpSortedModelNodes) {
            var node = m_kModelToUITransMap[model];
            int id = m_kUITransStencilCache.GetValueOrDefault(node);
            bool isFree = m_kModelStencilRegionMap.ContainsKey(model);
            Cut(model, isFree ? 0 : id, isFree ? Always : Equal);
            if (!isFree) AddCube(node, model, id);
        }
        // Their panels aren't seen, so others may have their numbers.
        foreach (var (model, node) in m_kModelToUITransMap)
            if (model.Alive() && model.SceneObject.ActiveInTree && node.Alive() && IsSeen(node) && !m_TmpSortedModelNodes.Contains(model)) Cut(model, 0, Never);
        foreach (var model in m_TmpSortedModelNodes)
            if (m_kModelStencilRegionMap.TryGetValue(model, out var region) && region.Alive()) AddCube(region, model, RegionId);
    }

    // ---- order ----

    // The top one first.
    void SortCanvases() {
        m_TmpCanvases.Clear();
        foreach (var canvas in m_kCanvasToModelMap.Keys) if (canvas.Alive() && canvas.EnabledInTree) m_TmpCanvases.Add(canvas);
        if (m_TmpCanvases.Count > 1) m_TmpCanvases.Sort(topFirst);
    }

    float EyeDepth(Canvas canvas) => !m_kUICamera.Alive() ? 0
        : Vector3.Dot(m_kUICamera.Transform.Forward, canvas.Transform.Position - m_kUICamera.Transform.Position);

    // From the lowest canvas to the top one, numbering the panels.
    void SortModels() {
        SortCanvases();
        m_TmpSortedModelNodes.Clear();
        m_kUITransStencilCache.Clear();
        int id = 0;
        for (int i = m_TmpCanvases.Count - 1; i >= 0; i--) {
            var canvas = m_TmpCanvases[i];
            if (m_kStencilSortCanvases.Contains(canvas)) {
                m_TmpRawImages.Clear();
                foreach (var image in canvas.SceneObject.GetAllBelow(false, m_TmpRawImages)) {
                    if (!m_kUITransToModelMap.TryGetValue(image.Rect, out var models)) continue;
                    if (!m_kUITransStencilCache.ContainsKey(image.Rect)) AssignId(image.Rect, ++id);
                    foreach (var model in models) AddSorted(model);
                }
            }
            id++;
            foreach (var model in m_kCanvasToModelMap[canvas]) if (AddSorted(model)) AssignId(m_kModelToUITransMap[model], id);
        }
    }

    bool AddSorted(Transform model) {
        if (!model.Alive() || !m_kModelToUITransMap.TryGetValue(model, out var node) || !node.Alive() || !IsShown(node)) return false;
        m_TmpSortedModelNodes.Add(model);
        return true;
    }

    // One can hide a window by its canvas or its opacity, too.
    bool IsShown(UIRect node) {
        if (!node.SceneObject.ActiveInTree || !IsSeen(node)) return false;
        bool counts = true;
        for (Transform? at = node; at != null; at = at.Parent) {
            if (at.SceneObject.Get<Canvas>() is { Enabled: false }) return false;
            if (!counts || at.SceneObject.Get<UIGroup>() is not { Enabled: true } group) continue;
            if (group.Alpha <= 0) return false;
            counts = !group.IgnoresParents;
        }
        return true;
    }

    void AssignId(UIRect node, int id) {
        if (id > MostIds && !hasToldIds) {
            hasToldIds = true;
            Log.Warning($"More than {MostIds} panels show models at once: the topmost ones cut each other's");
        }
        m_kUITransStencilCache.TryAdd(node, Math.Min(id, MostIds));
    }

    // ---- boxes and models ----

    void AddCube(UIRect rect, Transform model, int id) {
        var area = ScreenArea(rect);
        float depth = m_kModelCamera!.WorldToScreen(model.Position).Z;
        Vector3 a = m_kModelCamera.ScreenToWorld(new(area.X, area.Y, depth));
        Vector3 b = m_kModelCamera.ScreenToWorld(new(area.X + area.Width, area.Y + area.Height, depth));
        if (s_iActiveCubeCount == s_tCubeMatrices.Length) {
            Array.Resize(ref s_tCubeMatrices, s_iActiveCubeCount * 2);
            Array.Resize(ref s_tCubeStencilIds, s_iActiveCubeCount * 2);
        }
        var middle = new Vector3((a.X + b.X) / 2, (a.Y + b.Y) / 2, model.Position.Z);
        var size = new Vector3(MathF.Abs(b.X - a.X), MathF.Abs(b.Y - a.Y), Thickness);
        s_tCubeMatrices[s_iActiveCubeCount] = Matrix4.Pose(middle, Quaternion.Identity, size);
        s_tCubeStencilIds[s_iActiveCubeCount++] = id;
    }

    // The values of its renderers count over those of their materials, which stay as they are: others may have the same.
    void Cut(Transform model, int id, int? test) {
        renderers.Clear();
        if (model.Alive()) model.SceneObject.GetAllBelow(true, renderers);
        for (int i = renderers.Count - 1; i >= 0; i--)
            if (NearestModel(renderers[i].Transform) != model) renderers.RemoveAt(i);           // a rider on a mount that is shown elsewhere
        if (!cut.TryGetValue(model, out var before)) cut.Add(model, before = []);
        if (!before.SequenceEqual(renderers)) {         // what was taken off it shows everywhere again
            foreach (var one in before) if (one.Alive() && NearestModel(one.Transform) == null) Set(one, 0, null);
            before.Clear();
            before.AddRange(renderers);
        }
        foreach (var one in renderers) Set(one, id, test);
        if (test == null) cut.Remove(model);
    }

    static void Set(Renderer renderer, int id, int? test) {
        foreach (var name in references) Set(renderer.Values, name, test == null ? null : id);
        foreach (var name in tests) Set(renderer.Values, name, test);
    }

    static void Set(ShaderValues values, ValueName name, int? number) { if (number is { } n) values.SetInt(name, n); else values.Unset(name); }

    Transform? NearestModel(Transform? from) {
        while (from != null && !m_kModelToUITransMap.ContainsKey(from)) from = from.Parent;
        return from;
    }
}
