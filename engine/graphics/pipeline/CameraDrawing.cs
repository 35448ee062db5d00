using Engine.Assets;

namespace Engine.Graphics;

/// <summary>Takes cameras through the passes of a picture.</summary>
internal static class CameraDrawing {
    static readonly ObjectStage opaque = new(false), transparent = new(true);
    static readonly SkyStage sky = new();
    static readonly SmoothStage smooth = new();
    static readonly List<RenderView> views = [];        // that nobody looks through now
    static readonly Rect whole = new(0, 0, 1, 1);
    static RenderView? current;

    // The picture that all cameras without a target share while it has another size or form than the window.
    static RenderTexture? shared;
    static Material? enlarge;
    static bool isFrame, hasDrawn;

    /// <summary>Every enabled camera in its order.</summary>
    public static void DrawAll() {
        if (!Gpu.DrawsFrames) return;
        SkyLight.Follow();
        Surroundings.Follow();
        DebugDraw.AskForShapes();
        isFrame = true;
        hasDrawn = false;
        ClearRound();
        foreach (var camera in Camera.InOrder) try { camera.DrawInFrame(); } catch (Exception e) { Log.Exception(e); }
        isFrame = false;
        ShowShared();
        DebugDraw.DropOld();
    }

    /// <summary>Also in the middle of another one's picture, as for a mirror: each view has light, shadows and copies of its own.</summary>
    public static void Draw(Camera camera, bool inTurn = false) {
        var pipeline = RenderPipeline.Current;
        pipeline.FollowFeatures();
        Drawables.Refresh(inTurn && hasDrawn);
        hasDrawn = true;
        var (outer, light) = (current, ViewLight.Current);
        var view = current = Take(camera);
        try {
            view.Begin(camera, PictureOf(camera, pipeline));
            Draw(view, pipeline);
        } finally {
            view.End();
            views.Add(view);
            current = outer;
            if (outer != null) ViewLight.Current = light;
        }
        if (!isFrame && outer == null) ShowShared();
    }

    // The one that it had last, which knows what it saw. Else that of a camera alike, or of one that has gone:
    // each has memory of its own, for shadows very much.
    static RenderView Take(Camera camera) {
        int at = -1, best = 1;
        for (int i = 0; i < views.Count; i++) {
            var last = views[i].Camera;
            int fits = last == camera ? 3 : last.Shadows == camera.Shadows ? 2 : last.Alive() ? 0 : 1;
            if (fits >= best) (at, best) = (i, fits);
        }
        if (at < 0) return new();
        var view = views[at];
        views.RemoveAt(at);
        return view;
    }

    static void Draw(RenderView view, RenderPipeline pipeline) {
        var camera = view.Camera;
        view.NeedsDepth = pipeline.NeedsDepth || RenderPipeline.DepthReaders > 0;
        view.NeedsColour = pipeline.NeedsColour || RenderPipeline.ColourReaders > 0;
        view.Light.Gather(view);

        if (view.Shadows.Begin(view, pipeline)) view.Add(view.Shadows);
        view.Add(opaque);
        if (camera.Clear == CameraClear.Sky && SceneEnvironment.Current.Sky.Alive()) view.Add(sky);
        view.Add(transparent);
        if (camera.Smooth && (!Gpu.SaveWork || IsSmall(view.Picture))) view.Add(smooth);          // steps show most where each is enlarged
        if (pipeline.Paths.Count > 0)
            foreach (var feature in pipeline.Paths[Math.Clamp(camera.Path, 0, pipeline.Paths.Count - 1)].Features.Snapshot())
                if (feature is { Active: true }) try { feature.AddPasses(view); } catch (Exception e) { Log.Exception(e, pipeline); }
        if (view.NeedsDepth || view.NeedsColour) view.Add(view.Copies);
        if (DebugDraw.Pass is { } lines) view.Add(lines);
        if (camera.Covers.Covers.Count > 0) view.Add(camera.Covers);

        Gpu.RaiseCollected(view);
        view.Light.Send();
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
    }

    public static void Forget() {
        (shared, enlarge, current, ViewLight.Current) = (null, null, null, null);
        foreach (var view in views) view.Drop();
        views.Clear();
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
        if (camera.Clear == CameraClear.Nothing && !view.HasLentDepth) return;
        using var list = Begin(view, "Clear");
        list.ClearTarget(camera.IsOverlay ? null : view.Picture.IsLinear ? camera.Background.Linear : camera.Background);
        list.Run();
    }

    static RenderTexture PictureOf(Camera camera, RenderPipeline pipeline) {
        float scale = Gpu.SaveWork ? Math.Min(1, pipeline.Scale) : pipeline.Scale;
        if (camera.FullSize && !camera.Target.Alive()) ShowShared();
        if (camera.Target.Alive() || camera.FullSize || scale == 1 && !pipeline.Hdr) return camera.Picture;
        var screen = RenderTexture.Screen;
        int width = Math.Max(1, (int)MathF.Round(screen.Width * scale)), height = Math.Max(1, (int)MathF.Round(screen.Height * scale));
        if (shared.Alive()) return shared;
        shared = RenderTexture.Rent(width, height, pipeline.Hdr ? TextureFormat.Rgba16Float : TextureFormat.Rgba8, depth: true);
        if (camera.IsOverlay || camera.Viewport != whole) CommandList.Now.Blit(screen, shared);     // it goes on in what is there
        return shared;
    }

    // Where no camera draws, the last picture would stay.
    static void ClearRound() {
        bool isAny = false;
        foreach (var camera in Camera.InOrder) {
            if (camera.Target.Alive() || camera.IsOverlay) continue;
            if (camera.Viewport == whole) return;
            isAny = true;
        }
        if (!isAny) return;
        using var list = CommandList.Take("Window");
        list.SetTarget(RenderTexture.Screen);
        list.ClearTarget(Colour.Black);
        list.Run();
    }

    // It is made larger for the window, which costs less than to draw all of it.
    static bool IsSmall(RenderTexture picture) => picture == shared && picture.Width < RenderTexture.Screen.Width;

    static void ShowShared() {
        if (shared.Alive()) {
            if (!enlarge.Alive()) enlarge = new(Asset.BuiltIn<Shader>("Enlarge")) { Name = "Enlarge" };
            CommandList.Now.Blit(shared, RenderTexture.Screen, IsSmall(shared) ? enlarge : null, Gpu.SaveWork && IsSmall(shared) ? 1 : 0);
            shared.Return();
        }
        shared = null;
    }
}
