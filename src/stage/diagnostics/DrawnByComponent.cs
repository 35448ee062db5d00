using Engine.Graphics;

namespace Vexmoor.CustomScene.Runtime.Tests;

/// <summary>Lets a component draw into the picture of the main camera for as long as it is in the pipeline.</summary>
sealed class DrawnByComponent(Action<RenderView, CommandList> draw) : RenderFeature {
    protected override void AddPasses(RenderView view) { if (view.Camera == Camera.Main) view.Add(this); }
    protected override void Draw(RenderView view, CommandList commands) => draw(view, commands);

    public void Show(bool isShown) {
        var features = RenderPipeline.Current.Paths[0].Features;
        features.Remove(this);
        if (isShown) features.Add(this);
    }
}
