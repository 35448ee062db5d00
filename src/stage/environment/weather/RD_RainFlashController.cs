using Engine;
using Engine.Assets;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>Rain: drops round the camera, wet surfaces, water without its play of light, and lightning from the light on its object.</summary>
public sealed partial class RD_RainFlashController : Component {
    const float FlashSeconds = 1;

    // When a flash is how bright. Between its peaks it falls back.
    static readonly (float Time, float Peak)[] flash = [
        (0, 0), (0.1481f, 0), (0.2195f, 0), (0.252f, 3.2665f), (0.2776f, 0), (0.2996f, 2.5f), (0.3405f, 0), (0.4077f, 1.9876f), (0.4564f, 0), (0.525f, 3), (0.6655f, 0), (1, 0)];

    static readonly ValueName
        m_iIsRainShadowId = "_isRainShadow", m_iIsPrainId = "_isRain",
        m_irainRippleTexId = "_RainRippleTex", m_irainRippleScaleId = "_RainRippleScale",
        m_iRainDistortionIntensityId = "_RainDistortionIntensity",
        m_iRainMaskIntensityId = "_RainMaskIntensity",
        m_iRainFlowRangeId = "_RainFlowRange", m_iRainFlowScaleId = "_RainFlowScale",
        m_iRainMaskSpeedId = "_RainMaskSpeed", m_iRainColorId = "_RainColor";

    [Stored] public Colour rainColor = new(4, 4, 4);
    [Stored] public Texture? targetTexture;
    /// <summary>Rings where drops fall, and water that runs down.</summary>
    [Stored] public float rainRippleScale = 0.12f, rainFlowScale = 0.15f, rainFlowSpeed = 0.35f;
    /// <summary>How wet everything is, how much water runs down, and how strongly rings bend the surface.</summary>
    [Stored] public float rainMaskIntensity = 0.272f, rainFlowRange = 1, rainDistortedIntensity = 0.1f;
    /// <summary>The light of the object while it rains, between two flashes.</summary>
    [Stored] public Colour rainLightColor = new(0.504717f, 0.6696095f, 1);
    [Stored] public float rainLightIntensity;
    /// <summary>The drops, and how many of them a second.</summary>
    [Stored] public ObjectTemplate? rainPrefab;
    [Stored] public int particleNumber = 100;
    /// <summary>Seconds between two flashes.</summary>
    [Stored] public float minInterval = 1, maxInterval = 10;
    /// <summary>Wet ground mirrors what is in the picture.</summary>
    [Stored] public bool enableReflection;

    [Stored] bool enableRainFlash;
    readonly OwnValues values = new();                  // that every shader has from this rain
    readonly List<Material> m_kWaterMaterials = [];
    Curve? intensityCurve;
    Light? m_kFlashLight;
    (Colour Colour, float Intensity)? before;           // the light as it was without rain
    SceneObject? m_kRainInstance, m_kRainWater;
    ParticleEmitter? drops;
    float m_fTimer, m_fCurrentInterval, m_fCurveTime;
    bool m_bIsFlashing;
    int begunAt = -1;                                   // the frame; water is looked for in the next one, since the first has enough to do

    public bool EnableRain {
        get => enableRainFlash;
        set {
            if (enableRainFlash == value) return;
            enableRainFlash = value;
            if (!EnabledInTree) return;
            if (value) Begin(); else End();
        }
    }

    protected override void OnEnabled() { if (enableRainFlash) Begin(); }
    protected override void OnDisabled() { if (before != null || m_kRainInstance.Alive() || enableRainFlash) End(); }

    protected override void OnUpdate() {
        if (!enableRainFlash) return;
        if (begunAt >= 0 && begunAt != Time.Frame) FindWater();
        if (!m_kRainInstance.Alive()) MakeDrops();
        if (drops.Alive() && drops.Rate != particleNumber) drops.Rate = particleNumber;     // it grows and dies down
        Apply();
        if (m_kFlashLight.Alive()) Flash(m_kFlashLight);
    }

    void Begin() {
        if (!m_kFlashLight.Alive()) m_kFlashLight = SceneObject.Get<Light>();
        if (m_kFlashLight is { } light) {
            before ??= (light.Colour, light.Intensity);
            intensityCurve = new([.. flash.Select(key => new CurveKey(key.Time, key.Peak > 0 ? key.Peak : rainLightIntensity))]);
            (m_bIsFlashing, m_fCurveTime) = (false, 0);
            WaitForNext(light);
        }
        begunAt = Time.Frame;
        m_kRainWater = Scene.FindObject("RainWater", true);
        Apply();
    }

    void End() {
        if (m_kRainInstance.Alive()) m_kRainInstance.Destroy();
        m_kRainInstance = null;
        values.Withdraw();
        CalmWater(false);
        if (m_kRainWater.Alive()) m_kRainWater.Active = false;
        if (before is { } was && m_kFlashLight.Alive()) (m_kFlashLight.Colour, m_kFlashLight.Intensity) = was;
        before = null;
    }

    void FindWater() {
        begunAt = -1;
        m_kWaterMaterials.Clear();
        if (Shader.Find("Base/TqFiveWater") is not { } water) { Log.Warning("未找到Base/TqFiveWater着色器"); return; }
        foreach (var renderer in Scene.FindAll<Renderer>())
            foreach (var material in renderer.Materials) {
                if (!material.Alive() || material.Shader != water || m_kWaterMaterials.Contains(material)) continue;
                m_kWaterMaterials.Add(material);
                Log.Info("找到水体材质：" + material.Name);
            }
    }

    void MakeDrops() {
        if (!rainPrefab.Alive() || RD_RenderSetting.m_kMainCamera is not { } camera) return;
        m_kRainInstance = rainPrefab.Instantiate(camera.Transform);
        drops = m_kRainInstance.Get<ParticleEmitter>();
    }

    void Apply() {
        if (m_kRainWater.Alive()) m_kRainWater.Active = true;
        values.SetInt(m_iIsRainShadowId, intensityCurve != null && intensityCurve.At(m_fCurveTime) > 1 ? 1 : 0);
        values.SetKeyword(WetGroundRenderFeature.Keyword, enableReflection);
        values.SetInt(m_iIsPrainId, 1);
        values.SetTexture(m_irainRippleTexId, targetTexture);
        values.SetFloat(m_irainRippleScaleId, rainRippleScale);
        values.SetFloat(m_iRainDistortionIntensityId, rainDistortedIntensity);
        values.SetFloat(m_iRainMaskIntensityId, rainMaskIntensity);
        values.SetFloat(m_iRainFlowRangeId, rainFlowRange);
        values.SetFloat(m_iRainFlowScaleId, rainFlowScale);
        values.SetFloat(m_iRainMaskSpeedId, rainFlowSpeed);
        values.SetColour(m_iRainColorId, rainColor);
        CalmWater(true);
    }

    void CalmWater(bool isRaining) { foreach (var water in m_kWaterMaterials) if (water.Alive()) water.SetKeyword("_USE_WATER_CAUSTIC", !isRaining); }

    void Flash(Light light) {
        m_fTimer += Time.Delta;
        if (m_bIsFlashing) {
            m_fCurveTime = Calc.Clamp(m_fTimer, 0, 1);
            light.Intensity = intensityCurve!.At(m_fCurveTime);
            if (m_fTimer < FlashSeconds) return;
            m_bIsFlashing = false;
            WaitForNext(light);
        } else if (m_fTimer >= Calc.Clamp(m_fCurrentInterval, minInterval, maxInterval)) (m_bIsFlashing, m_fTimer) = (true, 0);     // they may be others by now
    }

    void WaitForNext(Light light) {
        (m_fCurrentInterval, m_fTimer) = (RandomSource.Shared.Range(minInterval, maxInterval), 0);
        (light.Intensity, light.Colour) = (rainLightIntensity, rainLightColor);
    }
}
