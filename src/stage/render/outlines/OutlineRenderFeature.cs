using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>
/// Draws the whole picture through a shader that finds its edges, before anything transparent is in it. What comes later has no lines, and lies over them.
/// </summary>
[Stored]
public sealed partial class OutlineRenderFeature : RenderFeature {
    /// <summary>With what.</summary>
    [Stored]
    public sealed partial class Settings { public Shader? shader; }

    public Settings settings = new();

    Material? material;

    protected override void OnCreated() {
        (Name, Position) = ("Outline", PassPosition.BeforeTransparent - 10);
        material = settings.shader.Alive() ? new(settings.shader) { Name = Name } : null;
    }

    protected override void OnDestroyed() => material?.DestroyNow();

    protected override void AddPasses(RenderView view) {
        if (!material.Alive() || !view.Camera.PostProcessing) return;
        view.NeedsDepth = true;
        view.Add(this);
    }

    protected override void Draw(RenderView view, CommandList commands) => view.Picture.Redraw(commands, material!);
}
