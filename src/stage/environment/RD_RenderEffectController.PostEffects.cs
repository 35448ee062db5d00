using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using ZkQS.Render;
using Names = Client.Stage.RD_RenderEffectController.GlobalShaderKeyWords;

namespace Client.Stage;

// Effects over the whole picture: glow, dark rim, grey, and a blur that runs out from a place.
public sealed partial class RD_RenderEffectController {
    const float GreySaturation = -100;

    /// <summary>How strong the blur is over its time.</summary>
    public Curve? RadialBlurIntensityCurve;
    public float m_fRadialBlurIntensityMax, m_fRadialBlurDuration, m_fRadialBlurElapsedTime;

    bool m_bRadialBlurEnable, isGrey;
    bool? isGlowing, isRimDark;                         // none: as the material says
    float colourfulness;                                // the saturation below the grey
    Vector4 blurredFrom;

    /// <summary>Switches an effect by its number in <see cref="PostEffectType"/>; others than these do nothing.</summary>
    public void PostEffectTypeSwitch(int type, bool isActive) {
        switch ((PostEffectType)type) {
            case PostEffectType.Bloom:
                isGlowing = isActive;
                LaySwitchesOver();
                break;
            case PostEffectType.Vignette:
                isRimDark = isActive;
                LaySwitchesOver();
                break;
            case PostEffectType.RadialBlur: RadialBlur(isActive); break;
            case PostEffectType.Gray: foreach (var look in ms_kControllerList) look.SetGrey(isActive); break;      // also those that wait below this one
        }
    }

    /// <summary>The look has other materials now, which don't know what was switched before.</summary>
    void LaySwitchesOver() {
        if (PostEffectInUse is not { } material) return;
        if (isGlowing is { } glows) Switch(material, BloomOn, BloomSwitch, glows);
        if (isRimDark is { } isDark) material.SetInt(Vignette, isDark ? 1 : 0);
        if (m_bRadialBlurEnable) Switch(material, RadialBlurOn, RadialBlurSwitch, true);
    }

    static void Switch(Material material, ValueName value, string keyword, bool on) {
        material.SetInt(value, on ? 1 : 0);
        material.SetKeyword(keyword, on);
    }

    void SetGrey(bool on) {
        if (isGrey == on) return;
        isGrey = on;
        if (!EnabledInTree) return;                     // it has no materials of its own now, and takes the grey along when it comes back
        if (on) LayGreyOver(); else if (LutInUse is { } lut) SetSaturation(lut, colourfulness);
    }

    /// <summary>After the colours have become others.</summary>
    void LayGreyOver() {
        if (!isGrey || LutInUse is not { } lut) return;
        colourfulness = lut.GetVector(HueSatConP).Y;
        SetSaturation(lut, GreySaturation);
    }

    static void SetSaturation(Material lut, float saturation) {
        lut.SetVector(HueSatConP, lut.GetVector(HueSatConP) with { Y = saturation });
        lut.SetInt(IsDirty, 1);
    }

    /// <summary>Weak machines get less of the glow.</summary>
    void SetBloomQuality(int grade) {
        if (grade is < 0 or > 4 || PostEffectInUse is not { } material) return;
        material.SetInt(Names.BloomMaxIterations, grade <= 2 ? 3 : 7);
        material.SetInt(Names.HighPerformance, grade <= 2 ? 1 : 0);
    }

    /// <summary>One kind of glow needs larger compute groups than some machines have.</summary>
    public void CheckBloomType() {
        if (PostEffectInUse is { } material && Gpu.Limit(GpuLimit.GroupThreads) <= 255 && material.GetInt(Names.BloomMode) == 2)
            material.SetInt(Names.BloomMode, 0);
    }

    // ---- blur ----

    /// <summary>Prepares a blur away from a place; <see cref="RadialBlur"/> starts it.</summary>
    public void SetRadialBlurParams(Vector3 kWorldPos, Curve? kIntensityCurve, float fIntensityMax, float m_fDurationTime) {
        PostEffectInUse?.SetVector(Names.RadialBlurWorldPos, blurredFrom = new(kWorldPos, 1));
        RadialBlurIntensityCurve = kIntensityCurve;
        m_fRadialBlurIntensityMax = fIntensityMax;
        m_fRadialBlurDuration = m_fDurationTime;
        m_fRadialBlurElapsedTime = 0;
    }

    public void RadialBlur(bool isActive) {
        m_bRadialBlurEnable = isActive;
        var material = PostEffectInUse;
        if (material != null) Switch(material, RadialBlurOn, RadialBlurSwitch, isActive);
        if (isActive) return;
        (RadialBlurIntensityCurve, m_fRadialBlurDuration, m_fRadialBlurElapsedTime) = (null, 0, 0);
        material?.SetFloat(Names.RadialBlurIntensity, 0);
    }

    public void UpdateRadialBlurIntensity() {
        if (RadialBlurIntensityCurve is not { } curve || m_fRadialBlurDuration <= 0) return;
        if (m_fRadialBlurElapsedTime >= m_fRadialBlurDuration) { RadialBlur(false); return; }
        if (PostEffectInUse is { } material) {
            material.SetVector(Names.RadialBlurWorldPos, blurredFrom);      // the look of an area may have brought its own
            material.SetFloat(Names.RadialBlurIntensity, curve.At(m_fRadialBlurElapsedTime / m_fRadialBlurDuration) * m_fRadialBlurIntensityMax);
        }
        m_fRadialBlurElapsedTime += Time.Delta;
    }
}
