/*
 * Apply sends the fog to the shaders through values of its own, and writes the shadow distance and
 * the sky colour to the current pipeline and environment. Nothing here calls it. OnDestroyed
 * withdraws the fog and puts the shadow distance back.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Fog by height, reach of shadows and light of the sky, set together when asked.</summary>
public sealed partial class RD_SceneEffectConfig : Component {
    [Stored] public Colour m_kHeightFog_Color = Colour.White;
    [Stored] public float m_fHeightFog_MinHeight, m_fHeightFog_MaxHeight = 5, m_fHeightFog_Intensity = 0.2f;
    [Stored] public float m_fShadow_Distance = 40;
    [Stored] public Colour m_kSkyColor = Colour.White;

    readonly OwnValues values = new();
    float? shadowsBefore;

    public void Apply() {
        // Kept from the first call only: if 60 was found and 40 set, a second call must not take
        // 40 for the earlier value.
        shadowsBefore ??= RenderPipeline.Current.ShadowDistance;
        values.SetColour("HeightFogColor", m_kHeightFog_Color);
        values.SetFloat("HeightFog_MinHeight", m_fHeightFog_MinHeight);
        values.SetFloat("HeightFog_MaxHeight", m_fHeightFog_MaxHeight);
        values.SetFloat("HeightFog_Intensity", m_fHeightFog_Intensity);
        RenderPipeline.Current.ShadowDistance = m_fShadow_Distance;
        SceneEnvironment.Current.SkyColour = m_kSkyColor;
    }

    // The shadows are those of all scenes.
    protected override void OnDestroyed() {
        values.Withdraw();
        // Empty if Apply never ran; then there is nothing to put back.
        if (shadowsBefore is not { } distance) return;
        RenderPipeline.Current.ShadowDistance = distance;
    }
}
