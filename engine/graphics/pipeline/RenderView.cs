namespace Engine.Graphics;

/// <summary>One camera at work; not to be kept.</summary>
public sealed class RenderView {
    readonly List<VisibleObjects> culled = [];
    int culledInUse;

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

    /// <summary>What another view of the same moment sees.</summary>
    public VisibleObjects Cull(Matrix4 worldToView, Matrix4 projection, LayerMask layers) {
        if (culledInUse == culled.Count) culled.Add(new());
        var objects = culled[culledInUse++];
        objects.Fill(this, worldToView, projection, layers);
        return objects;
    }

    internal void Begin(Camera camera) {
        culledInUse = 0;
        (Camera, Picture, WorldToView, Projection) = (camera, camera.Picture, camera.WorldToView, camera.Projection);
        Visible = Cull(WorldToView, Projection, camera.Layers);
    }
}
