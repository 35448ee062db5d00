namespace Engine.Graphics;

/// <summary>
/// Draws what the sun sees into the shadow map, in up to four cascades: each reaches about three times as far from the
/// camera as the one before. A cascade keeps its size and follows the camera in steps of whole pixels, so edges of shadows don't crawl.
/// </summary>
internal sealed class ShadowStage : RenderPass {
    const float FirstReach = 8, NextReach = 3.3f;
    const float BeforeArea = 200;                       // what casts shadows into a part from farther out

    static readonly ObjectFilter casters = new() { Tags = ["Shadow"] };

    struct Part { public Matrix4 Projection; public VisibleObjects Seen; }

    readonly Part[] parts = new Part[LightConstants.MostShadows];
    int count;
    RenderTexture? target;
    DepthTexture? texture;
    Matrix4 view;

    public ShadowStage() => Position = 100;

    /// <summary>Whether this view has shadows. If so the light constants tell the shaders where to look.</summary>
    public bool Begin(RenderView of, RenderPipeline pipeline) {
        if (!of.Camera.Shadows && target != null) {     // left by another camera, or by this one from when it had some: it is large
            target.DestroyNow();
            target = null;
        }
        if (Gpu.SaveWork || !of.Camera.Shadows || SceneEnvironment.Current.FindSun() is not { Shadows: true } sun) return false;
        float distance = Math.Min(pipeline.ShadowDistance, of.Camera.Far);
        if (distance <= of.Camera.Near) return false;
        count = Math.Clamp((int)MathF.Ceiling(MathF.Log(distance / FirstReach) / MathF.Log(NextReach)) + 1, 1, parts.Length);
        MakeTarget(pipeline.ShadowSize * (count > 1 ? 2 : 1));

        // As the sun looks, from the place of the camera: numbers stay small in large worlds.
        var turn = Quaternion.Look(sun.Transform.Forward, MathF.Abs(sun.Transform.Forward.Y) > 0.99f ? Vector3.UnitZ : Vector3.UnitY);
        var eye = of.WorldToView.Inverse.C3.AsVector3();
        view = Matrix4.Pose(eye, turn, Vector3.One).Inverse;
        for (int i = 0; i < 4; i++) view[2, i] = -view[2, i];
        var origin = Quaternion.Conjugate(turn).Turn(eye);

        ref var light = ref of.Light.Constants;
        (light.ToShadow, light.SunDirection.W, of.Light.ShadowMap) = (view, 1, texture);
        light.ShadowSize = new(1f / target!.Width, count, distance * 0.8f, 1 / (distance * 0.2f));
        for (int i = 0; i < count; i++) {
            float near = i == 0 ? 0 : distance / MathF.Pow(NextReach, count - i), far = distance / MathF.Pow(NextReach, count - 1 - i);
            Place(i, of, near, far, origin, ref light);
            var finer = i == 0 ? default : new ShadowCover(view, light.Shadows[i * 2 - 2], light.Shadows[i * 2 - 1]);
            parts[i].Seen = of.CullShadow(view, parts[i].Projection, of.Camera.Layers, finer);
        }
        return true;
    }

    protected internal override void Draw(RenderView of, CommandList commands) {
        commands.SetTarget(null, target);
        commands.ClearTarget(null);
        int side = target!.Width / (count > 1 ? 2 : 1);
        for (int i = 0; i < count; i++) {
            commands.SetViewport(i % 2 * side, i / 2 * side, side, side);
            commands.SetCamera(view, parts[i].Projection);
            commands.Draw(parts[i].Seen, casters);
        }
    }

    void MakeTarget(int size) {
        size = Math.Min(size, (int)Gpu.Limit(GpuLimit.TextureSize));
        if (target.Alive() && target.Width == size) return;
        target.DestroyNow();
        target = new(size, size, TextureFormat.R8, depth: true) { Name = "Shadow map", HasStencil = false };
        texture = new(target);
        texture.Compare();
    }

    // The smallest ball round this part of the view: it keeps its size when the camera turns.
    void Place(int part, RenderView of, float near, float far, Vector3 origin, ref LightConstants light) {
        Span<Vector3> corners = stackalloc Vector3[8];
        Corners(of, near, far, corners);
        Vector3 centre = default;
        foreach (var corner in corners) centre += corner / 8;
        float radius = 0;
        foreach (var corner in corners) radius = Math.Max(radius, Vector3.Distance(centre, corner));
        radius = MathF.Ceiling(radius * 8) / 8;

        float pixel = radius * (count > 1 ? 4 : 2) / target!.Width;
        var at = view.Point(centre);
        // The steps count from the origin of the world, wherever the camera is.
        float x = MathF.Round((at.X + origin.X) / pixel) * pixel - origin.X, y = MathF.Round((at.Y + origin.Y) / pixel) * pixel - origin.Y;
        float first = -at.Z - radius - BeforeArea, last = -at.Z + radius;
        parts[part].Projection = Matrix4.Orthographic(x - radius, x + radius, y - radius, y + radius, first, last);

        // Where it lies in the map, and how deep; see sunAt in the shaders.
        light.Shadows[part * 2] = new(x, y, 1 / radius, pixel);
        light.Shadows[part * 2 + 1] = new(
            count > 1 ? 0.25f + part % 2 * 0.5f : 0.5f, count > 1 ? 0.25f + part / 2 * 0.5f : 0.5f,
            1 / (last - first), last / (last - first));
    }

    static void Corners(RenderView of, float from, float to, Span<Vector3> corners) {
        var toWorld = (of.Projection * of.WorldToView).Inverse;
        for (int i = 0; i < 4; i++) {
            float x = (i & 1) * 2 - 1, y = (i >> 1) * 2 - 1;
            Vector3 near = At(toWorld, x, y, -1), far = At(toWorld, x, y, 1);
            float length = Math.Max(0.01f, Vector3.Distance(near, far));
            corners[i] = near + (far - near) * Math.Min(1, from / length);
            corners[i + 4] = near + (far - near) * Math.Min(1, to / length);
        }
        static Vector3 At(in Matrix4 toWorld, float x, float y, float z) { var p = toWorld * new Vector4(x, y, z, 1); return new Vector3(p.X, p.Y, p.Z) / p.W; }
    }
}
