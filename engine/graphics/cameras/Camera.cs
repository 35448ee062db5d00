using Engine.Scenes;

namespace Engine.Graphics;

/// <summary>What a camera does with its picture before it draws.</summary>
public enum CameraClear {
    /// <summary>Draws the sky.</summary>
    Sky,
    /// <summary>Fills it with the background.</summary>
    Colour,
    /// <summary>Forgets only how far things are: goes on in the picture.</summary>
    Depth,
    /// <summary>Goes on in the picture as it is.</summary>
    Nothing,
}

/// <summary>Draws the renderers before it, into the window or into a render texture. All members answer for the pose and settings of this moment.</summary>
public sealed partial class Camera : Component, IRenewed {
    static readonly List<Camera> all = [];
    static readonly Comparison<Camera> drawingOrder = static (a, b) =>
        (a.Target == null) != (b.Target == null) ? (a.Target == null).CompareTo(b.Target == null)
        : a.Order != b.Order ? a.Order.CompareTo(b.Order)
        : a.Stamp.CompareTo(b.Stamp);

    const int FramesHidden = 16;

    float? aspect;
    Matrix4? worldToView, projection;

    /// <summary>The first enabled one whose object has the tag "MainCamera".</summary>
    public static Camera? Main {
        get {
            Camera? first = null;
            foreach (var c in all) if (c.SceneObject.Tag == "MainCamera" && (first == null || c.Stamp < first.Stamp)) first = c;
            return first;
        }
    }

    /// <summary>The enabled ones, in drawing order: those with a target first, then by <see cref="Order"/>.</summary>
    public static IReadOnlyList<Camera> All {
        get {
            for (int i = 1; i < all.Count; i++) if (drawingOrder(all[i - 1], all[i]) > 0) { all.Sort(drawingOrder); break; }
            return all;
        }
    }

    /// <summary>All that are drawn in a frame, whoever comes or goes meanwhile.</summary>
    internal static Snapshot<Camera> InOrder { get { _ = All; return all.Snapshot(); } }

    /// <summary>Before each camera, ahead of its culling: it may still be changed.</summary>
    public static event Action<Camera>? Drawing;

    /// <summary>When a view sees a renderer that notes where it is seen, and none saw it in the frame before: the last moment to change how it looks.</summary>
    public static event Action? Revealing;

    /// <summary>The field of view from bottom to top, in degrees.</summary>
    [Stored] public float FieldOfView { get; set; } = 60;
    /// <summary>Nothing nearer is drawn.</summary>
    [Stored] public float Near { get; set; } = 0.3f;
    /// <summary>Nothing farther is drawn.</summary>
    [Stored] public float Far { get; set; } = 1000;
    /// <summary>Things do not get smaller with distance.</summary>
    [Stored] public bool Orthographic { get; set; }
    /// <summary>Half of what an orthographic one sees from bottom to top.</summary>
    [Stored] public float HalfHeight { get; set; } = 5;
    /// <summary>The layers that it sees.</summary>
    [Stored] public LayerMask Layers { get; set; } = ~Engine.Layers.Unseen.Bits;
    /// <summary>Higher is drawn later.</summary>
    [Stored] public int Order { get; set; }
    /// <summary>What it does with its picture before it draws.</summary>
    [Stored] public CameraClear Clear { get; set; }
    /// <summary>The colour behind everything.</summary>
    [Stored] public Colour Background { get; set; } = new(0.19f, 0.3f, 0.47f);
    /// <summary>What it draws into; none: the window.</summary>
    [Stored] public RenderTexture? Target { get; set; }
    /// <summary>The part of its target that it fills, 0 to 1 from the lower left.</summary>
    [Stored] public Rect Viewport { get; set; } = new(0, 0, 1, 1);
    /// <summary>Its render path, by its place in the pipeline.</summary>
    [Stored] public int Path { get; set; }
    /// <summary>Read by features that change the finished picture.</summary>
    [Stored] public bool PostProcessing { get; set; } = true;
    /// <summary>The sun casts shadows in its picture.</summary>
    [Stored] public bool Shadows { get; set; } = true;
    /// <summary>Leaves out what lies behind an <see cref="Occluder"/> or <see cref="Hills"/>.</summary>
    [Stored] public bool OcclusionCulling { get; set; } = true;
    /// <summary>Smooths edges.</summary>
    [Stored] public bool Smooth { get; set; }

    /// <summary>Draws in the window's own pixels, over the picture so far, whatever size the pipeline gives that.</summary>
    [Stored] public bool FullSize { get; set; }

    /// <summary>It goes on in the picture: clears only depth, or nothing.</summary>
    public bool IsOverlay => Clear is CameraClear.Depth or CameraClear.Nothing;
    /// <summary>Pixels of its part of the target.</summary>
    public int PixelWidth => PixelArea.Width;
    /// <summary>Pixels of its part of the target.</summary>
    public int PixelHeight => PixelArea.Height;

    /// <summary>Width by height; that of its pixels until set.</summary>
    public float Aspect {
        get => aspect ?? (float)PixelWidth / Math.Max(1, PixelHeight);
        set => aspect = value;
    }

    /// <summary>From the world into its view space, which looks along -Z; that of its transform until set.</summary>
    public Matrix4 WorldToView {
        get {
            if (worldToView is { } set) return set;
            var m = Matrix4.Pose(Transform.Position, Transform.Rotation, Vector3.One).Inverse;
            (m[2, 0], m[2, 1], m[2, 2], m[2, 3]) = (-m[2, 0], -m[2, 1], -m[2, 2], -m[2, 3]);
            return m;
        }
        set => worldToView = value;
    }

    /// <summary>From view space to the picture; worked out from the settings until set.</summary>
    public Matrix4 Projection {
        get {
            if (projection is { } set) return set;
            float across = HalfHeight * Aspect;
            return Orthographic
                ? Matrix4.Orthographic(-across, across, -HalfHeight, HalfHeight, Near, Far)
                : Matrix4.Perspective(FieldOfView, Aspect, Near, Far);
        }
        set => projection = value;
    }

    /// <summary>Aspect and both matrices are worked out again.</summary>
    public void ResetMatrices() => (aspect, worldToView, projection) = (null, null, null);

    void IRenewed.Renew() => ResetMatrices();

    /// <summary>A point of the world in pixels of the target; z is the distance ahead.</summary>
    public Vector3 WorldToScreen(Vector3 point) => ToPixels(WorldToViewport(point));

    /// <summary>The other way; z is the distance ahead.</summary>
    public Vector3 ScreenToWorld(Vector3 point) => ViewportToWorld(FromPixels(point));

    /// <summary>A point of the world in its picture, 0 to 1 from the lower left; z is the distance ahead.</summary>
    public Vector3 WorldToViewport(Vector3 point) {
        var seen = WorldToView * new Vector4(point, 1);
        var clip = Projection * seen;
        float w = MathF.Abs(clip.W) < 1e-9f ? 1e-9f : clip.W;
        return new(clip.X / w * 0.5f + 0.5f, clip.Y / w * 0.5f + 0.5f, -seen.Z);
    }

    /// <summary>The other way; z is the distance ahead.</summary>
    public Vector3 ViewportToWorld(Vector3 point) {
        // The point of view space at this depth that the projection puts there.
        var p = Projection;
        float x = point.X * 2 - 1, y = point.Y * 2 - 1, z = -point.Z, w = p[3, 2] * z + p[3, 3];
        float a = p[0, 0] - x * p[3, 0], b = p[0, 1] - x * p[3, 1], c = p[1, 0] - y * p[3, 0], d = p[1, 1] - y * p[3, 1];
        float right = x * w - p[0, 2] * z - p[0, 3], up = y * w - p[1, 2] * z - p[1, 3], area = a * d - b * c;
        if (area == 0) return Transform.Position;
        return WorldToView.Inverse.Point(new((right * d - b * up) / area, (a * up - right * c) / area, z));
    }

    /// <summary>From the near plane away, through a pixel of the target.</summary>
    public Ray ScreenRay(Vector2 point) {
        var p = FromPixels(new(point, 0));
        return ViewportRay(new(p.X, p.Y));
    }

    /// <summary>From the near plane away, through a point of the picture, 0 to 1.</summary>
    public Ray ViewportRay(Vector2 point) {
        Vector3 from = ViewportToWorld(new(point, Near)), to = ViewportToWorld(new(point, Near + Math.Max(1, Near)));
        return new(from, (to - from).Normalized());
    }

    /// <summary>What it sees: left, right, bottom, top, near, far. Inside is dot(xyz, p) + w > 0.</summary>
    public void GetPlanes(Vector4[] planes) => Frustum.Planes(Projection * WorldToView, planes);

    /// <summary>Its projection with a plane of view space as the near plane; the plane looks away from the camera.</summary>
    public Matrix4 ObliqueProjection(Vector4 plane) {
        var p = Projection;
        var corner = p.Inverse * new Vector4(MathF.Sign(plane.X), MathF.Sign(plane.Y), 1, 1);
        var scaled = plane * (2 / Vector4.Dot(plane, corner));
        for (int i = 0; i < 4; i++) p[2, i] = scaled[i] - p[3, i];
        return p;
    }

    /// <summary>Takes over all settings and the pose of another camera.</summary>
    public void CopyFrom(Camera other) {
        (FieldOfView, Near, Far, Orthographic, HalfHeight) = (other.FieldOfView, other.Near, other.Far, other.Orthographic, other.HalfHeight);
        (Layers, Order, Clear, Background, Target, Viewport) = (other.Layers, other.Order, other.Clear, other.Background, other.Target, other.Viewport);
        (Path, PostProcessing, Shadows, Smooth) = (other.Path, other.PostProcessing, other.Shadows, other.Smooth);
        (aspect, worldToView, projection) = (other.aspect, other.worldToView, other.projection);
        if (other.Transform != Transform) Transform.SetPose(other.Transform.Position, other.Transform.Rotation);
    }

    /// <summary>Draws now, into its target, also when it is not enabled.</summary>
    public void Render() {
        MainThread.Check();
        if (isDrawing) {
            if (!hasTold) Log.Warning($"\"{Name}\" is being drawn: who is told of that can't draw it once more", this);
            hasTold = true;
            return;
        }
        isDrawing = true;
        try {
            Drawing.Tell(this);
            if (this.Alive()) CameraDrawing.Draw(this);
        } finally { isDrawing = false; }
    }
    bool isDrawing, hasTold;

    /// <summary>Something hides all that cameras bring to the screen, so they draw only now and then, to have everything ready when it goes.</summary>
    public static bool AreHidden { get; set; }

    /// <summary>In its turn of the frame, unless somebody has switched it off by then.</summary>
    internal void DrawInFrame() {
        if (!EnabledInTree || AreHidden && !Target.Alive() && Time.Frame % FramesHidden != 0) return;
        isDrawing = true;
        try {
            Drawing.Tell(this);
            if (EnabledInTree) CameraDrawing.Draw(this, inTurn: true);
        } finally { isDrawing = false; }
    }

    /// <summary>Lays an image over this frame's picture, under what later cameras add. The area goes from 0 to 1; no image: the plain colour.</summary>
    internal void Cover(Texture? image, Colour colour, Rect area) => Covers.Covers.Add((image, colour, area));
    internal readonly CoverStage Covers = new();

    /// <summary>The texture that it draws into.</summary>
    internal RenderTexture Picture => Target.Alive() ? Target : RenderTexture.Screen;

    /// <summary>Its part of the target in pixels.</summary>
    internal RectInt PixelArea {
        get {
            var (w, h) = Target.Alive() ? (Target.Width, Target.Height) : (Math.Max(1, Screen.Width), Math.Max(1, Screen.Height));
            int x = (int)MathF.Round(Math.Clamp(Viewport.X, 0, 1) * w), y = (int)MathF.Round(Math.Clamp(Viewport.Y, 0, 1) * h);
            int right = (int)MathF.Round(Math.Clamp(Viewport.XMax, 0, 1) * w), top = (int)MathF.Round(Math.Clamp(Viewport.YMax, 0, 1) * h);
            return new(x, y, Math.Max(0, right - x), Math.Max(0, top - y));
        }
    }

    internal static void Reveal() => Revealing.Tell();

    internal static void Forget() { all.Clear(); Drawing = null; Revealing = null; AreHidden = false; }

    /// <inheritdoc/>
    protected override void OnEnabled() => all.Add(this);
    /// <inheritdoc/>
    protected override void OnDisabled() => all.Remove(this);

    Vector3 ToPixels(Vector3 p) { var a = PixelArea; return new(a.X + p.X * a.Width, a.Y + p.Y * a.Height, p.Z); }
    Vector3 FromPixels(Vector3 p) { var a = PixelArea; return new((p.X - a.X) / Math.Max(1, a.Width), (p.Y - a.Y) / Math.Max(1, a.Height), p.Z); }
}
