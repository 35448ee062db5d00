using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using ZkQS;
using ZkQS.Render;

namespace Client.Stage;

/// <summary>
/// The look of a scene: colours, fog, wind, shadows of clouds, glow and blur. Of several the one that came last counts.
/// Sun, sky and the colour of the air stay with the scene's environment; this says how they lie on things.
/// </summary>
public sealed partial class RD_RenderEffectController : Component, IRenderLevel_PostEffectImpl {
    static readonly List<RD_RenderEffectController> ms_kControllerList = new(2);
    static int m_iDirectionLightControlCount;

    /// <summary>That of the scene that came last; none where no scene has one.</summary>
    public static RD_RenderEffectController? Instance => ms_kControllerList.Count > 0 ? ms_kControllerList[^1] : null;

    // ---- what a scene says ----

    /// <summary>
    /// The last steps of a picture, and its colours; none: those of the pipeline. While the look is on these are copies, which scripts may change.
    /// They draw where there are no areas.
    /// </summary>
    [Stored] public Material? m_kPostEffectMat, m_kLutMat;
    /// <summary>Of the light without a direction.</summary>
    [Stored] public float m_fIndirectLightScale = 1;
    /// <summary>The light on everything but figures, and on figures.</summary>
    [Stored] public Colour sceneColor = Colour.White, playerColor = Colour.White;
    /// <summary>Added where the sun doesn't reach.</summary>
    [Stored] public Colour shadowColor = Colour.Black;
    /// <summary>How bright everything is, and how much more colour than usual it has.</summary>
    [Stored] public float effectIntensity = 1, effectSaturation;

    /// <summary>Shadows of clouds drift over the land, on machines from this grade on.</summary>
    [Stored] public bool enableCloudShadow;
    [Stored] public QualityGradeType m_kCloudShadowSupportQulity = QualityGradeType.High;
    /// <summary>The sun casts shadows on machines from this grade on.</summary>
    [Stored] public QualityGradeType m_kSunShadowSupportQulity = QualityGradeType.VeryHigh;
    /// <summary>Repeats a metre and offset; metres a second in repeats, then how dark.</summary>
    [Stored] public Vector4 cloudTexUVTillingOffset = new(1, 1, 0, 0), cloudTexSpeedDarkness = new(0, 0, 1, 0);
    [Stored] public Texture? cloudShadowTex;
    [Stored] public Colour cloudShadowColor = Colour.White;

    [Stored] public bool enableWind;
    /// <summary>The wind: from where in degrees, how quick its gusts and how strong. Factor 0 keeps the last.</summary>
    [Stored] public float angle, frequency = 2, force = 5, windFactor = 1;
    public Vector4 globalWindParams = new(1, 2, 1, 5);

    /// <summary>Effects below a height have another colour.</summary>
    [Stored] public bool enableFXHeight;
    [Stored] public Colour fxHeightColor = new(0, 0, 1);
    [Stored] public float fxHeightValue;

    public Colour fogColor = new(0, 1, 1);
    public float fogDistanceFalloffSecond = 0.2f, fogHeightFalloff = 0.5f, fogHeightOffset, fogStartDistance, fogPlayerCameraDistance = 1;

    /// <summary>Where in a picture terrains are drawn.</summary>
    [Stored] public int m_kTerrainRenderPassEvent = PassPosition.AfterOpaque;

    [Stored] public bool enableFog;
    /// <summary>Fog that lies low: how thick, how quickly it thins out above a height.</summary>
    [Stored] public float fogDensity = 0.02f, fogFalloff = 0.002f, heightOffset;
    /// <summary>Its tint over how much of it one looks through, and that of far things up to the end.</summary>
    [Stored] public Gradient? heightFogGradient, distanceFogGradient;
    [Stored] public float endDistance = 300;
    /// <summary>The end lies farther when the camera is far from the player: by weights at three distances.</summary>
    [Stored] public bool FogPlayerCamera = true;
    [Stored] public Vector3 fogWeight = new(0.5f, 1, 2.2f), fogNearFar = new(22.85f, 45.5f, 110);

    /// <summary>All is dark that lies farther from the player.</summary>
    [Stored] public bool BlindEnable;
    [Stored] public float BlindDistance = 5, BlindDistanceSoft = 0.5f, BlindSpeed = 0.03f, BlindDarken = 0.1f;
    public float TempBlindDistance = NoBlindDistance, yVelocity;

    /// <summary>Models may fade, when they hide the player; how much goes or comes back in a second, and what is left.</summary>
    [Stored] public bool enableModelFade, enableCheckOcclude;
    [Stored] public float occludeFadeSpeed = 5, occludeFadeIntansity;

    /// <summary>Effects show only in a part of the screen.</summary>
    [Stored] public bool enableGfxShowInSceneRange;
    [Stored] public Vector2 GfxShowRangeMinXY = Vector2.One, GfxShowRangeMaxXY = Vector2.One;

    /// <summary>Windows and lamps of a level that streams have the light and colour that these have now: each like the one with its shader.</summary>
    [Stored] public List<Material?> glowing = [];

    /// <summary>The most lamps of the game's own that shaders get, up to 8.</summary>
    [Stored] public int m_kFakerPLMaxCount = 3;

    public Transform? player, target;

    /// <summary>The values are sent in every frame. What hasn't changed costs a comparison.</summary>
    public bool m_bIsNeedUpdateMatProperties;

    readonly List<Material> m_kNewMaterials = [];
    readonly Dictionary<int, float> m_kDirectionLightIntensities = [];
    Material? storedPostEffect, storedLut;              // what the copies were made of
    Light? m_kDirectionLight;
    float m_fDirectionLightIntensity = 1;
    QualityGradeType m_kCurQualityGradeType;

    /// <summary>The materials that draw now.</summary>
    internal Material? PostEffectInUse => m_kCurPostAreaData is { } area ? area.m_kPostEffectMat : m_kPostEffectMat;
    internal Material? LutInUse => m_kCurPostAreaData is { } area ? area.m_kLutMat : m_kLutMat;

    // ---- who counts ----

    public static void AddController(RD_RenderEffectController controller) {
        if (Instance is { } last) last.Enabled = false;
        ms_kControllerList.Add(controller);
    }

    public static void RemoveController(RD_RenderEffectController controller) {
        bool wasLast = Instance == controller;
        controller.Enabled = false;
        ms_kControllerList.Remove(controller);
        if (wasLast && Instance is { } last) last.Enabled = true;
    }

    protected override void OnCreated() => AddController(this);

    protected override void OnEnabled() {
        values.SetKeyword("FALLBACK_ERROR_DISCARD", true);
        m_kPlayerOldPos = new(float.NaN);
        try { Initialise(); } catch (Exception e) { Log.Exception(e, this); }        // the rest of the look is there without it
        if (RenderLevel is { } level) level.SetImpl(this);
        if (Devices is { } devices) {
            devices.QualityChange += OnQualityChange;
            OnQualityChange((int)devices.GetQualityLevel());
        } else (m_kCurQualityGradeType, m_bIsNeedUpdateMatProperties) = (QualityGradeType.VeryHigh, true);
        foreach (var path in RenderPipeline.Current.Paths)
            foreach (var feature in path.Features) (feature as ITerrainDrawing)?.SetRenderPassEvent(m_kTerrainRenderPassEvent);
    }

    protected override void OnDisabled() {
        if (Devices is { } devices) devices.QualityChange -= OnQualityChange;
        m_kDirectionLightIntensities.Clear();
        ApplyDirectionLight();
        SetPipelineMaterials(null, null);
        ForgetAreaData();
        ForgetCopies();
        values.Withdraw();
    }

    protected override void OnDestroyed() => RemoveController(this);

    void Initialise() {
        if (enableFog && distanceFogGradient == null && heightFogGradient == null)
            Log.Warning("The look of this scene has fog without a colour: none is seen", this);
        if (enableCloudShadow && !cloudShadowTex.Alive())
            Log.Warning("The look of this scene has shadows of clouds without a picture: none are seen", this);
        var sun = Transform.Parent is { } above ? above.Find("Directional Light") : Scene.FindObject("Directional Light")?.Transform;
        if (sun?.SceneObject.Get<Light>() is { } light && light != m_kDirectionLight)
            (m_kDirectionLight, m_fDirectionLightIntensity) = (light, light.Intensity);
        (storedPostEffect, storedLut) = (m_kPostEffectMat, m_kLutMat);
        (m_kPostEffectMat, m_kLutMat) = (CopyOf(m_kPostEffectMat), CopyOf(m_kLutMat));
        TakeMaterials();
        ChangePostEffectFog();
        CheckBloomType();
        wereLampsSent = false;
        UpdateFakerPointLight();
        SendEffectLimits();
    }

    void TakeMaterials() {
        if (enablePostArea) InitialiseAreas();
        isRampStale = true;
        LutInUse?.SetInt(IsDirty, 1);
        LaySwitchesOver();
        LayGreyOver();
        SetPipelineMaterials(PostEffectInUse, LutInUse);
    }

    void ForgetCopies() {
        if (m_kPostEffectMat != null && m_kNewMaterials.Contains(m_kPostEffectMat)) m_kPostEffectMat = storedPostEffect;
        if (m_kLutMat != null && m_kNewMaterials.Contains(m_kLutMat)) m_kLutMat = storedLut;
        foreach (var material in m_kNewMaterials) if (material.Alive()) material.Destroy();
        m_kNewMaterials.Clear();
    }

    /// <summary>One that this look may change, and that ends with it.</summary>
    Material? CopyOf(Material? original) {
        if (!original.Alive()) return null;
        var copy = original.Copy();
        m_kNewMaterials.Add(copy);
        return copy;
    }

    static void SetPipelineMaterials(Material? postEffect, Material? lut) {
        foreach (var path in RenderPipeline.Current.Paths)
            foreach (var feature in path.Features) (feature as PostProcessFeature)?.SetMaterials(postEffect, lut);
    }

    static QS_RenderLevel_PostEffect? RenderLevel => QS_QualitySystem.Instance.GetQSType<QS_RenderLevel>((int)QS_ModuleType.QS_RenderLevel)?.PostEffect;

    /// <summary>None in a scene that is shown without the game: it looks as it was made.</summary>
    static QS_DevicesLevel? Devices => QS_LoadJson.LoadStringFromFile == null ? QS_DevicesLevel.Graded : QS_DevicesLevel.GetInstance();

    void OnQualityChange(int grade) {
        m_kCurQualityGradeType = (QualityGradeType)grade;
        if (grade is >= 0 and <= (int)QualityGradeType.VeryHigh && m_kDirectionLight.Alive())
            m_kDirectionLight.Shadows = m_kCurQualityGradeType >= m_kSunShadowSupportQulity;
        SetBloomQuality(grade);
        m_bIsNeedUpdateMatProperties = true;
    }

    // ---- each frame ----

    protected override void OnUpdate() {
        if (enablePostArea != (m_kCurPostAreaData != null)) SwitchToAreas();           // first: the rest goes by them
        if (m_bIsNeedUpdateMatProperties) UpdateProperties();
        if (windFactor > 0) {
            GetGlobalWindParams();
            values.SetVector(GlobalShaderKeyWords.GlobalWindParams, globalWindParams);
        }
        if (player.Alive() && !Calc.Same(player.Position, m_kPlayerOldPos)) {
            m_kPlayerOldPos = player.Position;
            values.SetVector(GlobalShaderKeyWords.MainPlayerPos, new(m_kPlayerOldPos, 0));
        }
        UpdateFakerPointLight();
        if (enablePostArea) UpdateAreas();
        if (m_bRadialBlurEnable) UpdateRadialBlurIntensity();
    }

    // ---- sun and sky ----

    /// <summary>For whoever wants to add to the sun: take one number, and keep it.</summary>
    public static int GetDirectionLightControlId() => m_iDirectionLightControlCount++;

    /// <summary>Adds to the sun under a number; 0 takes it back.</summary>
    public void ModifyDirectionLightStrength(int id, float strength) {
        if (strength != 0) m_kDirectionLightIntensities[id] = strength; else m_kDirectionLightIntensities.Remove(id);
        ApplyDirectionLight();
    }

    public float GetDirectionLightStrength() => m_fDirectionLightIntensity;

    public void SetDirectionLightStrength(float strength) {
        m_fDirectionLightIntensity = strength;
        ApplyDirectionLight();
    }

    void ApplyDirectionLight() {
        if (!m_kDirectionLight.Alive()) return;
        float sum = m_fDirectionLightIntensity;
        foreach (float part in m_kDirectionLightIntensities.Values) sum += part;
        m_kDirectionLight.Intensity = sum;
    }

    public float GetIndirectLightScale() => m_fIndirectLightScale;
    public void SetIndirectLightScale(float scale) => m_fIndirectLightScale = scale;
    public void SetSkyboxMaterial(Material? material) => SceneEnvironment.Current.Sky = material;
    public Material? GetSkyboxMaterial() => SceneEnvironment.Current.Sky;

    // ---- who is looked at ----

    public void SetPlayer(Transform? player) { if (player.Alive()) this.player = player; }
    public void SetTarget(Transform? target) { if (target.Alive()) this.target = target; }
    public void ClearPlayer() => (player, target) = (null, null);
    public void ClearTarget() => target = null;
    public void SetBlindEnable(bool enable) => BlindEnable = enable;
    public void SetBlindDistance(float distance) => BlindDistance = distance;

    // ---- weather ----

    RD_RainFlashController? rain;                       // that of the scene, once somebody has asked for it

    /// <summary>Switches the scene's rain, and whether wet ground mirrors.</summary>
    public void SetRain(bool enabled, bool isReflectionEnable) {
        if (!rain.Alive()) rain = Scene.Find<RD_RainFlashController>(true);
        if (rain != null) (rain.EnableRain, rain.enableReflection) = (enabled, isReflectionEnable);
    }

    public void SetSnow() { }
}
