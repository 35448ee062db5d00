/*
 * Sets an animator to a place in its state at each step, worked out from the clock of effects, and
 * runs a particle emitter beside it. Init finds both and fixes the window once, Active begins at
 * 0, and Play moves the place on. Pause stops the animator and shifts the window. The speed of the
 * animator is put together in UpdateAnimatorSpeed from the pause, the simulation multiplier and
 * the play speed.
 */
using Engine;
using Engine.Effects;
using Engine.Maths;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Objects that an animator moves by the clock of the effect, with particles if there are any.</summary>
public sealed partial class RD_GfxLayer_Animator : RD_GfxLayerBase {
    [Stored] public Animator? m_kAnimator;
    [Stored] public ParticleEmitter? m_kParticleSystem;
    /// <summary>What it plays; empty: nothing.</summary>
    [Stored] public string m_kStateName = "";
    /// <summary>Seconds.</summary>
    [Stored] public float m_fAnimLen;

    float m_fSimulationSpeed = 1, fSimulationSpeedMultiplier = 1, m_fPassTime;
    int m_iStateHash;                                   // 0: none
    bool m_bIsInited, isPaused;

    public float fPlaySpeed { get; private set; } = 1;

    public override partial void Renew();

    public override void Init() {
        // A later run would read the emitter's speed after SetSimulationSpeed has changed it, and
        // take that for its own.
        if (m_bIsInited) return;
        m_bIsInited = true;
        m_kAnimator ??= SceneObject.GetBelow<Animator>(true);
        m_kParticleSystem ??= SceneObject.Get<ParticleEmitter>();
        m_iStateHash = m_kStateName.Length > 0 ? Animator.IdOf(m_kStateName) : 0;
        (fSimulationSpeedMultiplier, m_fSimulationSpeed) = (1, m_kParticleSystem?.Speed ?? 1);
        m_fPassTime = 0;
        // Must come before base.Init, which takes the lifetime from the length set here.
        SetWindow(0, m_fAnimLen);
        base.Init();
    }

    public override void Active(float fAnimationLength) {
        (m_fPassTime, isPaused) = (0, false);
        UpdateAnimatorSpeed();
        base.Active(fAnimationLength);
        // base.Active has just set this to 0. With the start at 100 and a pause at 100.5 before
        // any step, the window moves by 0.5 and not by 100.5.
        m_fLastPlayTime = m_fStarTime;
        Show(0);
        if (!m_kParticleSystem.Alive()) return;
        m_kParticleSystem.Stop(false, true);
        m_kParticleSystem.Play(false);
    }

    public override void Deactive() {
        base.Deactive();
        if (!m_kParticleSystem.Alive()) return;
        // Gives the emitter back the speed that Init found, without the multiplier.
        m_kParticleSystem.Speed = m_fSimulationSpeed;
        m_kParticleSystem.Stop(false);
    }

    public override bool GetNeedUpdate() => m_iStateHash != 0;

    /// <summary>One without a length stays at its beginning.</summary>
    public override bool Play(float fDeltaTime, bool bAnimationEnd) {
        // With a start at 100 and a length of 2, a step at 101 shows 0.5 and one at 103 shows 1.5;
        // nothing is cut off at 1 here.
        Show(m_fAnimLen > 0 ? (fDeltaTime - m_fStarTime) / m_fAnimLen : 0);
        return base.Play(fDeltaTime, bAnimationEnd);
    }

    public override bool Pause(float fDeltaTime) {
        if (m_fPassTime <= 0) m_fPassTime = Now - m_fStarTime;
        isPaused = true;
        UpdateAnimatorSpeed();
        return base.Pause(fDeltaTime);
    }

    public override bool Simulate(float fTime, bool fromEditor) {
        // An earlier start puts the next step further on: with a length of 2, an fTime of 0.5 adds
        // a quarter.
        m_fStarTime -= fTime;
        return true;
    }

    /// <summary>Below 0 it stands still.</summary>
    public override void SetSimulationSpeed(float fSimulationSpeedMultiplier = 1) {
        this.fSimulationSpeedMultiplier = Math.Max(fSimulationSpeedMultiplier, 0);
        UpdateAnimatorSpeed();
        if (m_kParticleSystem.Alive()) m_kParticleSystem.Speed = m_fSimulationSpeed * this.fSimulationSpeedMultiplier;
    }

    public void SetAnimatorSpeed(float speed) {
        fPlaySpeed = speed;
        UpdateAnimatorSpeed();
    }

    public float GetAnimatorSpeed() => fPlaySpeed;

    public void UpdateAnimatorSpeed() { if (m_kAnimator.Alive()) m_kAnimator.Speed = isPaused ? 0 : fSimulationSpeedMultiplier * fPlaySpeed; }

    public override void EnableShearMatrix(bool enable) { if (enable) Changed()?.SetInt(m_UseShear, 1); }

    /// <summary>
    /// Does nothing until the material has its own copy, which EnableShearMatrix(true) makes.
    /// </summary>
    public override void ApplyShearMatrix(Matrix4 matrix) => kCustomMat?.SetMatrix(m_ShearMatrix, matrix);

    void Show(float at) { if (m_iStateHash != 0 && m_kAnimator.Alive() && m_kAnimator.EnabledInTree) m_kAnimator.Play(m_iStateHash, -1, at); }
}
