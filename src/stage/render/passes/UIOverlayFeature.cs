using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>
/// Would lay models before the interface. Nobody needs it since those have a camera of their own: it is listed in older pipelines, and draws nothing.
/// </summary>
[Stored]
public sealed partial class UIOverlayFeature : RenderFeature {
    /// <summary>Kept for those pipelines.</summary>
    [Stored]
    public sealed partial class UIOverlayFeatureSettings {
        public LayerMask modelFrontLayer;
        public RenderTexture? modelRT;
        public int renderEvent = PassPosition.BeforeTransparent;
    }

    public UIOverlayFeatureSettings m_Settings = new();

    protected override void AddPasses(RenderView view) { }
}
