/*
 * Runs a ParticleEmitter through the life of an effect layer and changes the look of its material.
 * Init must succeed first: it records the emitter's speed and start size and derives the layer's
 * window from its timings. Active restarts the emitter, while Deactive puts the recorded values
 * back and stops it. Most changes of look ask Changed() for a material and do nothing when it
 * gives none.
 */
using System.Numerics;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>The particles of the emitter on its object.</summary>
public sealed partial class RD_GfxLayer_Particle : RD_GfxLayerBase {
    /// <summary>Sets of colours, by number.</summary>
    [Stored] public bool m_bUseColorPreset, m_bUseOutlineColor;
    /// <summary>
    /// One number picks from both lists. Where the outline list is shorter, only the main colour
    /// changes.
    /// </summary>
    [Stored] public List<Colour> m_kColorPool = [], m_kOutlineColorPool = [];
    /// <summary>Scripts may change these values of its shader.</summary>
    [Stored] public bool m_bCtrlShaderParam;
    /// <summary>
    /// If a key is listed twice, the first entry counts, as FindShaderParamIdx stops there.
    /// </summary>
    [Stored] public List<ShaderParam> m_kShaderParamList = [];
    /// <summary>It keeps its own speed, whatever happens to the effect.</summary>
    [Stored] public bool m_bLockSpeed;
    [Stored] public ParticleEmitter? m_kParticleSystem;

    float m_fSimulationSpeed;                           // as its maker set it
    /// <summary>
    /// Recorded in Init and written back by Deactive.
    /// </summary>
    Vector2 m_fInitParticleStartSize;
    bool m_bIsInited;

    public override partial void Renew();

    /// <summary>
    /// The flag is set only once an emitter is found, so a failed call can be repeated later.
    /// </summary>
    public override void Init() {
        if (m_bIsInited) return;
        m_kParticleSystem ??= SceneObject.Get<ParticleEmitter>();
        if (m_kParticleSystem is not { } system) {
            Log.Error("找不到粒子系统", this);
            return;
        }
        (m_fInitParticleStartSize, m_fSimulationSpeed) = (system.StartSize, system.Speed);
        // Runs from the delay until the longest-lived particle of the last emission is gone: delay
        // 0.5, duration 2 and lifetimes 1 to 3 give 0.5 to 5.5.
        SetWindow(system.StartDelay, system.StartDelay + system.Duration + Math.Max(system.Lifetime.X, system.Lifetime.Y));
        m_bIsInited = true;
        base.Init();
    }

    /// <summary>
    /// Only an emitter with trails is started here; others wait for Active.
    /// </summary>
    public override void PrepareTrailEff() {
        if (m_kParticleSystem.Alive() && m_kParticleSystem.Trails) Begin();
        base.PrepareTrailEff();
    }

    public override void SetSimulationSpeed(float fSimulationSpeedMultiplier = 1) {
        // Multiplies the recorded speed, not the present one, so calls don't pile up: with 2
        // recorded, 0.5 given twice still yields 1. Before Init the record is 0, hence the check.
        if (!m_bLockSpeed && m_bIsInited && m_kParticleSystem.Alive()) m_kParticleSystem.Speed = m_fSimulationSpeed * fSimulationSpeedMultiplier;
    }

    public override void Active(float fAnimationLength) {
        base.Active(fAnimationLength);
        m_fLastPlayTime = m_fStarTime;
        Begin();
    }

    public override void Reset() { if (m_kParticleSystem.Alive()) m_kParticleSystem.Clear(false); }

    public override void Deactive() {
        base.Deactive();
        // Without a finished Init the recorded start size would still be zero and must not be
        // written to the emitter.
        if (!m_bIsInited || !m_kParticleSystem.Alive()) return;
        m_kParticleSystem.StartSize = m_fInitParticleStartSize;
        SetSimulationSpeed();
        m_kParticleSystem.Stop(false, true);
    }

    public override bool Simulate(float fTime, bool fromEditor) {
        if (!m_kParticleSystem.Alive()) return true;
        // An end that isn't positive is replaced in the field itself, so the change outlasts this
        // call.
        if (m_fEndTime <= 0) m_fEndTime = 1;
        float window = m_fEndTime - m_fStarTime;
        // Time wraps within the window: from 1 to 3, a time of 5 becomes 1. An empty window would
        // make the remainder NaN, so the time is then used as it is.
        m_kParticleSystem.Simulate(window > 0 ? fTime % window : fTime, false, false);
        if (!fromEditor) m_kParticleSystem.Play(false);
        return true;
    }

    public override bool Play(float fDeltaTime, bool bAnimationEnd) {
        base.Play(fDeltaTime, bAnimationEnd);
        return true;
    }

    public override bool Pause(float fDeltaTime) {
        base.Pause(fDeltaTime);
        if (m_kParticleSystem.Alive()) m_kParticleSystem.Pause(false);
        return true;
    }

    /// <summary>The effect is shown again.</summary>
    internal void GoOn(bool isPaused) {
        if (!m_bIsActive || !m_kParticleSystem.Alive()) return;
        // Starting comes before pausing, so a stopped emitter in a paused effect is started and
        // then held.
        if (m_kParticleSystem.IsStopped) m_kParticleSystem.Play(false);
        if (isPaused) m_kParticleSystem.Pause(false);
    }

    /// <summary>
    /// Stops first, so that an emitter that is already running starts over instead of carrying on.
    /// </summary>
    void Begin() {
        if (!m_kParticleSystem.Alive()) return;
        m_kParticleSystem.Stop(false, true);
        m_kParticleSystem.Play(false);
    }

    // ---- its look ----

    public override void ChangeAngle(float angle, bool isActiveSpecialMapping = false) {
        // Only W changes; the other three parts are read back and kept.
        if (Changed() is { } material) material.SetVector(mainTexture, material.GetVector(mainTexture) with { W = OffsetOf(angle, isActiveSpecialMapping) });
    }

    public override void SetFanRing(float outerRadius, float innerRadius, float angle) {
        if (Changed() is not { } material) return;
        material.SetFloat(m_iSectorInnerRadius, InnerRadiusOf(outerRadius, innerRadius));
        material.SetFloat(m_iSectorAngle, angle);
    }

    public override void ChangeColor(Colour color) => Changed()?.SetColour(m_Color, color);

    /// <summary>One of its sets of colours; a number that it doesn't have changes nothing.</summary>
    public void ChangeColor(int colorPresetIdx) {
        if (!m_bUseColorPreset || m_kColorPool.Count == 0 || Changed() is not { } material) return;
        // As an unsigned number -1 becomes 4294967295, so one comparison rejects both negative and
        // too large numbers.
        if ((uint)colorPresetIdx < (uint)m_kColorPool.Count) material.SetColour(m_Color, m_kColorPool[colorPresetIdx]);
        if (m_bUseOutlineColor && (uint)colorPresetIdx < (uint)m_kOutlineColorPool.Count)
            material.SetColour(m_OutlineColor, m_kOutlineColorPool[colorPresetIdx]);
    }

    public override Colour GetColor() => RenderComp?.Material is { } material && material.Alive() ? material.GetColour(m_Color) : Colour.White;

    public override void EnableShearMatrix(bool enable) { if (enable) Changed()?.SetInt(m_UseShear, 1); }

    /// <summary>
    /// Writes to kCustomMat directly, without asking Changed(), so it does nothing while that is
    /// null.
    /// </summary>
    public override void ApplyShearMatrix(Matrix4 matrix) => kCustomMat?.SetMatrix(m_ShearMatrix, matrix);

    /// <summary>Sets a value of its shader, from 0 to 1 between the two that its maker allows.</summary>
    public void SetShaderParam(ShaderKey key, float fRate) {
        if (!m_bCtrlShaderParam || m_kShaderParamList is not { Count: > 0 }) return;
        // Lets through keys 1 to 8 only, which keeps the lookup in values within its nine entries.
        if (key is <= ShaderKey.None or > ShaderKey.DissolveStrength) {
            Log.Error($"修改Particle Shader参数： 无效Shader Key {key}", this);
            return;
        }
        int index = FindShaderParamIdx(m_kShaderParamList, key);
        if (index < 0) {
            Log.Info($"修改Particle Shader参数： Layer:{Name} 上没有该配置 {key}");
            return;
        }
        // Asked for last, so a refused key or one without an entry never reaches the material.
        if (Changed() is not { } material) return;
        // The rate is clamped: between 2 and 6, a rate of 0.25 gives 3 and a rate of 1.5 gives 6.
        float value = m_kShaderParamList[index].GetLerpValue(fRate);
        // The table is indexed by the key's number, so its order must follow ShaderKey.
        var name = values[(int)key];
        // Relies on the order of ShaderKey: keys from VFTIntencity on are single numbers, earlier
        // ones are offsets inside a vector, X in Z and Y in W.
        if (key >= ShaderKey.VFTIntencity) material.SetFloat(name, value);
        else {
            var place = material.GetVector(name);
            bool isAcross = key is ShaderKey.MainTex_Offset_X or ShaderKey.MaskTex_Offset_X;
            material.SetVector(name, isAcross ? place with { Z = value } : place with { W = value });
        }
    }

    public static int FindShaderParamIdx(List<ShaderParam> list, ShaderKey key) {
        for (int i = 0; i < list.Count; i++) if (list[i].eShaderKey == key) return i;
        return -1;
    }

    // By key.
    static readonly ValueName[] values = [
        "",
        mainTexture,
        mainTexture,
        "_MaskTex_ST",
        "_MaskTex_ST",
        "_VTF_Intencity",
        m_iSectorAngle,
        m_iSectorInnerRadius,
        "_DissolveStrength",
    ];
}
