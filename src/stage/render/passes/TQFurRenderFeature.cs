using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Draws fur as shells over each other: first with the pass "FurRendererOff", then with "FurRendererOn", each a little further out.</summary>
[Stored]
public sealed partial class TQFurRenderFeature : RenderFeature {
    /// <summary>How dense it is.</summary>
    [Stored]
    public sealed partial class PassSettings {
        public bool FurSwitch = true;
        /// <summary>1 to 10.</summary>
        public int PassLayerNum = 6;
        public int PassEvent = PassPosition.AfterTransparent;
        public FilterSettings filterSettings = new() { LayerMask = -1 };
    }

    static readonly ValueName furOffset = "_FUR_OFFSET";

    /// <summary>The one that was made last.</summary>
    public static TQFurRenderFeature? instance;

    public PassSettings settings = new();

    readonly ObjectFilter skin = new() { Tags = ["FurRendererOff"], MinQueue = 2000 }, shell = new() { Tags = ["FurRendererOn"], MinQueue = 2000 };

    protected override void OnCreated() {
        (instance, Position) = (this, settings.PassEvent);
        skin.Layers = shell.Layers = settings.filterSettings.LayerMask;
    }

    protected override void OnDestroyed() { if (instance == this) instance = null; }

    protected override void Draw(RenderView view, CommandList commands) {
        ShaderValues.Global.SetFloat(furOffset, 0);
        if (!commands.Draw(view.Visible, skin) || !settings.FurSwitch) return;
        for (int i = 1; i < settings.PassLayerNum; i++) {
            ShaderValues.Global.SetFloat(furOffset, 1f / settings.PassLayerNum * i);
            commands.Draw(view.Visible, shell);
        }
    }
}
