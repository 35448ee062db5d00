using Engine.Graphics;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>Where a canvas lies.</summary>
public enum CanvasMode {
    /// <summary>On the screen, over everything that cameras draw.</summary>
    Overlay,
    /// <summary>In front of its camera, which draws it among its transparent objects.</summary>
    Camera,
    /// <summary>Anywhere in the world; a unit is a metre.</summary>
    World
}

/// <summary>Draws the graphics below it in tree order. The outermost one fits itself to the screen.</summary>
public sealed partial class Canvas : Component {
    CanvasMode mode;
    Camera? camera;
    Vector2 referenceSize;
    bool ownOrder;
    float scale = 1;
    (Vector2 Size, Vector3 Position, Quaternion Rotation, Vector3 Scale)? own;      // while the screen says how it lies

    /// <summary>Counts for the outermost one.</summary>
    [Stored] public CanvasMode Mode { get => mode; set { mode = value; Change(); } }

    /// <summary>Draws it and casts its pointer rays. In the mode World none means all cameras, and the main one for rays.</summary>
    [Stored] public Camera? Camera { get => camera; set { camera = value; Change(); } }

    /// <summary>From the camera, in the mode Camera.</summary>
    [Stored] public float PlaneDistance { get; set { field = value; Change(); } } = 100;

    /// <summary>So many units fit at least on every screen, whatever its DPI; 0: one unit is one pixel.</summary>
    [Stored] public Vector2 ReferenceSize { get => referenceSize; set { referenceSize = value; Change(); } }

    /// <summary>Below another canvas: it is placed by its own layer and order.</summary>
    [Stored] public bool OwnOrder { get => ownOrder; set { if (ownOrder != value) { ownOrder = value; TellTree(); } } }

    /// <summary>Higher is drawn later.</summary>
    [Stored] public int SortingLayer { get; set; }

    /// <summary>Within a sorting layer, higher is drawn later.</summary>
    [Stored] public int SortingOrder { get; set; }

    /// <summary>The outermost canvas above, or this one.</summary>
    public Canvas Root {
        get {
            var root = this;
            for (var at = Transform.Parent; at != null; at = at.Parent) root = On(at) ?? root;
            return root;
        }
    }

    /// <summary>Pixels a unit.</summary>
    public float Scale => Root.scale;

    // ---- for other parts of the UI ----

    internal CanvasContent Content => content ??= new(this);
    CanvasContent? content;

    internal UIRect Rect => UIRect.Of(SceneObject);

    /// <summary>Over all cameras, also for want of one.</summary>
    internal bool IsOverlay => mode == CanvasMode.Overlay || mode == CanvasMode.Camera && !camera.Alive();

    /// <summary>Sees what lies below it, when it is the outermost one.</summary>
    internal Camera? RayCamera => IsOverlay ? null : camera.Alive() ? camera : Camera.Main;

    /// <summary>The one on an object, enabled or not.</summary>
    internal static Canvas? On(Transform at) {
        foreach (var c in at.SceneObject.Components) if (c is Canvas canvas && !c.IsGone) return canvas;
        return null;
    }

    /// <summary>The nearest one, beginning with the object itself.</summary>
    internal static Canvas? Above(Transform from) {
        for (Transform? at = from; at != null; at = at.Parent) if (On(at) is { } canvas) return canvas;
        return null;
    }

    internal static Camera? RayCameraOf(Transform of) => Above(of)?.Root.RayCamera;

    internal void MarkContent(Graphic changed) => content?.Mark(changed);

    internal override void AfterAdd() => UIRect.Of(SceneObject);

    /// <inheritdoc/>
    protected override void OnEnabled() {
        CanvasStack.Add(this);
        TellTree();
        Fit();
    }

    /// <inheritdoc/>
    protected override void OnDisabled() {
        CanvasStack.Remove(this);
        TellTree();
    }

    /// <inheritdoc/>
    protected override void OnDestroyed() => content?.Release();

    // This canvas gathers anew, and the one above it too.
    void TellTree() {
        content?.MarkAll();
        if (Transform is UIRect rect) rect.Span = default;
        if (SceneObject.IsLive && Transform.Parent is { } up) CanvasTree.Mark(up);
    }

    // A copy that lies nowhere yet doesn't know whether there will be a canvas above.
    void Change() { if (EnabledInTree && SceneObject.IsLive) Fit(); }

    /// <summary>Takes size and place from the screen or the camera, when it is the outermost one.</summary>
    internal void Fit() {
        if (mode == CanvasMode.World || IsInner) {
            scale = 1;
            TakeOwnPlace();
            return;
        }
        var eye = IsOverlay ? null : camera;
        var screen = eye == null ? new Vector2(Screen.Width, Screen.Height) : new(eye.PixelWidth, eye.PixelHeight);
        if (screen.X < 1 || screen.Y < 1) return;
        var perUnit = new Vector2(
            referenceSize.X > 0 ? screen.X / referenceSize.X : float.MaxValue,
            referenceSize.Y > 0 ? screen.Y / referenceSize.Y : float.MaxValue);
        float scaleBefore = scale;
        scale = Math.Min(perUnit.X, perUnit.Y);
        if (scale == float.MaxValue) scale = 1;

        var rect = Rect;
        own ??= (rect.SizeDelta, new(rect.AnchoredPosition, rect.LocalPosition.Z), rect.LocalRotation, rect.LocalScale);
        var pivot = rect.Pivot;
        if (eye == null) Place(rect, new(screen * pivot, 0), Quaternion.Identity, scale);
        else {
            var corner = eye.ViewportToWorld(new(0, 0, PlaneDistance));
            var right = eye.ViewportToWorld(new(1, 0, PlaneDistance)) - corner;
            var above = eye.ViewportToWorld(new(0, 1, PlaneDistance)) - corner;
            Place(rect, corner + right * pivot.X + above * pivot.Y, eye.Transform.Rotation, scale * above.Length() / screen.Y);
        }
        var size = screen / scale;
        if (rect.Size == size && scale == scaleBefore) return;
        rect.Size = size;
        CanvasContent.ScreenVersion++;
    }

    bool IsInner => Transform.Parent is { } up && Above(up) != null;

    /// <summary>Below another canvas it lies again as it did before it was fitted to the screen.</summary>
    internal void TakeOwnPlace() {
        if (own is not { } was || !IsInner) return;
        own = null;
        var rect = Rect;
        (rect.SizeDelta, rect.LocalRotation, rect.LocalScale) = (was.Size, was.Rotation, was.Scale);
        rect.LocalPosition = was.Position;
        rect.AnchoredPosition = new(was.Position.X, was.Position.Y);
    }

    // Writes only what is new: a write to any transform makes others look whether they have moved.
    static void Place(UIRect rect, Vector3 position, Quaternion rotation, float scale) {
        if (rect.Parent is { } up && up.WorldScale is { X: > 0 } outer) scale /= outer.X;
        if (rect.LocalScale != new Vector3(scale)) rect.LocalScale = new(scale);
        if (rect.Rotation != rotation) rect.Rotation = rotation;
        if (rect.Position != position) rect.Position = position;
    }
}
