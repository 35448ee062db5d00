/*
 * Runs a BakedParticlePlayer, either the stored one or that of the last child, through the life of
 * an effect layer. Most methods reach it through Player, which tries Init again while there is
 * none, so they work even if Init hasn't run yet. Colours, angle and shear go into the values of
 * the last child's renderer, while SetFanRing writes to the material from Changed().
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;

namespace Client.Stage;

/// <summary>Particles that were worked out beforehand: the player on its last child.</summary>
public sealed partial class RD_GfxLayer_Particle_Baked : RD_GfxLayerBase {
    /// <summary>Sets of colours, by number.</summary>
    [Stored] public bool m_bUseColorPreset, m_bUseOutlineColor;
    /// <summary>
    /// Both lists are indexed by the same number, but checked separately, so they may differ in
    /// length.
    /// </summary>
    [Stored] public List<Colour> m_kColorPool = [], m_kOutlineColorPool = [];
    [Stored] public BakedParticlePlayer? m_kBakedParticleSystem;

    /// <summary>
    /// Recorded in Init; speed changes multiply it and Deactive writes it back.
    /// </summary>
    float m_fSimulationSpeed;                           // as its maker set it
    /// <summary>
    /// Set only when a player was found. Until then each use of Player runs Init again, base.Init
    /// included.
    /// </summary>
    bool m_bIsInited;

    // The renderer of the last child, with values of its own over the shared material.
    Renderer? renderComp => field.Alive() ? field
        : field = Transform.ChildCount > 0 ? Transform.Child(Transform.ChildCount - 1).SceneObject.Get<MeshRenderer>() : null;

    BakedParticlePlayer? Player {
        get {
            // Once Init has succeeded it returns at once, so a player destroyed afterwards is not
            // looked for again and the result is null.
            if (!m_kBakedParticleSystem.Alive()) Init();
            return m_kBakedParticleSystem.Alive() ? m_kBakedParticleSystem : null;
        }
    }

    public override partial void Renew();

    public override void Init() {
        if (m_bIsInited) return;
        base.Init();
        // A stored player wins; the child is searched only without one.
        if (!m_kBakedParticleSystem.Alive() && Transform.ChildCount > 0)
            m_kBakedParticleSystem = Transform.Child(Transform.ChildCount - 1).SceneObject.Get<BakedParticlePlayer>();
        if (!m_kBakedParticleSystem.Alive()) {
            Log.Error("找不到烘焙的粒子系统", this);
            return;
        }
        m_fSimulationSpeed = m_kBakedParticleSystem.simulationSpeed;
        m_bIsInited = true;
    }

    public override void SetSimulationSpeed(float fSimulationSpeedMultiplier = 1) {
        // Player comes first on purpose: it may run Init, which records the speed that is then
        // multiplied. With 2 recorded, 0.5 gives 1 however often it is called.
        if (Player is { } player) player.SimulationSpeed = m_fSimulationSpeed * fSimulationSpeedMultiplier;
    }

    /// <summary>
    /// Uses the field and not Player, so stopping never starts a search for a player.
    /// </summary>
    public override void Stop() => m_kBakedParticleSystem?.Stop(false, 0);

    public override void Active(float fAnimationLength) {
        base.Active(fAnimationLength);
        m_fLastPlayTime = m_fStarTime;
        if (Player is not { } player) return;
        (player.isPlaying, player.isPaused, player.currentIndex) = (true, false, 0);        // it may be switched on only after this
        player.Replay(false);
    }

    public override void Deactive() {
        base.Deactive();
        if (Player is not { } player) return;
        // Written directly from the record, so no earlier multiplier survives into the next use.
        player.SimulationSpeed = m_fSimulationSpeed;
        (player.isPlaying, player.isPaused) = (false, false);       // also while it is switched off
        player.Stop(false, 0);
    }

    public override bool Simulate(float fTime, bool fromEditor) {
        if (Player is not { } player) return true;
        // Stored in the field, so later calls see the new end too.
        if (m_fEndTime <= 0) m_fEndTime = 1;
        float window = m_fEndTime - m_fStarTime;
        // Wraps time within the window: from 0 to 4, a time of 9 becomes 1. Without a positive
        // window the time is passed on unchanged.
        player.Simulate(window > 0 ? fTime % window : fTime, false, false);
        if (!fromEditor) player.Play(false);
        return true;
    }

    public override bool Play(float fDeltaTime, bool bAnimationEnd) {
        base.Play(fDeltaTime, bAnimationEnd);
        return true;
    }

    public override bool Pause(float fDeltaTime) {
        base.Pause(fDeltaTime);
        Player?.Pause(false);
        return true;
    }

    // ---- its look ----

    public override void ChangeAngle(float angle, bool isActiveSpecialMapping = false) {
        if (renderComp is not { } renderer) return;
        // The renderer's own value comes before the shared material's, so parts set earlier
        // survive; with neither, the rest is zero.
        var place = renderer.Values.Has(mainTexture) ? renderer.Values.GetVector(mainTexture) : renderer.Material?.GetVector(mainTexture) ?? default;
        renderer.Values.SetVector(mainTexture, place with { W = OffsetOf(angle, isActiveSpecialMapping) });
    }

    public override void SetFanRing(float outerRadius, float innerRadius, float angle) {
        // Unlike the colours, these two go into a material and not into the renderer's values.
        if (Changed() is not { } material) return;
        material.SetFloat(m_iSectorInnerRadius, InnerRadiusOf(outerRadius, innerRadius));
        material.SetFloat(m_iSectorAngle, angle);
    }

    public override void ChangeColor(Colour color) => renderComp?.Values.SetColour(m_Color, color);

    /// <summary>One of its sets of colours; a number that it doesn't have changes nothing.</summary>
    public void ChangeColor(int colorPresetIdx) {
        if (!m_bUseColorPreset || m_kColorPool.Count == 0 || renderComp is not { } renderer) return;
        // The unsigned comparison also turns away negative numbers, which become very large.
        if ((uint)colorPresetIdx < (uint)m_kColorPool.Count) renderer.Values.SetColour(m_Color, m_kColorPool[colorPresetIdx]);
        if (m_bUseOutlineColor && (uint)colorPresetIdx < (uint)m_kOutlineColorPool.Count)
            renderer.Values.SetColour(m_OutlineColor, m_kOutlineColorPool[colorPresetIdx]);
    }

    /// <summary>
    /// Reads in the order in which values take effect: the renderer's own colour, then the
    /// material's, then white.
    /// </summary>
    public override Colour GetColor() => renderComp is not { } renderer ? Colour.White
        : renderer.Values.Has(m_Color) ? renderer.Values.GetColour(m_Color)
        : renderer.Material?.GetColour(m_Color) ?? Colour.White;

    /// <summary>
    /// Writes 0 as well as 1, so the shear can be switched off again.
    /// </summary>
    public override void EnableShearMatrix(bool enable) => renderComp?.Values.SetInt(m_UseShear, enable ? 1 : 0);

    public override void ApplyShearMatrix(Matrix4 matrix) => renderComp?.Values.SetMatrix(m_ShearMatrix, matrix);
}
