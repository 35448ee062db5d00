namespace Engine.Graphics;

/// <summary>Takes cameras through the passes of a picture.</summary>
internal static class CameraDrawing {
    static readonly ObjectStage opaque = new(false), transparent = new(true);
    static readonly ShadowStage shadows = new();
    static readonly SkyStage sky = new();
    static readonly CopyStage copies = new();
    static readonly SmoothStage smooth = new();
    static readonly Stack<RenderView> views = [];

    // The picture that all cameras without a target share while it has another size or form than the window.
    static RenderTexture? shared;
    static bool isFrame;

    /// <summary>Every enabled camera in its order.</summary>
    public static void DrawAll() {
        SkyLight.Follow();
        DebugDraw.AskForShapes();
        isFrame = true;
        var all = Camera.All;
        for (int i = 0; i < all.Count; i++) try { all[i].Render(); } catch (Exception e) { Log.Exception(e); }
        isFrame = false;
        ShowShared();
        DebugDraw.DropOld();
    }

    public static void Draw(Camera camera) {
        var pipeline = RenderPipeline.Current;
        pipeline.FollowFeatures();
        Drawables.Refresh();
        var view = views.Count > 0 ? views.Pop() : new();
        view.Begin(camera, PictureOf(camera, pipeline));
        (view.NeedsDepth, view.NeedsColour) = (pipeline.NeedsDepth, pipeline.NeedsColour);
        ViewLight.Gather(view);

        if (ShadowStage.Begin(view, pipeline)) view.Add(shadows);
        view.Add(opaque);
        if (camera.Clear == CameraClear.Sky && SceneEnvironment.Current.Sky.Alive()) view.Add(sky);
        view.Add(transparent);
        if (camera.Smooth && !Gpu.SaveWork) view.Add(smooth);
        if (pipeline.Paths.Count > 0)
            foreach (var feature in pipeline.Paths[Math.Clamp(camera.Path, 0, pipeline.Paths.Count - 1)].Features)
                if (feature.Active) try { feature.AddPasses(view); } catch (Exception e) { Log.Exception(e, pipeline); }
        if (view.NeedsDepth || view.NeedsColour) view.Add(copies);
        if (DebugDraw.Pass is { } lines) view.Add(lines);
        if (camera.Covers.Covers.Count > 0) view.Add(camera.Covers);

        Gpu.RaiseCollected(view);
        ViewLight.Send();
        Clear(view);
        var passes = view.SortedPasses;
        for (int i = 0; i < passes.Count; i++) {
            using var list = Begin(view, passes[i].GetType().Name);
            var begun = list.Mark;
            try {
                passes[i].Draw(view, list);
                if (list.Mark != begun) list.Run();    // nothing to do: not even its target is touched
            } catch (Exception e) { Log.Exception(e, camera); }
        }
        for (int i = 0; i < passes.Count; i++) try { passes[i].Finish(view); } catch (Exception e) { Log.Exception(e, camera); }
        view.End();
        views.Push(view);
        if (!isFrame) ShowShared();
    }

    public static void Forget() {
        shared = null;
        ShadowStage.Forget();
        CopyStage.Forget();
        SmoothStage.Forget();
        SkyLight.Forget();
        DebugDraw.Forget();
        CoverStage.Forget();
    }

    static CommandList Begin(RenderView view, string name) {
        var list = CommandList.Take(name);
        var area = view.Area;
        list.SetTarget(view.Picture);
        list.SetViewport(area.X, area.Y, area.Width, area.Height);
        list.SetCamera(view.WorldToView, view.Projection);
        return list;
    }

    static void Clear(RenderView view) {
        var camera = view.Camera;
        if (camera.Clear == CameraClear.Nothing) return;
        using var list = Begin(view, "Clear");
        list.ClearTarget(camera.Clear == CameraClear.Depth ? null : view.Picture.IsLinear ? camera.Background.Linear : camera.Background);
        list.Run();
    }

    static RenderTexture PictureOf(Camera camera, RenderPipeline pipeline) {
        float scale = Gpu.SaveWork ? Math.Min(1, pipeline.Scale) : pipeline.Scale;
        if (camera.Target.Alive() || scale == 1 && !pipeline.Hdr) return camera.Picture;
        var screen = RenderTexture.Screen;
        int width = Math.Max(1, (int)MathF.Round(screen.Width * scale)), height = Math.Max(1, (int)MathF.Round(screen.Height * scale));
        if (shared.Alive()) return shared;
        shared = RenderTexture.Rent(width, height, pipeline.Hdr ? TextureFormat.Rgba16Float : TextureFormat.Rgba8, depth: true);
        if (camera.IsOverlay) CommandList.Now.Blit(screen, shared);         // it goes on in what is there
        return shared;
    }

    static void ShowShared() {
        if (shared.Alive()) {
            CommandList.Now.Blit(shared, RenderTexture.Screen);
            shared.Return();
        }
        shared = null;
    }
}
