using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>The look of an area: colours, fog, and the last steps of a picture. One can lie between two others.</summary>
[Stored]
public sealed partial class PostProcessAreaData {
    /// <summary>Colours of fog that are kept of each gradient.</summary>
    public const int FogTexWidth = 32;

    static readonly ValueName m_iIsDirtyPId = "_IsDirty";

    public Material? m_kPostEffectMat, m_kLutMat;
    public Colour sceneColor = Colour.White, shadowColor = Colour.Black, playerColor = Colour.White;
    public bool enableFog;
    public float fogDensity = 0.02f, fogFalloff = 0.002f, heightOffset, endDistance = 300;
    public Gradient? heightFogGradient, distanceFogGradient;
    /// <summary>Seconds until this look is there.</summary>
    public float transitionTime = 5;

    /// <summary>The look of the scene: its materials count where an area has none.</summary>
    internal PostProcessAreaData? Around;
    Material? PostEffect => m_kPostEffectMat.Alive() ? m_kPostEffectMat : Around?.m_kPostEffectMat;
    Material? Lut => m_kLutMat.Alive() ? m_kLutMat : Around?.m_kLutMat;

    /// <summary>Something changed since it was last shown.</summary>
    internal bool m_bIsDirty;

    readonly Colour[] heightFogGradientColors = new Colour[FogTexWidth], distanceFogGradientColors = new Colour[FogTexWidth];
    bool heightFogGradientDirty = true, distanceFogGradientDirty = true;

    /// <summary>The colours of the fog, by which looks are blended. Without a gradient they are clear.</summary>
    public Colour[] m_kHeightFogGradientColors => Fresh(heightFogGradientColors, heightFogGradient, ref heightFogGradientDirty);
    public Colour[] m_kDistanceFogGradientColors => Fresh(distanceFogGradientColors, distanceFogGradient, ref distanceFogGradientDirty);

    public void SetGradients(Gradient? height, Gradient? distance) =>
        (heightFogGradient, distanceFogGradient, heightFogGradientDirty, distanceFogGradientDirty) = (height, distance, true, true);

    /// <summary>Takes over another look: its gradients, or the colours that a blend has made of them.</summary>
    public void CopyValue(PostProcessAreaData src, bool copyFogTexColors) {
        MaterialBlend.Copy(src.PostEffect, m_kPostEffectMat);
        MaterialBlend.Copy(src.Lut, m_kLutMat);
        m_kLutMat?.SetInt(m_iIsDirtyPId, 1);
        (sceneColor, shadowColor, playerColor, enableFog) = (src.sceneColor, src.shadowColor, src.playerColor, src.enableFog);
        CopyFog(src);
        transitionTime = src.transitionTime;
        if (copyFogTexColors) {
            src.m_kHeightFogGradientColors.CopyTo(heightFogGradientColors, 0);
            src.m_kDistanceFogGradientColors.CopyTo(distanceFogGradientColors, 0);
            (heightFogGradientDirty, distanceFogGradientDirty) = (false, false);
        } else SetGradients(src.heightFogGradient, src.distanceFogGradient);
        m_bIsDirty = true;
    }

    /// <summary>Becomes what lies between two looks. Fog that only one of them has comes or goes.</summary>
    public void LerpValue(PostProcessAreaData src, PostProcessAreaData dst, float t) {
        t = Math.Clamp(t, 0, 1);
        MaterialBlend.Lerp(src.PostEffect, dst.PostEffect, m_kPostEffectMat, t);
        MaterialBlend.Lerp(src.Lut, dst.Lut, m_kLutMat, t);
        m_kLutMat?.SetInt(m_iIsDirtyPId, 1);
        sceneColor = Colour.Lerp(src.sceneColor, dst.sceneColor, t);
        shadowColor = Colour.Lerp(src.shadowColor, dst.shadowColor, t);
        playerColor = Colour.Lerp(src.playerColor, dst.playerColor, t);
        if (src.enableFog && dst.enableFog) {
            (fogDensity, fogFalloff) = (Calc.Lerp(src.fogDensity, dst.fogDensity, t), Calc.Lerp(src.fogFalloff, dst.fogFalloff, t));
            (heightOffset, endDistance) = (Calc.Lerp(src.heightOffset, dst.heightOffset, t), Calc.Lerp(src.endDistance, dst.endDistance, t));
        } else if (dst.enableFog) CopyFog(dst);
        if (src.enableFog || dst.enableFog) {
            Blend(src.m_kHeightFogGradientColors, dst.m_kHeightFogGradientColors, heightFogGradientColors);
            Blend(src.m_kDistanceFogGradientColors, dst.m_kDistanceFogGradientColors, distanceFogGradientColors);
            (heightFogGradientDirty, distanceFogGradientDirty) = (false, false);
        }
        m_bIsDirty = true;

        void Blend(Colour[] from, Colour[] to, Colour[] into) {
            for (int i = 0; i < into.Length; i++)
                into[i] = !dst.enableFog ? from[i] with { A = from[i].A * (1 - t) }
                    : !src.enableFog ? to[i] with { A = to[i].A * t }
                    : Colour.Lerp(from[i], to[i], t);
        }
    }

    /// <summary>A blend ends before its time: fog that was coming stays.</summary>
    public void InterruptSwitchAction(PostProcessAreaData src, PostProcessAreaData dst) {
        m_bIsDirty = true;
        enableFog |= dst.enableFog;
    }

    void CopyFog(PostProcessAreaData from) {
        fogDensity = from.fogDensity;
        fogFalloff = from.fogFalloff;
        heightOffset = from.heightOffset;
        endDistance = from.endDistance;
    }

    static Colour[] Fresh(Colour[] colours, Gradient? gradient, ref bool isDirty) {
        if (!isDirty) return colours;
        for (int i = 0; i < colours.Length; i++) colours[i] = gradient?.At((i + 1f) / colours.Length) ?? default;
        isDirty = false;
        return colours;
    }
}
