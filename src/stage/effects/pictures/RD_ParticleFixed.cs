/*
 * On each late update sends the object's world scale and its world-to-local matrix to the custom
 * material of its layer, if both exist.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Tells the material of a decal where its object is, and keeps it as high as it must be.</summary>
public sealed partial class RD_ParticleFixed : Component {
    const float Epsilon = 0.001f;

    static readonly ValueName shaderID = "_Proxy_Matrix_I_M", IndicatorScaleID = "_IndicatorScale";

    [Stored] public RD_GfxLayerBase? m_kParticleLayer;
    [Stored] public bool m_bFixDecalHeight;
    /// <summary>In the world.</summary>
    [Stored] public float m_fDecalHeight = 1;

    protected override void OnEnabled() { if (!m_kParticleLayer.Alive()) m_kParticleLayer = SceneObject.Get<RD_GfxLayerBase>(); }

    protected override void OnLateUpdate() {
        if (!m_kParticleLayer.Alive()) return;
        // Comes first, so that the scale and matrix sent below already hold the corrected height.
        if (m_bFixDecalHeight) FixHeight();
        m_kParticleLayer.bMaterialChanged = true;
        if (m_kParticleLayer.kCustomMat is not { } material) return;
        material.SetVector(IndicatorScaleID, new(Transform.WorldScale, 0));
        material.SetMatrix(shaderID, Transform.WorldToLocal);
    }

    void FixHeight() {
        float height = Transform.WorldScale.Y;
        var local = Transform.LocalScale;
        // World height follows local height in proportion: local 2, world 4 and a wanted 1 give 2
        // * 1 / 4 = 0.5. A height of 0 is left alone, since no factor could raise it and the
        // division would fail.
        if (height != 0 && MathF.Abs(height - m_fDecalHeight) > Epsilon) Transform.LocalScale = local with { Y = local.Y * m_fDecalHeight / height };
    }
}
