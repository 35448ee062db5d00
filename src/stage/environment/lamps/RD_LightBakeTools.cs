using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>For whoever makes a map: lets all lights at and below its object store what they see. Called by hand or by scripts, never by the game.</summary>
public sealed partial class RD_LightBakeTools : Component {
    /// <summary>Writes depths.</summary>
    [Stored] public Material? replacementMaterial;
    /// <summary>Pixels a side.</summary>
    [Stored] public int size = 512;

    public bool m_bIsBaking { get; private set; }

    /// <summary>One more picture for each light.</summary>
    public void Bake() {
        m_bIsBaking = true;
        try {
            var feature = new LightDepthTextureRenderFeature { settings = { replacementMaterial = replacementMaterial } };
            foreach (var light in SceneObject.GetAllBelow<RD_VisibleLight>()) feature.Bake(light, size);
        } finally { m_bIsBaking = false; }
    }
}
