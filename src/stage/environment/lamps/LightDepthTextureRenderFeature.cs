using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>With what everything is drawn.</summary>
[Stored]
public sealed partial class ReplaceMaterialSettings { public Material? replacementMaterial; }

/// <summary>
/// Draws how far everything is from a light, as a camera in its place sees it, with one material for all. It draws when asked, for whoever makes
/// a map and for the light of the running game; as a feature of each picture it would only cost, and says so.
/// </summary>
[Stored]
public sealed partial class LightDepthTextureRenderFeature : RenderFeature {
    const int LastOpaque = 2500;

    static readonly ValueName picture = "_MainTex", cutOff = "_CutOff", otherCutOff = "_Cutoff";

    public ReplaceMaterialSettings settings = new();

    RenderTexture? into;
    LayerMask layers;
    Dictionary<Material, Material>? cut;                // with the holes of each material

    public LightDepthTextureRenderFeature() => Position = PassPosition.Last;

    /// <summary>At once, into a texture of its own; what has holes counts as whole.</summary>
    public static void Draw(Camera camera, Shader shader, RenderTexture into) {
        var material = new Material(shader);
        new LightDepthTextureRenderFeature { settings = { replacementMaterial = material } }.Draw(camera, into);
        material.DestroyNow();
    }

    /// <summary>Adds what a light sees now to its stored pictures, with the holes of leaves and fences. For whoever makes a map.</summary>
    public void Bake(RD_VisibleLight light, int size = 512) {
        if (light.m_kCamera is not { } camera || !settings.replacementMaterial.Alive()) {
            Log.Error("A light without a camera, or no material to draw with", light);
            return;
        }
        var depths = new RenderTexture(size, size, TextureFormat.R16, depth: true, linear: true) {
            Name = $"Depth from {light.SceneObject.Name}", Filter = TextureFilter.Point,
        };
        (cut, camera.Aspect) = ([], 1);
        try { Draw(camera, depths); }
        finally {
            foreach (var material in cut.Values) material.DestroyNow();
            cut = null;
        }
        light.m_kLightDepthRtList.Add(depths);
    }

    void Draw(Camera camera, RenderTexture depths) {
        var paths = RenderPipeline.Current.Paths;
        if (paths.Count == 0) paths.Add(new());
        var features = paths[Math.Clamp(camera.Path, 0, paths.Count - 1)].Features;
        features.Add(this);
        (into, layers, camera.Target, camera.Layers) = (depths, camera.Layers, depths, 0);      // nothing is drawn as it looks
        try { camera.Render(); }
        finally {
            (into, camera.Target, camera.Layers) = (null, null, layers);
            features.Remove(this);
        }
    }

    protected override void AddPasses(RenderView view) {
        if (into != null) { if (view.Camera.Target == into) view.Add(this); return; }
        Log.Error("不支持运行时运行，代码太烂只适合作工具");
        Active = false;                                 // once is enough
    }

    protected override void Draw(RenderView view, CommandList commands) {
        commands.ClearTarget(Colour.White);
        if (cut == null) {
            var filter = new ObjectFilter { MaxQueue = LastOpaque, Material = settings.replacementMaterial };
            commands.Draw(view.Cull(view.WorldToView, view.Projection, layers), filter);
        } else foreach (var renderer in Scene.FindAll<MeshRenderer>())
            for (int part = 0; layers.Has(renderer.SceneObject.Layer) && part < renderer.Materials.Count; part++)
                if (renderer.Materials[part] is { } own && own.Alive() && own.Queue <= LastOpaque) commands.Draw(renderer, CutLike(own), part);
    }

    Material CutLike(Material own) {
        if (cut!.TryGetValue(own, out var material)) return material;
        cut.Add(own, material = settings.replacementMaterial!.Copy());
        if (own.Has(picture)) material.SetTexture(picture, own.GetTexture(picture));
        material.SetFloat(cutOff, own.GetFloat(own.Has(otherCutOff) ? otherCutOff : cutOff));
        return material;
    }
}
