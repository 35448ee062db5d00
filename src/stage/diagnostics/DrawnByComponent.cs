using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Tests;

/// <summary>Lets a component draw into the picture of the main camera, whatever pipeline makes it.</summary>
sealed class DrawnByComponent(Action<RenderView, CommandList> draw) : RenderFeature {
    List<RenderFeature>? features;

    protected override void AddPasses(RenderView view) { if (view.Camera == Camera.Main) view.Add(this); }
    protected override void Draw(RenderView view, CommandList commands) => draw(view, commands);

    /// <summary>To be called in each frame, since the pipeline may be another one by then.</summary>
    public void Show(bool isShown) {
        var current = isShown ? RenderPipeline.Current.Paths[0].Features : null;
        if (current == features) return;
        features?.Remove(this);
        (features = current)?.Add(this);
    }
}
