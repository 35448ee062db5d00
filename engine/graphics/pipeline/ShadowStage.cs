namespace Engine.Graphics;

/// <summary>
/// Draws what the sun sees, up to a distance from the camera, into one depth texture. The area follows the camera in
/// steps of whole pixels, so edges of shadows don't crawl.
/// </summary>
internal sealed class ShadowStage : RenderPass {
    const float BeforeArea = 200;                       // what casts shadows into the area from farther out

    static readonly ObjectFilter casters = new() { Tags = ["Shadow"] };

    RenderTexture? target;
    DepthTexture? texture;
    Matrix4 view, projection;
    VisibleObjects? seen;

    public ShadowStage() => Position = 100;

    /// <summary>Whether this view has shadows. If so the light constants tell the shaders where to look.</summary>
    public bool Begin(RenderView of, RenderPipeline pipeline) {
        if (Gpu.SaveWork || !of.Camera.Shadows || SceneEnvironment.Current.FindSun() is not { Shadows: true } sun) return false;
        float distance = Math.Min(pipeline.ShadowDistance, of.Camera.Far);
        if (distance <= of.Camera.Near) return false;
        if (!target.Alive() || target.Width != pipeline.ShadowSize) {
            target.DestroyNow();
            target = new(pipeline.ShadowSize, pipeline.ShadowSize, TextureFormat.R8, depth: true) { Name = "Shadow map" };
            texture = new(target);
            texture.Compare();
        }

        // A ball round the part of the view that has shadows: it keeps its size when the camera turns.
        Span<Vector3> corners = stackalloc Vector3[8];
        Corners(of, distance, corners);
        Vector3 centre = default;
        foreach (var corner in corners) centre += corner / 8;
        float radius = 0;
        foreach (var corner in corners) radius = Math.Max(radius, Vector3.Distance(centre, corner));
        radius = MathF.Ceiling(radius * 4) / 4;

        var turn = Quaternion.Look(sun.Transform.Forward, MathF.Abs(sun.Transform.Forward.Y) > 0.99f ? Vector3.UnitZ : Vector3.UnitY);
        var back = Quaternion.Conjugate(turn);
        float pixel = radius * 2 / target.Width;
        var local = back.Turn(centre);
        local = new(MathF.Round(local.X / pixel) * pixel, MathF.Round(local.Y / pixel) * pixel, local.Z);
        view = Matrix4.Pose(turn.Turn(local), turn, Vector3.One).Inverse;
        for (int i = 0; i < 4; i++) view[2, i] = -view[2, i];
        projection = Matrix4.Orthographic(-radius, radius, -radius, radius, -radius - BeforeArea, radius);
        seen = of.CullShadow(view, projection, of.Camera.Layers);

        ref var light = ref of.Light.Constants;
        var toMap = Matrix4.Pose(new(0.5f), Quaternion.Identity, new(0.5f)) * projection * view;
        light.ToShadow = toMap;
        light.SunDirection.W = 1;
        light.ShadowSize = new(1f / target.Width, pixel, distance * 0.8f, 1 / (distance * 0.2f));
        of.Light.ShadowMap = texture;
        return true;
    }

    protected internal override void Draw(RenderView of, CommandList commands) {
        commands.SetTarget(null, target);
        commands.ClearTarget(null);
        commands.SetCamera(view, projection);
        commands.Draw(seen!, casters);
    }

    static void Corners(RenderView of, float distance, Span<Vector3> corners) {
        var toWorld = (of.Projection * of.WorldToView).Inverse;
        for (int i = 0; i < 4; i++) {
            float x = (i & 1) * 2 - 1, y = (i >> 1) * 2 - 1;
            Vector3 near = At(toWorld, x, y, -1), far = At(toWorld, x, y, 1);
            float length = Vector3.Distance(near, far);
            corners[i] = near;
            corners[i + 4] = near + (far - near) * Math.Min(1, distance / Math.Max(0.01f, length));
        }
        static Vector3 At(in Matrix4 toWorld, float x, float y, float z) { var p = toWorld * new Vector4(x, y, z, 1); return new Vector3(p.X, p.Y, p.Z) / p.W; }
    }
}
