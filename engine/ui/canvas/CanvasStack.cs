using Engine.Graphics;

namespace Engine.UI;

/// <summary>All enabled canvases. Those that are placed by an order of their own lead the others below them.</summary>
static class CanvasStack {
    static readonly List<Canvas> all = [], overlays = [], frontToBack = [];
    static readonly Dictionary<Canvas, CanvasDrawable> seenByCameras = [];
    static bool hasDrawn;

    // Equal ones of one tree: the inner one lies in front; of several trees: the later one.
    static readonly Comparison<Canvas> backToFront = static (a, b) => {
        if (a.SortingLayer != b.SortingLayer) return a.SortingLayer.CompareTo(b.SortingLayer);
        if (a.SortingOrder != b.SortingOrder) return a.SortingOrder.CompareTo(b.SortingOrder);
        Canvas rootA = a.Root, rootB = b.Root;
        if (rootA != rootB) return rootA.Stamp.CompareTo(rootB.Stamp);
        int depthA = Depth(a), depthB = Depth(b);
        return depthA != depthB ? depthA.CompareTo(depthB) : a.Stamp.CompareTo(b.Stamp);
    };

    public static void Add(Canvas canvas) => all.Add(canvas);

    public static void Remove(Canvas canvas) {
        all.Remove(canvas);
        if (seenByCameras.Remove(canvas, out var drawable)) Drawables.Remove(drawable);
    }

    public static void Forget() {
        hasDrawn = false;
        all.Clear();
        overlays.Clear();
        seenByCameras.Clear();
    }

    /// <summary>Fits the outermost ones to the screen or their camera, which may have moved.</summary>
    public static void Fit() { for (int i = 0; i < all.Count; i++) all[i].Fit(); }

    /// <summary>Brings all pictures up to date, and decides who draws them.</summary>
    public static void Follow() {
        overlays.Clear();
        for (int i = 0; i < all.Count; i++) {
            var canvas = all[i];
            if (!Leads(canvas)) { Leave(canvas); continue; }
            canvas.Content.Follow();
            if (canvas.Root.IsOverlay) { overlays.Add(canvas); Leave(canvas); }
            else if (!seenByCameras.ContainsKey(canvas)) {
                var drawable = new CanvasDrawable(canvas);
                seenByCameras.Add(canvas, drawable);
                Drawables.Add(drawable);
            }
        }
        overlays.Sort(backToFront);
    }

    /// <summary>Draws those that lie over all cameras.</summary>
    public static void DrawOverlays() {
        if (!Gpu.DrawsFrames) return;
        bool isCleared = false;
        var cameras = Camera.All;                       // by number: an enumerator would be new memory in each frame
        for (int i = 0; i < cameras.Count; i++) isCleared |= !cameras[i].Target.Alive() && !cameras[i].IsOverlay;
        // Without a camera nobody else takes the last picture away.
        bool isNeeded = overlays.Count > 0 || GuiPasses.HasWork, wasNeeded = hasDrawn;
        hasDrawn = isNeeded;
        if (overlays.Count == 0 && (isCleared || !isNeeded && !wasNeeded)) return;
        using var list = CommandList.Take("Canvases");
        list.SetTarget(RenderTexture.Screen);
        list.SetCamera(Matrix4.Identity, Matrix4.Orthographic(0, Screen.Width, 0, Screen.Height, -10000, 10000));
        list.ClearTarget(isCleared ? null : Colour.Black);
        foreach (var canvas in overlays) canvas.Content.Emit(null, list);
        list.Run();
    }

    /// <summary>Those that lead, the foremost first: overlays, then by their cameras from the last one drawn.</summary>
    public static List<Canvas> FrontToBack() {
        frontToBack.Clear();
        foreach (var canvas in all) if (Leads(canvas)) frontToBack.Add(canvas);
        frontToBack.Sort(static (a, b) => {
            Camera? first = a.Root.RayCamera, second = b.Root.RayCamera;
            if (first == second) {
                bool isEven = a.SortingLayer == b.SortingLayer && a.SortingOrder == b.SortingOrder && a.Root != b.Root;
                if (first != null && isEven) {
                    float one = Ahead(first, a), other = Ahead(first, b);
                    if (one != other) return one.CompareTo(other);
                }
                return backToFront(b, a);
            }
            if (first == null || second == null) return first == null ? -1 : 1;
            return first.Order != second.Order ? second.Order.CompareTo(first.Order) : second.Stamp.CompareTo(first.Stamp);
        });
        return frontToBack;
    }

    static float Ahead(Camera camera, Canvas canvas) => -camera.WorldToView.Point(canvas.Rect.ToWorld(new(canvas.Rect.Area.Centre, 0))).Z;

    static void Leave(Canvas canvas) {
        if (seenByCameras.Remove(canvas, out var drawable)) Drawables.Remove(drawable);
    }

    // The outermost, or with an order of its own; and nothing above it is switched off.
    static bool Leads(Canvas canvas) {
        bool isRoot = true;
        for (var at = canvas.Transform.Parent; at != null; at = at.Parent) {
            if (Canvas.On(at) is not { } above) continue;
            if (!above.Enabled) return false;
            isRoot = false;
        }
        return isRoot || canvas.OwnOrder;
    }

    static int Depth(Canvas canvas) {
        int depth = 0;
        for (var at = canvas.Transform.Parent; at != null; at = at.Parent) depth++;
        return depth;
    }
}
