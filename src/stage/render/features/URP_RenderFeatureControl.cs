/*
 * Turns features of one render path on and off by their names. Init picks the path of the camera
 * and resets the effects; after that callers pass an effect number, which is turned into a name
 * and looked up on the path. Without a path, or for a name the path lacks, a call does nothing, so
 * Init must run before the others have any effect.
 */
using Engine.Graphics;
using Vexmoor.Base;
using ZkQS.Render;

namespace Client.Stage;

/// <summary>Switches effects over the whole picture, and marks of figures, by number. Lies on the main camera, or speaks for it.</summary>
public sealed class URP_RenderFeatureControl : SingletonBehaviour<URP_RenderFeatureControl>, IURP_RenderFeatureImpl {
    public const string
        DualKawaseBlurFeatureName = "DualKawaseBlurFeature", RadialBlurFeatureName = "RadialBlurFeature",
        HighLightOutline = "HighLightOutline", ObstructedHighlight = "ObstructedHighlight",
        ObstructedDark = "ObstructedDark", PlayerOutline = "ResidentPlayerOutline", MaskDither = "MaskDither", PlayerMask = "PlayerMask";

    RenderPath? m_kScriptableRenderer;

    /// <summary>Takes the path of its camera, and switches everything off.</summary>
    public override void Init() {
        var paths = RenderPipeline.Current.Paths;
        // An empty list must be ruled out first, since Clamp throws when the upper bound, -1, is
        // below 0. With 3 paths a camera path of 5 gives 2.
        m_kScriptableRenderer = (SceneObject.Get<Camera>() ?? RD_RenderSetting.m_kMainCamera) is { } camera && paths.Count > 0
            ? paths[Math.Clamp(camera.Path, 0, paths.Count - 1)]
            : null;
        // The lookups in here build the path's name table, if none exists yet; features added
        // later aren't found.
        Reset();
    }

    public void UnInit() => Reset();

    public void Reset() {
        ReadOnlySpan<string> all = [
            RadialBlurFeatureName, DualKawaseBlurFeatureName, HighLightOutline, ObstructedHighlight,
            ObstructedDark, PlayerOutline, MaskDither, PlayerMask,
        ];
        foreach (string name in all) _SetEffectActive(name, false);
    }

    public void SetEffectActive(int type, bool active) => SetEffectActive((PostEffectType)type, active);

    /// <summary>Only one of the two blurs is on at a time.</summary>
    public void SetEffectActive(PostEffectType type, bool active) {
        // The other blur goes off whatever active is, so a call that switches one blur off leaves
        // both off.
        if (type == PostEffectType.DualKawaseBlur) _SetEffectActive(RadialBlurFeatureName, false);
        if (type == PostEffectType.RadialBlur) _SetEffectActive(DualKawaseBlurFeatureName, false);
        string? name = type switch {
            PostEffectType.ObstructedHighlight => ObstructedHighlight,
            PostEffectType.Outline => PlayerOutline,
            PostEffectType.DualKawaseBlur => DualKawaseBlurFeatureName,
            PostEffectType.RadialBlur => RadialBlurFeatureName,
            PostEffectType.HighLightOutline => HighLightOutline,
            PostEffectType.ObstructedDark => ObstructedDark,
            PostEffectType.MaskDither => MaskDither,
            PostEffectType.PlayerMask => PlayerMask,
            _ => null
        };
        if (name != null) _SetEffectActive(name, active);
    }

    void _SetEffectActive(string name, bool active) { if (m_kScriptableRenderer?.GetRendererFeature(name) is { } feature) feature.Active = active; }
}
