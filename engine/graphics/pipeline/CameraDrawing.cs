namespace Engine.Graphics;

/// <summary>Takes cameras through the steps of a picture.</summary>
internal static class CameraDrawing {
    static readonly ObjectFilter opaque = new() { MaxQueue = VisibleObjects.LastOpaque }, transparent = new() { MinQueue = VisibleObjects.LastOpaque + 1, BackToFront = true };
    static readonly Stack<RenderView> views = [];

    /// <summary>Every enabled camera in its order.</summary>
    public static void DrawAll() {
        var all = Camera.All;
        for (int i = 0; i < all.Count; i++) Guard.Run(all[i].Render);
    }

    public static void Draw(Camera camera) {
        Drawables.Refresh();
        var view = views.Count > 0 ? views.Pop() : new();
        view.Begin(camera);
        Gpu.RaiseCollected(view);
        using (var list = CommandList.Take(camera.Name)) {
            list.SetTarget(view.Picture);
            var area = camera.PixelArea;
            list.SetViewport(area.X, area.Y, area.Width, area.Height);
            list.SetCamera(view.WorldToView, view.Projection);
            if (camera.Clear != CameraClear.Nothing) list.ClearTarget(camera.Clear == CameraClear.Depth ? null : camera.Background);
            list.Draw(view.Visible, opaque);
            list.Draw(view.Visible, transparent);
            list.Run();
        }
        views.Push(view);
    }
}
