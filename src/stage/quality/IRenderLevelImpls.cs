namespace ZkQS.Render;

/// <summary>The look of the scene, which switches its effects.</summary>
public interface IRenderLevel_PostEffectImpl {
    void PostEffectTypeSwitch(int type, bool isActive);
    /// <summary>The switch of the fog has changed.</summary>
    void ChangePostEffectFog();
}

/// <summary>The features of the pipeline, by the numbers of <see cref="PostEffectType"/>.</summary>
public interface IURP_RenderFeatureImpl {
    void SetEffectActive(int type, bool active);
}

/// <summary>Effects over the whole picture, and what marks figures.</summary>
public enum PostEffectType {
    None,
    Bloom,
    DepthOfField,
    MotionBlur,
    ObstructedHighlight,
    Vignette,
    LensDistortion,
    Fog,
    Outline,
    DualKawaseBlur,
    RadialBlur,
    HighLightOutline,
    ObstructedDark,
    Gray,
    PlayerOutline,
    MaskDither,
    PlayerMask,
}
