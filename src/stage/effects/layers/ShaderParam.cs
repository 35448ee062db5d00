using Engine;

namespace Client.Stage;

/// <summary>A value of an effect's shader that scripts may change.</summary>
public enum ShaderKey {
    None,
    MainTex_Offset_X,
    MainTex_Offset_Y,
    MaskTex_Offset_X,
    MaskTex_Offset_Y,
    VFTIntencity,
    SectorAngle,
    SectorInnerRadius,
    DissolveStrength,
}

/// <summary>Between which two values they may change it.</summary>
[Stored]
public sealed partial class ShaderParam {
    public ShaderKey eShaderKey;
    public float fMinValue, fMaxValue = 1;

    public float GetLerpValue(float fRate) => fMinValue + Math.Clamp(fRate, 0, 1) * (fMaxValue - fMinValue);
}
