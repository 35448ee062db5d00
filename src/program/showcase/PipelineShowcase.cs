using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Engine.Motion;
using Engine.Scenes;
using Engine.UI;

namespace Client.Showcase;

/// <summary>Draws objects of some layers again with another material: an outline, or what is hidden behind a wall.</summary>
[Stored] public sealed partial class AgainFeature : RenderFeature {
    /// <summary>Which objects, and with what.</summary>
    public ObjectFilter Filter = new();

    protected override void Draw(RenderView view, CommandList commands) => commands.Draw(view.Visible, Filter);
}

/// <summary>Makes the picture soft towards its upper and lower edge, as in a photograph of a small model.</summary>
[Stored] public sealed partial class SoftEdgesFeature : RenderFeature {
    /// <summary>Blurs along _Way, as far as _Reach says.</summary>
    public Material? Material;

    static readonly ValueName way = "_Way";

    protected override void Draw(RenderView view, CommandList commands) {
        if (!Material.Alive()) return;
        var picture = view.Picture;
        var other = RenderTexture.Rent(picture.Width, picture.Height, picture.Format);
        Material.SetVector(way, new(1, 0, 0, 0));
        commands.Blit(picture, other, Material);
        Material.SetVector(way, new(0, 1, 0, 0));
        commands.Blit(other, picture, Material);
    }
}

/// <summary>Uses a pipeline while its scene is there, with a button for each of its features.</summary>
public sealed partial class PipelineShowcase : Component {
    /// <summary>The pipeline.</summary>
    [Stored] public RenderPipeline? Pipeline { get; set; }

    RenderPipeline? before;                             // that of a game around it

    /// <summary>They wait behind the wall, on the third bit of the renderers' own layers. The first of them glows, if the pipeline can do that.</summary>
    [Stored] public List<ObjectTemplate> People { get; private set; } = [];

    /// <summary>Where the first of them stands.</summary>
    [Stored] public Vector3 First { get; set; } = new(1.7f, 0.02f, 2.4f);

    protected override void OnStart() {
        Transform? first = null;
        for (int i = 0; i < People.Count; i++) {
            var person = People[i].Instantiate();
            first ??= person.Transform;
            var place = i == 0 ? First : new(1.7f + i * 1.65f, 0.02f, 2.4f + i % 2 * 0.5f);
            person.Transform.SetPose(Transform.ToWorld(place), Quaternion.Euler(0, 170 + i * 12, 0));
            // But not the soft shadow under the feet.
            foreach (var renderer in person.GetAllBelow<Renderer>()) if (renderer.SceneObject.Name != "Spot") renderer.RenderLayers = 5;
            person.Get<Animator>()!.Play(i == 1 ? "Wave" : "Idle", at: i * 0.3f);
        }
        foreach (var glow in Pipeline!.Paths[0].Features.OfType<InsideGlowOutlineRenderFeature>()) glow.settings.target = first;
        (before, RenderPipeline.Current) = (RenderPipeline.Current, Pipeline);
        var panel = Pieces.Plate(Pieces.Screen().Transform, Pieces.Panel, "Panel");
        panel.Rect.At(32, 32, 320, 40 + Pipeline!.Paths[0].Features.Count * 48);
        int row = 0;
        foreach (var feature in Pipeline.Paths[0].Features) {
            var toggle = Pieces.Control<Toggle>(panel.Transform, feature.Name);
            toggle.Rect().At(24, 20 + row++ * 48, 272, 40);
            toggle.IsOn = feature.Active;
            toggle.Changed.Add(on => feature.Active = on);
        }
    }

    protected override void OnDestroyed() { if (before != null) RenderPipeline.Current = before; }
}
