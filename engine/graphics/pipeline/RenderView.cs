namespace Engine.Graphics;

/// <summary>One camera at work; not to be kept.</summary>
public sealed class RenderView {
    readonly List<VisibleObjects> culled = [];
    readonly List<RenderPass> passes = [];
    int culledInUse;
    RenderTexture? lentDepth;

    /// <summary>The camera.</summary>
    public Camera Camera { get; private set; } = null!;
    /// <summary>So far, with its depth.</summary>
    public RenderTexture Picture { get; private set; } = null!;
    /// <summary>From the world into view space.</summary>
    public Matrix4 WorldToView { get; private set; }
    /// <summary>From view space to the picture.</summary>
    public Matrix4 Projection { get; private set; }
    /// <summary>What the camera sees.</summary>
    public VisibleObjects Visible { get; private set; } = null!;

    /// <summary>What hills and occluders hide from it.</summary>
    public Horizon Horizon { get; private set; }

    /// <summary>Something will read _CameraDepthTexture; to be set while passes are added.</summary>
    public bool NeedsDepth { get; set; }
    /// <summary>Something will read _CameraColourTexture; to be set while passes are added.</summary>
    public bool NeedsColour { get; set; }

    /// <summary>Nothing fades into fog; to be called while passes are added.</summary>
    public void LeaveOutFog() => Light.LeaveOutFog();

    /// <summary>Adds a pass at its position.</summary>
    public void Add(RenderPass pass) => passes.Add(pass);

    /// <summary>What another view of the same moment sees.</summary>
    public VisibleObjects Cull(Matrix4 worldToView, Matrix4 projection, LayerMask layers) {
        return Cull(worldToView, projection, layers, isShadow: false);
    }

    /// <summary>What casts shadows, as a light sees it.</summary>
    internal VisibleObjects CullShadow(Matrix4 worldToView, Matrix4 projection, LayerMask layers, in ShadowCover finer) =>
        Cull(worldToView, projection, layers, isShadow: true, finer: finer);

    /// <summary>Whether something in a box of the world may be in the picture.</summary>
    public bool Sees(in Bounds box) {
        Span<Vector4> planes = stackalloc Vector4[6];
        Frustum.Planes(Projection * WorldToView, planes);
        foreach (var plane in planes) if (Vector4.Dot(plane, new(box.Centre, 1)) + Vector3.Dot(Vector3.Abs(plane.AsVector3()), box.Extents) < 0) return false;
        return true;
    }

    internal readonly ViewLight Light = new();
    internal readonly ShadowStage Shadows = new();
    internal readonly CopyStage Copies = new();

    /// <summary>Its picture has no depth of its own, and got one for as long as it is drawn.</summary>
    internal bool HasLentDepth => lentDepth != null;

    /// <summary>Its part of the picture in pixels.</summary>
    internal RectInt Area { get; private set; }

    /// <summary>By position; equal ones in the order of adding.</summary>
    internal List<RenderPass> SortedPasses {
        get {
            for (int i = 1; i < passes.Count; i++) {    // few, and nearly in order
                var pass = passes[i];
                int at = i;
                for (; at > 0 && passes[at - 1].Position > pass.Position; at--) passes[at] = passes[at - 1];
                passes[at] = pass;
            }
            return passes;
        }
    }

    internal void Begin(Camera camera, RenderTexture picture) {
        culledInUse = 0;
        (Camera, Picture, WorldToView, Projection) = (camera, picture, camera.WorldToView, camera.Projection);
        var area = camera.PixelArea;
        var whole = camera.Picture;
        Area = picture == whole ? area : new(area.X * picture.Width / whole.Width, area.Y * picture.Height / whole.Height,
            area.Width * picture.Width / whole.Width, area.Height * picture.Height / whole.Height);
        if (!picture.HasDepth) picture.LentDepth = lentDepth = RenderTexture.Rent(picture.Width, picture.Height, TextureFormat.R8, depth: true);
        Horizon = camera.OcclusionCulling && !camera.Orthographic ? Hills.From(camera).With(new Occlusion(WorldToView.Inverse.C3.AsVector3())) : default;
        Visible = Cull(WorldToView, Projection, camera.Layers, isShadow: false, horizon: Horizon);
    }

    internal void End() {
        passes.Clear();
        Copies.End();
        if (lentDepth != null) {
            Picture.LentDepth = null;
            lentDepth.Return();
            lentDepth = null;
        }
        for (int i = 0; i < culledInUse; i++) culled[i].Clear();
    }

    /// <summary>Nobody looks through it any more.</summary>
    internal void Drop() { foreach (var objects in culled) objects.Queue.Drop(); }

    VisibleObjects Cull(
        in Matrix4 worldToView, in Matrix4 projection, LayerMask layers, bool isShadow, in ShadowCover finer = default, in Horizon horizon = default) {
        if (culledInUse == culled.Count) culled.Add(new());
        var objects = culled[culledInUse++];
        objects.Fill(this, worldToView, projection, layers, isShadow, finer, horizon);
        return objects;
    }
}
