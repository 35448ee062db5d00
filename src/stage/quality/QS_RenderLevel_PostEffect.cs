using Client.Stage;
using Engine;
using Vexmoor;

namespace ZkQS.Render;

/// <summary>Hands switches of effects on to whoever draws them.</summary>
public sealed class QS_RenderLevel_PostEffect {
    IRenderLevel_PostEffectImpl? m_kPostEffectImpl;
    IURP_RenderFeatureImpl? m_kURP_RenderFeatureImpl;
    bool m_bShowFog = true;

    /// <summary>The features of the main camera, which take the switches unless somebody else was set.</summary>
    internal static Func<IURP_RenderFeatureImpl>? MainCamera { get; set; }

    /// <summary>The look of the scene, which may have been there before the quality system and takes the switches all the same.</summary>
    internal static Func<IRenderLevel_PostEffectImpl?>? PresentLook { get; set; }

    IRenderLevel_PostEffectImpl? Look => m_kPostEffectImpl ?? PresentLook.Ask(null);

    /// <summary>The look of the scene takes the switch of the fog at once.</summary>
    public void SetImpl(IRenderLevel_PostEffectImpl? impl) {
        m_kPostEffectImpl = impl;
        impl?.ChangePostEffectFog();
    }

    public void SetImpl(IURP_RenderFeatureImpl? impl) => m_kURP_RenderFeatureImpl = impl;

    /// <summary>By the numbers of <see cref="PostEffectType"/>.</summary>
    public void PostEffectTypeSwitch(int type, bool isActive) {
        if (Look is { } look) look.PostEffectTypeSwitch(type, isActive);
        else GS_Debug.LogError("todo ");
    }

    public bool GetFogSwitcher() => m_bShowFog;

    public void SetPostEffectFog(bool show) {
        m_bShowFog = show;
        Look?.ChangePostEffectFog();
    }

    public void SetHighLightOutLine(bool show) => Switch(PostEffectType.Outline, show);

    public void SetObstructedOutLine(bool show) {
        Switch(PostEffectType.PlayerMask, show);
        Switch(PostEffectType.MaskDither, show);
    }

    public void UnInit() => (m_kPostEffectImpl, m_kURP_RenderFeatureImpl) = (null, null);

    void Switch(PostEffectType type, bool show) => (m_kURP_RenderFeatureImpl ?? MainCamera.Ask(null))?.SetEffectActive((int)type, show);
}
