using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Names = Client.Stage.RD_RenderEffectController.GlobalShaderKeyWords;

namespace Client.Stage;

// What goes to the shaders: colours, clouds, the dark round somebody blinded, fog.
public sealed partial class RD_RenderEffectController {
    const float NoBlindDistance = 100;

    /// <summary>Colours of the fog over distance, and over how much of the low fog one looks through. All looks share them.</summary>
    public static Texture2D? DistanceFogRampTex, HeightFogRampTex;

    static readonly Colour[] samples = new Colour[PostProcessAreaData.FogTexWidth];

    readonly OwnValues values = new();                  // all that this look gives to the shaders ends with it
    Vector3 m_kPlayerOldPos;
    bool isRampStale;
    (Gradient?, Gradient?) rampOf;

    /// <summary>The wind of this moment.</summary>
    public void GetGlobalWindParams() {
        var (sin, cos) = MathF.SinCos(angle / 180 * MathF.PI);
        globalWindParams = new(sin, frequency, cos, force);
    }

    void UpdateProperties() {
        values.SetFloat(Names.WindFactor, windFactor);
        SendClouds();
        SendBlind();
        if (enablePostArea) FollowOwnLook();
        ChangePostEffectFog();
        values.SetFloat(Names.FinalIntensity, effectIntensity);
        values.SetFloat(Names.Saturation, effectSaturation);
        values.SetFloat(Names.IndirectLightScale, m_fIndirectLightScale);
        if (!enablePostArea) SendColours(shadowColor, sceneColor, playerColor);
    }

    void SendColours(Colour shadow, Colour scene, Colour playerLight) {
        values.SetColour(Names.ShadowCorrectColor, shadow);
        values.SetColour(Names.SceneColor, scene);
        values.SetColour(Names.PlayerLightColor, playerLight);
    }

    void SendClouds() {
        bool on = enableCloudShadow && m_kCurQualityGradeType >= m_kCloudShadowSupportQulity;
        SwitchClouds(on);
        if (!on) return;
        values.SetVector(Names.CloudTexUVTillingOffset, cloudTexUVTillingOffset);
        values.SetVector(Names.CloudTexSpeedDarkness, cloudTexSpeedDarkness);
        values.SetTexture(Names.CloudShadowTex, cloudShadowTex);
        values.SetColour(Names.CloudShadowColor, cloudShadowColor);
    }

    // Shaders know it by the darkness too, so that they need no second form.
    void SwitchClouds(bool on) {
        values.SetKeyword(CloudKeyword, on);
        if (!on) values.SetVector(Names.CloudTexSpeedDarkness, default);
    }

    void SendBlind() {
        TempBlindDistance = Calc.Smooth(TempBlindDistance, BlindEnable ? BlindDistance : NoBlindDistance, ref yVelocity, BlindSpeed, Time.Delta);
        if (!float.IsFinite(TempBlindDistance)) (TempBlindDistance, yVelocity) = (NoBlindDistance, 0);       // somebody's distance was no number
        values.SetInt(Names.BlindEnable, BlindEnable || TempBlindDistance <= NoBlindDistance - 0.1f ? 1 : 0);
        values.SetFloat(Names.BlindDistance, TempBlindDistance);
        if (!BlindEnable) return;
        values.SetFloat(Names.BlindDarken, BlindDarken);
        values.SetFloat(Names.BlindDistanceSoft, BlindDistanceSoft);
    }

    /// <summary>Effects have another colour below a height, and may be kept to a part of the screen.</summary>
    void SendEffectLimits() {
        values.SetFloat(Names.UseFXHeight, enableFXHeight ? 1 : 0);
        if (enableFXHeight) {
            values.SetColour(Names.FXHeightColor, fxHeightColor);
            values.SetFloat(Names.FXHeightValue, fxHeightValue);
        }
        values.SetFloat(Names.EnableGfxShowInSceneRange, enableGfxShowInSceneRange ? 1 : 0);
        if (enableGfxShowInSceneRange) values.SetVector(Names.GfxShowRangeInScene, new(GfxShowRangeMinXY, GfxShowRangeMaxXY.X, GfxShowRangeMaxXY.Y));
    }

    // ---- fog ----

    /// <summary>Fog is there when the scene wants it and the player allows it.</summary>
    public void ChangePostEffectFog() {
        if (Instance != this) return;                   // the player's wish still comes here when the look has gone
        bool wanted = !enablePostArea ? enableFog
            : m_kCurPostAreaData is { enableFog: true } || m_bIsSwitchingPostArea && m_kDstPostAreaData is { enableFog: true };
        bool on = wanted && RenderLevel?.GetFogSwitcher() != false;
        values.SetKeyword(FogKeyword, on);
        if (on) SendFog(); else values.SetFloat(Names.FogEndDistance, 0);      // by which shaders know it
    }

    void SendFog() {
        if (isRampStale || !enablePostArea && rampOf != (distanceFogGradient, heightFogGradient)) UpdateFogGradientTextures();
        values.SetTexture(Names.DistanceFogTexture, DistanceFogRampTex);
        values.SetTexture(Names.HeightFogTexture, HeightFogRampTex);
        var area = enablePostArea ? m_kCurPostAreaData : null;
        values.SetFloat(Names.DensityFalloff, area?.fogFalloff ?? fogFalloff);
        values.SetFloat(Names.BaseDensity, area?.fogDensity ?? fogDensity);
        values.SetFloat(Names.Height, area?.heightOffset ?? heightOffset);
        values.SetFloat(Names.FogEndDistance, (area?.endDistance ?? endDistance) * FogDistancePlayerCamera());
    }

    /// <summary>To be called after the colours of a gradient were changed; another gradient is noticed.</summary>
    public void UpdateFogGradientTextures() {
        (isRampStale, rampOf) = (false, (distanceFogGradient, heightFogGradient));
        var area = enablePostArea ? m_kCurPostAreaData : null;
        Fill(ref DistanceFogRampTex, area != null ? area.m_kDistanceFogGradientColors : Sampled(distanceFogGradient));
        Fill(ref HeightFogRampTex, area != null ? area.m_kHeightFogGradientColors : Sampled(heightFogGradient));
    }

    static Colour[] Sampled(Gradient? gradient) {
        const int width = PostProcessAreaData.FogTexWidth;
        samples.AsSpan().Clear();
        if (gradient != null) for (int i = 0; i <= width; i++) samples[(width - 1) * i / width] = gradient.At((float)i / width);
        return samples;
    }

    static void Fill(ref Texture2D? ramp, Colour[] colours) {
        if (!ramp.Alive()) ramp = new(colours.Length, 1, TextureFormat.Rgba8, linear: true) { Name = "Fog", Wrap = TextureWrap.Clamp };
        for (int i = 0; i < colours.Length; i++) ramp.SetPixel(i, 0, colours[i]);
        ramp.Upload();
    }

    /// <summary>How much farther the fog ends when the camera stands back from the player.</summary>
    float FogDistancePlayerCamera() {
        if (!FogPlayerCamera || !player.Alive() || RD_RenderSetting.m_kMainCamera is not { } camera) return fogPlayerCameraDistance;
        float away = Vector3.Distance(player.Position, camera.Transform.Position);
        float far = Calc.Clamp((away - fogNearFar.X) / (fogNearFar.Y - fogNearFar.X), 0, 1);
        float farther = Calc.Clamp((away - fogNearFar.Y) / (fogNearFar.Z - fogNearFar.Y), 0, 1);
        return fogPlayerCameraDistance = fogWeight.X + (fogWeight.Y - fogWeight.X) * far + (fogWeight.Z - fogWeight.Y) * farther;
    }
}
