using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Draws how far everything is from a light, as a camera in its place sees it, with one shader for all.</summary>
sealed class LightDepthFeature : RenderFeature {
    readonly ObjectFilter all = new() { MaxQueue = 2500 };
    RenderTexture into = null!;
    LayerMask layers;

    LightDepthFeature() => Position = PassPosition.Last;

    /// <summary>At once, into a texture of its own.</summary>
    public static void Draw(Camera camera, Shader shader, RenderTexture into) {
        var material = new Material(shader);
        var feature = new LightDepthFeature { into = into, layers = camera.Layers, all = { Material = material } };
        var paths = RenderPipeline.Current.Paths;
        if (paths.Count == 0) paths.Add(new());
        var features = paths[Math.Clamp(camera.Path, 0, paths.Count - 1)].Features;
        features.Add(feature);
        (camera.Target, camera.Layers) = (into, 0);     // nothing is drawn as it looks
        try { camera.Render(); }
        finally {
            (camera.Target, camera.Layers) = (null, feature.layers);
            features.Remove(feature);
            material.DestroyNow();
        }
    }

    protected override void AddPasses(RenderView view) { if (view.Camera.Target == into) view.Add(this); }

    protected override void Draw(RenderView view, CommandList commands) {
        commands.ClearTarget(Colour.White);
        commands.Draw(view.Cull(view.WorldToView, view.Projection, layers), all);
    }
}
