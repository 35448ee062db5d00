/*
 * Drives snow through the shader values that Apply sends and through a flake emitter hung on the
 * main camera. OnUpdate lets the cover approach 1 or 0 as isSnow says, starts or stops the flakes
 * and fills the air anew after a camera jump. A picture of the roofs is drawn once, when cover or
 * rain first appears. OnStart and the load of a scene that is not added both go through Reset and
 * CreateEffect, so each begins without snow.
 */
using System.Collections;
using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Snow: flakes round the camera, a cover that grows and melts, ice on the water.</summary>
public sealed partial class RD_SnowController : Component {
    const float Jump = 10;                              // metres from one frame to the next
    const int RoofPixels = 256;                         // a side, each out of four times as many

    static readonly ValueName
        isIceName = "isIce", isSnowName = "isSnow", isRain = "_isRain", normalOffset = "_NormalYOffset", transition = "_SnowTransition",
        iceNormal = "_IceNormalTex", normalScale = "_IceNormalScale", depthFade = "_IceDepthFade",
        iceColourName = "_IceColor", isIceOnName = "isIceOn",
        roofsName = "_SnowRoofTex", roofsCube = "_SnowRoofs",
        terrainBlend = "_SnowTerrainBlend", grassBlend = "_SnowGrassBlend", brightness = "_SnowBrightness";

    /// <summary>It snows.</summary>
    [Stored] public bool isSnow;
    /// <summary>Where snow lies sooner or later, and how bright it is.</summary>
    [Stored] public float snowTerrainBlend, snowGrassBlend = -0.15f, snowBrightness = 0.72f;
    [Stored] public Texture? iceTexture;
    [Stored] public Colour iceColor = new(0.1438679f, 0.387672f, 0.5f);
    [Stored] public float iceNormalScale = 0.075f, iceDepthFade = 3.5f;
    /// <summary>The flakes.</summary>
    [Stored] public ObjectTemplate? snowEffect;
    /// <summary>Looks straight down at roofs, under which neither snow nor rain falls, and what it draws them with.</summary>
    [Stored] public Camera? roofCamera;
    [Stored] public Shader? roofShader;
    /// <summary>How much of the cover comes or goes in a second.</summary>
    [Stored] public float snowIncreaseSpeed = 0.2f, snowDecreaseSpeed = 0.2f;

    readonly OwnValues values = new();
    float _snowGeneratedUI;
    /// <summary>
    /// Apply sends this before working it out anew, so shaders get the state that the Apply before
    /// it left.
    /// </summary>
    bool isIceOn;
    SceneObject? currentSnowInstance;
    ParticleEmitter? snowParticleSystem;
    Vector3 lastPlace;
    RenderTexture? roofs;

    /// <summary>The cover, from 0 to 1.</summary>
    public float snowGenerated { get => Calc.Clamp(_snowGeneratedUI, 0, 1); set => _snowGeneratedUI = Calc.Clamp(value, 0, 1); }

    protected override void OnStart() {
        Reset();
        Scene.Loaded += OnSceneLoaded;
        CreateEffect();
    }

    protected override void OnUpdate() {
        Apply();
        // At a speed of 0.2 a frame of 0.02 s moves the cover by 0.004, so a full change takes 5
        // s. Apply ran first, so shaders see this step in the next frame.
        snowGenerated = Calc.Approach(snowGenerated, isSnow ? 1 : 0, (isSnow ? snowIncreaseSpeed : snowDecreaseSpeed) * Time.Delta);
        // roofs stays null while the camera or shader is missing, so this tries again each frame
        // until there is a picture.
        if (roofs == null && (snowGenerated > 0 || ShaderValues.Global.GetInt(isRain) != 0)) DrawRoofs();
        if (isSnow && !currentSnowInstance.Alive()) CreateEffect();      // there was no camera, or it has gone with that
        if (!snowParticleSystem.Alive()) return;
        if (!currentSnowInstance!.Active) currentSnowInstance.Active = true;
        snowParticleSystem.Loops = isSnow;
        if (isSnow && !snowParticleSystem.IsPlaying) snowParticleSystem.Play();
        else if (!isSnow && snowParticleSystem.IsPlaying) snowParticleSystem.Stop();
        var place = currentSnowInstance.Transform.Position;
        if (isSnow && Vector3.Distance(place, lastPlace) > Jump) FillAir(snowParticleSystem);
        // Kept up without snow as well, so only a leap within one frame counts: 50 m does, 0.1 m
        // does not.
        lastPlace = place;
    }

    /// <summary>Once, since houses stand still.</summary>
    void DrawRoofs() {
        if (!roofCamera.Alive() || !roofShader.Alive()) return;
        // HalfHeight 50 gives a side of 100. With aspect 1 and the far plane 100 beyond the near
        // one the view is a cube, so one factor scales all three axes.
        float side = roofCamera.HalfHeight * 2;
        (roofCamera.Aspect, roofCamera.Far) = (1, roofCamera.Near + side);
        var seen = new RenderTexture(RoofPixels * 4, RoofPixels * 4, TextureFormat.R16, depth: true, linear: true) { Name = "Roofs from above" };
        LightDepthTextureRenderFeature.Draw(roofCamera, roofShader, seen);
        var soft = new Material(Asset.BuiltIn<Shader>("Roofs"));
        roofs = new(RoofPixels, RoofPixels, TextureFormat.Rg16, linear: true) { Name = "Roofs" };
        CommandList.Now.Blit(seen, roofs, soft);
        soft.DestroyNow();
        seen.DestroyNow();
        var from = roofCamera.Transform.Position;
        values.SetTexture(roofsName, roofs);
        // Centre in X and Z, the factor 1 / side, and the height of the cube's top: a camera at
        // height 120 with Near 20 and side 100 gives 0.01 and 100, with the cube's floor at 0.
        values.SetVector(roofsCube, new(from.X, from.Z, 1 / side, from.Y - roofCamera.Near));
    }

    /// <summary>The flakes of before fall on where the camera was.</summary>
    static void FillAir(ParticleEmitter flakes) {
        flakes.Simulate(flakes.Lifetime.Y);
        flakes.Play();
    }

    protected override void OnQuit() => ClearValues();

    protected override void OnDestroyed() {
        Scene.Loaded -= OnSceneLoaded;
        if (currentSnowInstance.Alive()) currentSnowInstance.Destroy();
        ClearValues();
        roofs?.DestroyNow();
    }

    /// <summary>Another scene begins without snow. One that is added to those that are there changes nothing.</summary>
    void OnSceneLoaded(Scene scene, SceneMode mode) {
        if (mode == SceneMode.Add) return;
        Reset();
        if (EnabledInTree) StartRoutine(ResetAtEnd());
        if (currentSnowInstance.Alive()) currentSnowInstance.Destroy();
        CreateEffect();
    }

    /// <summary>
    /// Only sends the values again, over whatever else set them during the frame; isSnow keeps what
    /// it was given since Reset.
    /// </summary>
    IEnumerator ResetAtEnd() {
        yield return Wait.EndOfFrame;
        Apply();
        Log.Info("场景加载完成后的强制重置状态：" + isSnow);
    }

    /// <summary>
    /// isSnow is stored, yet OnStart comes through here, so snow has to be switched on after that.
    /// </summary>
    void Reset() {
        (isSnow, _snowGeneratedUI, isIceOn) = (false, 0, false);
        Apply();
    }

    /// <summary>
    /// Forgets the old instance without destroying it, so callers first destroy it or find it gone.
    /// Without template or camera both fields stay null, and OnUpdate tries again while it snows.
    /// </summary>
    void CreateEffect() {
        (currentSnowInstance, snowParticleSystem) = (null, null);
        if (!snowEffect.Alive() || RD_RenderSetting.m_kMainCamera is not { } camera) return;
        currentSnowInstance = snowEffect.Instantiate(camera.Transform);
        // Taken at once, so that the next OnUpdate sees no jump from an older place.
        lastPlace = currentSnowInstance.Transform.Position;
        snowParticleSystem = currentSnowInstance.GetBelow<ParticleEmitter>(true);
        if (snowParticleSystem == null) return;
        snowParticleSystem.Loops = isSnow;
        if (!isSnow) snowParticleSystem.Stop(clear: true);
    }

    void Apply() {
        values.SetFloat(isIceName, snowGenerated);
        values.SetFloat(isSnowName, isSnow ? 1 : 0);
        values.SetFloat(normalOffset, snowGenerated);
        values.SetFloat(transition, _snowGeneratedUI);
        values.SetTexture(iceNormal, iceTexture);
        values.SetFloat(normalScale, iceNormalScale);
        values.SetFloat(depthFade, iceDepthFade);
        values.SetColour(iceColourName, iceColor);
        values.SetFloat(isIceOnName, isIceOn ? 1 : 0);
        values.SetFloat(terrainBlend, snowTerrainBlend);
        values.SetFloat(grassBlend, snowGrassBlend);
        values.SetFloat(brightness, snowBrightness);
        isIceOn = snowGenerated > 0 || isSnow;
    }

    void ClearValues() {
        (isSnow, _snowGeneratedUI) = (false, 0);
        values.Withdraw();
    }
}
