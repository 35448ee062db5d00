/*
 * Carries an effect through its states of inactive, active and paused, and does its work of each
 * frame. Active registers it with RD_GfxManager and goes on to ActiveRenderer, which starts the
 * layers; Deactive undoes both. OnLateUpdate advances the time, moves and scales the effect, steps
 * the layers and, near the end of its lifetime, starts the following effect by ShowDeactiveGfx. A
 * pooled effect begins and ends with OnGetFromPool and OnReleaseToPool, one that runs itself in a
 * scene with OnEnabled and OnDisabled. Two flags, for the user and for the budget, hide it without
 * ending it.
 */
using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using GlobalEvent;
using ZkQS.Render;

namespace Client.Stage;

// How an effect begins, goes on and ends.
public sealed partial class RD_Gfx {
    static readonly ValueName _ScalRange = "_ScalRange";

    static float Now => UT_TimeManager.Instance?.m_fProcessTime ?? 0;

    /// <summary>Makes its layers ready.</summary>
    public void Init() {
        Prepare();
        // Gathered from the layers: if none needs stepping, StepLayers can leave out Play.
        bNeedUpdateLayer = false;
        foreach (var layer in m_kGfxLayers) {
            if (!layer.Alive()) continue;
            if (layer.m_kGfxName.Length == 0) layer.m_kGfxName = Name;
            layer.Init();
            bNeedUpdateLayer |= layer.GetNeedUpdate();
            UpdateGfxLevel(layer);
        }
        (m_fPlaySpeed, m_bOnlyFollowPos) = (1, false);
    }

    /// <summary>Takes the level of one layer into its own.</summary>
    public void UpdateGfxLevel(RD_GfxLayerBase layer) {
        // The level only rises, and 3 ends the search. Own level 1 and a layer of value 5 give
        // max(1, 2) = 2.
        if (m_iGfxLevel == 3) return;
        int level = (int)layer.m_eGfxLevel;
        m_iGfxLevel = Math.Max(m_iGfxLevel, level switch { 4 => 1, 5 => 2, 10 => 3, _ => level });
    }

    /// <summary>Begins it. One that was paused begins anew, and still ends when it was to end.</summary>
    public void Active(bool bAutoDestory = false) {
        if (m_eGfxState == GfxState.GS_ACTIVE) return;
        (m_bHasPlayedEndEff, m_bAnimControlNodePlay) = (false, false);
        if (!RD_GfxManager.Instance.IsRegistered(this)) RD_GfxManager.Instance.RegisterGfx(this, false, 0, 1);
        ActiveRenderer();
    }

    /// <summary>Ends it, and gives it back to its pool.</summary>
    public void Deactive() {
        if (m_eGfxState == GfxState.GS_INACTIVE) return;
        // Handles count from 1; the -1 afterwards keeps it from being unregistered twice.
        if (gfxHandleId >= 1) {
            RD_GfxManager.Instance.UnRegisterGfx(gfxHandleId, false);
            gfxHandleId = -1;
        }
        DeactiveRenderer();
    }

    public void ActiveRenderer() {
        Prepare();
        // Left out at later starts, as hasStarted is set just below; GetDuration reads the same
        // flag.
        if (!hasStarted) FindOutWhatItReads();
        (m_eGfxState, hasStarted) = (GfxState.GS_ACTIVE, true);
        // Both set to now, so that the first OnLateUpdate doesn't count the time it lay idle.
        m_fLastUpdateTime = m_fStartTime = Now;
        if (m_kGfxLayers.Count == 0 && Transform.ChildCount > 0) Log.Error($"有效特效节点数为0，请检查资源配置并重新Serialize保存:  {Name}", this);
        foreach (var layer in m_kGfxLayers) {
            if (!layer.Alive()) continue;
            // Animators get the speed here; SetSimulateSpeed passes a later change to particle
            // layers alone.
            if (layer is RD_GfxLayer_Particle or RD_GfxLayer_Particle_Baked or RD_GfxLayer_Animator) layer.SetSimulationSpeed(m_fSimulationSpeedMultiplier);
            layer.Active(0);
        }
        ChangeColorPreset(m_iDefualtColorPreset);
        ActiveNormalLayer(true);
        NeedPicture(true);
    }

    public void DeactiveRenderer() {
        if (m_eGfxState == GfxState.GS_INACTIVE) return;
        // Comes first, because EndGfx copies m_fEndGfxAngle, which is reset below. If OnLateUpdate
        // has already begun the following effect, this does nothing.
        ShowDeactiveGfx();
        SetAllDynamicActiveNode(false);
        ReleaseAttachedGfxs();
        (m_eGfxState, m_bBossIndicator, m_bKeepFacingTarget, m_bHasDelay, m_bAnimControlNodePlay) = (GfxState.GS_INACTIVE, false, false, false, false);
        (m_fProcessTime, m_fLastUpdateTime, m_fUpdateDeltaTime, m_fSimulationSpeedMultiplier, m_fEndGfxAngle, m_fEndGfxVexIntencity) = (0, 0, 0, 1, 0, 0);
        foreach (var layer in m_kGfxLayers) if (layer.Alive() && layer.m_bIsActive) layer.Deactive();
        NeedPicture(false);
    }

    /// <summary>Holds it as it is; its lifetime goes on.</summary>
    public void Pause() {
        m_eGfxState = GfxState.GS_PAUSE;
        foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.Pause(m_fLastUpdateTime);
    }

    /// <summary>Its layers begin anew.</summary>
    public void Refresh() {
        // m_fStartTime stays, so the lifetime isn't counted anew.
        m_eGfxState = GfxState.GS_ACTIVE;
        foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.Active(0);
    }

    public void Simulate(float nowProgress, bool fromEditor = false) {
        m_fProcessTime = nowProgress;
        foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.Simulate(nowProgress, fromEditor);
    }

    /// <summary>A moment by the part of each layer's time that has passed.</summary>
    public void Sample(float nowProgress) {
        // A layer that starts at 1, has an inverse lifetime of 0.5 (2 seconds) and 3 loops behind
        // it is played at 1 + 3.5 / 0.5 = 8 for progress 0.5. Those with an inverse of 0 are left
        // out, as it is the divisor.
        foreach (var layer in m_kGfxLayers)
            if (layer.Alive() && layer.m_fInvLifeTime > 0)
                layer.Play(layer.m_fStarTime + (layer.m_iLoopedCount + nowProgress) / layer.m_fInvLifeTime, false);
    }

    /// <summary>Seconds: from the first layer's beginning to the last one's end, or that of the longest layer once they begin together.</summary>
    public float GetDuration() {
        Prepare();
        float first = float.MaxValue, last = float.MinValue, longest = 0;
        foreach (var layer in m_kGfxLayers) {
            if (!layer.Alive()) continue;
            (first, last, longest) = (Math.Min(first, layer.m_fStarTime), Math.Max(last, layer.m_fEndTime), Math.Max(longest, layer.Length));
        }
        // Layers from 0 to 2 and from 1 to 4 give 4 before the first start, and afterwards the
        // greatest Length. Without layers the difference is below zero, and the result 0.
        return hasStarted ? longest : Math.Max(0, last - first);
    }

    /// <summary>How fast its particles move, and its lifetime passes.</summary>
    public void SetSimulateSpeed(float speed) {
        if (UT_Math.Approximately(speed, m_fSimulationSpeedMultiplier)) return;
        m_fSimulationSpeedMultiplier = speed;
        foreach (var layer in m_kGfxLayers) if (layer.Alive() && layer is (RD_GfxLayer_Particle or RD_GfxLayer_Particle_Baked)) layer.SetSimulationSpeed(speed);
    }

    /// <summary>Who caused it. That of the player herself always stays.</summary>
    public void SetCasterTag(GfxCasterTag caster) {
        gfxCasterTag = caster;
        if (caster != GfxCasterTag.Self) return;
        gfxImportance = GfxImportance.NeverDowngrade;
        HideForBudget(false);                           // it came before anybody knew whose it is
    }

    /// <summary>From now on; 0: without an end.</summary>
    internal void LiveFor(float seconds) => (m_fTotalLiftTime, livesFrom) = (seconds, Now);

    // ---- each frame ----

    /// <summary>By the clock of effects.</summary>
    public void OnLateUpdate(float fCurrentTime) {
        if (m_eGfxState != GfxState.GS_ACTIVE) return;
        // Needs the old m_fLastUpdateTime, so it comes before the next line. From 10 to 10.1 at
        // speed 2 the step is 0.2, while m_fProcessTime counts plain seconds.
        m_fUpdateDeltaTime = (fCurrentTime - m_fLastUpdateTime) * m_fPlaySpeed;
        (m_fLastUpdateTime, m_fProcessTime) = (fCurrentTime, fCurrentTime - m_fStartTime);
        if (m_bBossIndicator) GrowIndicator();
        FollowTarget();
        FaceTarget();
        if (m_bAnimControlNodePos && m_bAnimControlNodePlay) MoveAnimNode();
        // Counts from the start or from LiveFor, whichever was later: started at 5 and given 3
        // seconds at 7, it has lived 2 at 9.
        float lived = fCurrentTime - Math.Max(m_fStartTime, livesFrom);
        // With 3 seconds and an m_fDeactiveTime of 0.5, the following effect begins after 2.5. The
        // effect itself isn't ended here.
        if (m_fTotalLiftTime > 0 && !m_bHasPlayedEndEff && lived > m_fTotalLiftTimeAfterSpeed - m_fDeactiveTime) ShowDeactiveGfx();
        if (m_bStartScale) Grow();
        StepLayers();
        FadeWithDistance();
    }

    void GrowIndicator() {
        if (!m_kInner.Alive()) m_kInner = Transform.Find("SkillPointTimerMesh") is { } inner ? OwnMaterialOf(inner.SceneObject.Get<MeshRenderer>()) : null;
        // Runs from 0 to 0.5 over the lifetime: 1 second of 4 gives 0.125. Without a lifetime it
        // stays 0.
        if (m_kInner.Alive()) m_kInner.SetFloat(_ScalRange, m_fTotalLiftTime > 0 ? Math.Clamp(m_fProcessTime / m_fTotalLiftTime * 0.5f, 0, 0.5f) : 0);
    }

    void Grow() {
        // 0.5 of 2 seconds gives a part of 0.25. Without a total time it is 1 at once, which sets
        // the curve's end value and stops the growing.
        float part = m_fTotalScaleTime > 0 ? Math.Min(m_fScaleTime / m_fTotalScaleTime, 1) : 1;
        if (m_kScaleCurve != null) Transform.LocalScale = m_kScaleCurve.At(part) * m_kBindScale;
        m_bStartScale = m_kScaleCurve != null && part < 1;
        m_fScaleTime += m_fUpdateDeltaTime;
    }

    void StepLayers() {
        bool leans = false;
        if (m_lOwnerUuid >= 1) {
            var owner = RD_Utils.GetUnitInfo(m_lOwnerUuid);
            (leans, m_kOwnerShearMatrix) = (owner.bEnableShear, owner.kShearMatrix);
        }
        if (!bNeedUpdateLayer && !leans) return;
        for (int i = 0; i < m_kGfxLayers.Count; i++) {
            var layer = m_kGfxLayers[i];
            if (!layer.Alive()) continue;
            if (bNeedUpdateLayer) layer.Play(m_fLastUpdateTime, false);
            if (leans) layer.ApplyShearMatrix(m_kOwnerShearMatrix);
        }
    }

    void FadeWithDistance() {
        if (!m_bEnableDistanceFade || m_kDistanceFadeCurve is not { Keys.Count: > 0 } curve || RD_Utils.GetLocalPlayerTrans() is not { } player) return;
        // A distance of 10 with a maximum of 40 gives 0.25. A maximum near zero can't serve as a
        // divisor, so the share is then 0, the near end of the curve.
        float far = m_fDistanceFadeMaxDist > 1e-4f ? Math.Clamp(Vector3.Distance(player.Position, Transform.Position) / m_fDistanceFadeMaxDist, 0, 1) : 0;
        float alpha = curve.At(far);
        foreach (var layer in m_kGfxLayers) {
            if (!layer.Alive() || layer is not (RD_GfxLayer_Particle or RD_GfxLayer_Particle_Baked)) continue;
            var colour = layer.GetColor();
            // Skips layers whose alpha is already within 0.002.
            if (MathF.Abs(colour.A - alpha) > 0.002f) layer.ChangeColor(colour with { A = alpha });
        }
    }

    // ---- the effect that follows ----

    /// <summary>Begins the effect that follows this one, once.</summary>
    public void ShowDeactiveGfx() {
        // Reached both near the end of the lifetime and on ending; Active clears the flag for the
        // next run.
        if (m_bHasPlayedEndEff) return;
        m_bHasPlayedEndEff = true;
        if (string.IsNullOrEmpty(m_kDeactiveGfxName)) return;
        if (m_fTotalLiftTime <= 0) m_fTotalLiftTime = Endless;
        var end = new EndGfx(this);                     // it comes frames later, when this one may serve somebody else
        RD_Utils.AllocGfx(m_kDeactiveGfxName, end.Begin, m_iGfxLevel);
    }

    /// <summary>
    /// Keeps what the following effect needs from this one as plain values. Only parent and
    /// followed are references that can die before Begin runs, which is why Begin asks whether they
    /// are alive.
    /// </summary>
    sealed class EndGfx {
        readonly Vector3 position, scale, localPosition, localScale, lineStart, lineEnd;
        readonly Quaternion rotation, localRotation;
        readonly Transform? parent, followed;
        readonly float angle, duration;
        readonly int preset;
        readonly bool hangsThere, keepsRotation, hasLine;

        public EndGfx(RD_Gfx from) {
            var place = from.Transform;
            (position, rotation, scale) = (place.Position, place.Rotation, place.WorldScale);
            (localPosition, localRotation, localScale) = (place.LocalPosition, place.LocalRotation, place.LocalScale);
            (hangsThere, keepsRotation, hasLine) = (from.m_bUseParentTransform, from.m_bKeepRotation, from.m_bEndWithLineGfx);
            (parent, followed) = (place.Parent, from.m_bOnlyFollowPos ? from.m_kFollowTarge : null);
            (angle, duration, preset) = (from.m_fEndGfxAngle, from.m_fEndGfxDuration, from.m_iCurColorPreset);
            if (hasLine) from.GetLineStartEndHelper(ref lineStart, ref lineEnd);
        }

        public void Begin(RD_Gfx? gfx, long handle) {
            if (gfx == null) return;
            if (angle > 0) gfx.ChangeAngle(angle, false);
            if (hangsThere && followed.Alive()) gfx.OnlyFollowPos(followed, Vector3.Zero);
            else if (hangsThere && parent.Alive()) {
                gfx.Transform.SetParent(parent);
                gfx.Transform.SetLocalPose(localPosition, localRotation);
            }
            gfx.m_fPlaySpeed = 1;
            gfx.ChangeColorPreset(preset);
            // Set after the parent, so the world position wins over the local one just given; the
            // local rotation stays unless keepsRotation.
            gfx.Transform.Position = position;
            // The local scale fits only below the same parent; otherwise the world scale is used.
            gfx.Transform.LocalScale = hangsThere && parent.Alive() && followed == null ? localScale : scale;
            if (keepsRotation) gfx.Transform.Rotation = rotation;
            if (hasLine) gfx.SetLineStartEndHelper(lineStart, lineEnd);
            RD_GfxManager.Instance.RegisterGfx(gfx, true, duration > 0 ? duration : gfx.GetDuration(), 1);
        }
    }

    // ---- its pool, and its scene ----

    /// <summary>Its pool hands it out: it begins at once, and has no end until somebody gives it one.</summary>
    public void OnGetFromPool() {
        // Set before the object is switched on: OnEnabled asks RunsItself, and could otherwise
        // begin it as one that stands in a scene.
        isPooled = true;
        Prepare();
        RD_GfxManager.Instance.Forget(this);            // somebody may have begun it while it lay idle
        // Active returns at once for one that still counts as active.
        m_eGfxState = GfxState.GS_INACTIVE;
        if (!SceneObject.Active) SceneObject.Active = true;
        foreach (var layer in m_kGfxLayers) if (layer.Alive()) layer.Reset();
        Init();
        Active();
        RequestPostEffect(true);
    }

    /// <summary>Its pool takes it back.</summary>
    public void OnReleaseToPool() {
        if (!this.Alive()) return;
        // Asked for here as well, since DeactiveRenderer returns early when the effect is already
        // inactive.
        ReleaseAttachedGfxs();
        RD_GfxManager.Instance.Forget(this);
        DeactiveRenderer();
        RequestPostEffect(false);
        m_kResHandle = 0;
        SceneObject.Active = false;
    }

    void RequestPostEffect(bool isEnable) {
        // Each request is matched by one release: a repeated call with the same value changes no
        // count.
        if (m_kPostEffectType == PostEffectType.None || hasPostEffect == isEnable) return;
        // Without an argument hasPostEffect stays as it was, so a later call can try again.
        if (GlobalEventManager.GetReuseArg(RD_RenderSetting.PostEffectRequestEventID) is not { } arg) return;
        hasPostEffect = isEnable;
        RD_GfxManager.Instance.CountPostEffect(m_kPostEffectType, isEnable);
        arg.Init((int)m_kPostEffectType, isEnable);
        GlobalEventManager.DispatchEvent(arg);
    }

    // One that stands in a scene begins and ends with it. Hidden ones only wait.
    bool RunsItself => m_bEnableDistanceFade && !isPooled && !gfxIsHidden && !isHiddenByUser;

    protected override void OnEnabled() {
        if (IsDecal || m_eGfxState == GfxState.GS_ACTIVE) NeedPicture(true);
        if (!RunsItself || m_eGfxState != GfxState.GS_INACTIVE) return;
        Init();
        Active();
    }

    protected override void OnDisabled() {
        NeedPicture(false);
        // Hiding sets its flag first, so RunsItself is false here and a hidden effect isn't ended.
        if (RunsItself && m_eGfxState == GfxState.GS_ACTIVE) Deactive();
    }

    protected override void OnDestroyed() {
        RequestPostEffect(false);                       // it may go with its owner, and never come back to its pool
        RD_GfxManager.Instance.Lose(this);
    }

    // ---- hidden by somebody, or for want of room ----

    internal void HideForUser(bool hide) {
        isHiddenByUser = hide;
        ShowUnlessHidden();
    }

    internal void HideForBudget(bool hide) {
        if (gfxIsHidden == hide) return;
        gfxIsHidden = hide;
        if (this.Alive()) ShowUnlessHidden();
    }

    void ShowUnlessHidden() {
        // Both must agree: if the user and the budget hide it, lifting one of the two leaves it
        // hidden.
        bool isShown = !gfxIsHidden && !isHiddenByUser;
        if (SceneObject.Active == isShown) return;
        SceneObject.Active = isShown;
        // Emitters begin by themselves, or don't, as their maker wants it when a scene begins.
        if (isShown && m_eGfxState != GfxState.GS_INACTIVE)
            foreach (var layer in m_kGfxLayers) if (layer.Alive() && layer is RD_GfxLayer_Particle particles) particles.GoOn(m_eGfxState == GfxState.GS_PAUSE);
    }
}
