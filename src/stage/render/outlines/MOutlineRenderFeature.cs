using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>An outline of its own, which others have replaced: it is listed in older pipelines, and draws nothing.</summary>
[Stored]
public sealed partial class MOutlineRenderFeature : RenderFeature {
    /// <summary>Kept for those pipelines.</summary>
    public Material? outlineMat;

    protected override void AddPasses(RenderView view) { }
}
