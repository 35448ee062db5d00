using System.Numerics;
using Client.Base;
using Client.Content;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor;

namespace Client.Stage;

/// <summary>One part of an effect. It has a window of time, a renderer, and a copy of its material while something of it is changed.</summary>
public abstract partial class RD_GfxLayerBase : Component, IRenewed {
    const float ShortestWindow = 1e-4f;

    protected static readonly ValueName m_UseShear = "_Use_Shear", m_ShearMatrix = "_ShearMatrix";
    protected static readonly ValueName m_Color = "_BaseColor", m_OutlineColor = "_DissolveColor";
    protected static readonly ValueName m_iSectorInnerRadius = "_SectorInnerRadius", m_iSectorAngle = "_SectorAngle", mainTexture = "_MainTex_ST";

    // ---- what its template says ----

    [Stored] public GfxLevel m_eGfxLevel = GfxLevel.High;
    [Stored] public GfxShowgroup m_eGfxShowgroup;
    [Stored] public GfxBakeParticleGroup m_eGfxBakeParticleGroup;
    /// <summary>Seconds in the effect; when it plays, by the clock of effects.</summary>
    [Stored] public float m_fStarTime, m_fEndTime = 1;
    [Stored] public bool m_bLoop;
    [Stored] public int m_iMaxLoopCount;
    [Stored] public TrailRenderer? m_kTrailRenderer;
    [Stored] public Renderer? m_kRenderer;
    [Stored] public bool m_bForceFaceCamera, m_bUniformScale, m_bTranslateEnabled, m_bRotationEnabled, m_bScaleEnabled;
    [Stored] public Curve? m_kTranslateAnimCurve_PosX, m_kTranslateAnimCurve_PosY, m_kTranslateAnimCurve_PosZ;
    [Stored] public Curve? m_kRotAnimCurve_RotX, m_kRotAnimCurve_RotY, m_kRotAnimCurve_RotZ;
    [Stored] public Curve? m_kScaleAnimCurve_ScaleX, m_kScaleAnimCurve_ScaleY, m_kScaleAnimCurve_ScaleZ;

    // ---- its state ----

    /// <summary>The effect that it belongs to, for messages.</summary>
    public string m_kGfxName = "";
    public bool m_bIsActive;
    public int m_iLoopedCount;
    /// <summary>Where it is in its window, from 0 to 1.</summary>
    public float m_fPhase;
    public float m_fLifeTime, m_fInvLifeTime, m_fLastPlayTime;

    protected Vector3 m_kInitPos, m_kInitScale = Vector3.One;
    protected Quaternion m_kInitRot = Quaternion.Identity;
    protected bool bNeedUpdate;
    [Kept("found once, on its renderer")] Material? m_kSharedMaterial;
    [Kept("it goes with the change of the material")] Material? m_kCustomMat;
    int m_iOldSortingOrder;
    float? length;

    protected static float Now => UT_TimeManager.Instance?.m_fProcessTime ?? 0;

    /// <summary>Its own copy of the material, while something of it is changed.</summary>
    public Material? kCustomMat => m_kCustomMat.Alive() ? m_kCustomMat : null;

    public Renderer? RenderComp => m_kRenderer.Alive() ? m_kRenderer : null;

    /// <summary>Makes the copy of the material, or drops it.</summary>
    public bool bMaterialChanged {
        get;
        set {
            field = value;
            if (RenderComp is not { } renderer) return;
            if (value && !m_kCustomMat.Alive() && m_kSharedMaterial.Alive()) {
                renderer.Material = m_kCustomMat = m_kSharedMaterial.Copy();
                m_iOldSortingOrder = renderer.SortingOrder;
                renderer.SortingOrder %= 500;
            } else if (!value && m_kCustomMat.Alive()) {
                renderer.Material = m_kSharedMaterial;
                renderer.SortingOrder = m_iOldSortingOrder;
                m_kCustomMat.DestroyNow();
                m_kCustomMat = null;
            }
        }
    }

    /// <summary>Seconds of its window as its maker wrote it.</summary>
    internal float Length => length ??= m_fEndTime - m_fStarTime;

    public virtual partial void Renew();

    // ---- what its effect tells it ----

    public virtual void Init() {
        m_fLifeTime = Length;
        if (m_kTrailRenderer.Alive()) m_kTrailRenderer.Enabled = false;
        if (!(m_fLifeTime >= ShortestWindow)) {
            GS_Debug.LogError("特效: {0}  Layer: {1} 时间配置错误", m_kGfxName, Name);
            return;
        }
        m_fInvLifeTime = 1 / m_fLifeTime;
        (m_kInitPos, m_kInitRot, m_kInitScale) = (Transform.LocalPosition, Transform.LocalRotation, Transform.LocalScale);
        bNeedUpdate = m_bForceFaceCamera || m_bTranslateEnabled || m_bRotationEnabled || m_bScaleEnabled;
    }

    public virtual bool GetNeedUpdate() => bNeedUpdate;

    /// <summary>Its window begins now.</summary>
    public virtual void Active(float fAnimationLength) {
        (m_fPhase, m_iLoopedCount, m_bIsActive, m_fLastPlayTime) = (0, 0, true, 0);
        m_fStarTime = Now;
        m_fEndTime = m_fStarTime + m_fLifeTime;
        if (m_bLoop) m_iMaxLoopCount = int.MaxValue;
        if (RenderComp is { } renderer) renderer.Enabled = true;
        if (m_kTrailRenderer.Alive()) m_kTrailRenderer.Enabled = true;
    }

    public virtual void Deactive() {
        if (!m_bIsActive) return;
        m_bIsActive = false;
        if (bNeedUpdate) {
            Transform.SetLocalPose(m_kInitPos, m_kInitRot);
            Transform.LocalScale = m_kInitScale;
        }
        bMaterialChanged = false;
        if (RenderComp is { } renderer) renderer.Enabled = false;
        if (m_kTrailRenderer.Alive()) m_kTrailRenderer.Enabled = false;
    }

    /// <summary>For layers whose window is that of what they play.</summary>
    protected void SetWindow(float start, float end) => (m_fStarTime, m_fEndTime, length) = (start, end, end - start);

    /// <summary>Its object has jumped.</summary>
    public virtual void PrepareTrailEff() { if (m_kTrailRenderer.Alive()) m_kTrailRenderer.Clear(); }

    /// <summary>A step, by the clock of effects. False: its window is over.</summary>
    public virtual bool Play(float fDeltaTime, bool bAnimationEnd) {
        if (bNeedUpdate) m_fLastPlayTime = fDeltaTime;
        return false;
    }

    /// <summary>Moves its window by the time that has passed since the last step.</summary>
    public virtual bool Pause(float fDeltaTime) {
        m_fStarTime += fDeltaTime - m_fLastPlayTime;
        m_fEndTime = m_fStarTime + m_fLifeTime;
        m_fLastPlayTime = fDeltaTime;
        return true;
    }

    public virtual void SetVisible(bool bVisible) => SceneObject.Active = bVisible;
    public virtual void SnapShot(float fSnapTime) { }
    public virtual void Stop() { }
    public virtual bool Simulate(float fTime, bool fromEditor) => false;
    public virtual void ChangeColor(Colour color) { }
    public virtual Colour GetColor() => Colour.White;
    public virtual void ChangeAngle(float angle, bool isActiveSpecialMapping = false) { }
    public virtual void SetFanRing(float outerRadius, float innerRadius, float angle) { }
    public virtual void EnableShearMatrix(bool enable) { }
    public virtual void ApplyShearMatrix(Matrix4 matrix) { }
    public virtual void SetSimulationSpeed(float fSimulationSpeedMultiplier) { }
    public virtual void Reset() { }

    protected override void OnCreated() {
        m_kRenderer ??= SceneObject.GetBelow<Renderer>(true);
        m_kSharedMaterial = m_kRenderer?.Material;
        if (!m_kSharedMaterial.Alive()) m_kRenderer = null;
    }

    protected override void OnDestroyed() => m_kCustomMat.DestroyNow();

    // ---- for its kinds ----

    /// <summary>The copy of the material, made now; none without a renderer.</summary>
    internal Material? Changed() {
        if (RenderComp == null) return null;
        bMaterialChanged = true;
        return kCustomMat;
    }

    /// <summary>Where the textures of a round effect begin, so that it is open by an angle.</summary>
    protected static float OffsetOf(float angle, bool isSpecial) => (isSpecial ? 4 : 2) * (angle % 360 / 360 - 1);

    protected static float InnerRadiusOf(float outer, float inner) => inner / (outer == 0 ? 1 : outer) * 0.5f;

    /// <summary>Moves its phase on. False before its window and after the last one.</summary>
    protected bool _udpatePlayTime(float fDeltaTime) {
        m_fPhase = (fDeltaTime - m_fStarTime) * m_fInvLifeTime - m_iLoopedCount;
        if (m_fPhase < 0) {
            m_fPhase = 0;
            return false;
        }
        if (m_fPhase <= 1) return true;
        bool repeats = m_bLoop && m_iLoopedCount < m_iMaxLoopCount;
        m_fPhase = repeats ? 0 : 1;
        if (repeats) m_iLoopedCount++;
        return repeats;
    }

    protected void _updateTranslate() {
        if (m_bTranslateEnabled)
            Transform.LocalPosition = m_kInitPos + new Vector3(At(m_kTranslateAnimCurve_PosX), At(m_kTranslateAnimCurve_PosY), At(m_kTranslateAnimCurve_PosZ));
    }

    protected void _updateRotate() {
        if (!m_bRotationEnabled) return;
        if (!m_bForceFaceCamera)
            Transform.LocalRotation = Quaternion.Euler(At(m_kRotAnimCurve_RotX), At(m_kRotAnimCurve_RotY), At(m_kRotAnimCurve_RotZ)) * m_kInitRot;
        else if (Counts(m_kRotAnimCurve_RotY)) Transform.LocalRotation *= Quaternion.About(Vector3.UnitY, At(m_kRotAnimCurve_RotY));
    }

    protected void _updateScale() {
        if (!m_bScaleEnabled || m_bUniformScale && !Counts(m_kScaleAnimCurve_ScaleX)) return;
        var scale = m_bUniformScale
            ? new Vector3(At(m_kScaleAnimCurve_ScaleX))
            : new(At(m_kScaleAnimCurve_ScaleX, 1), At(m_kScaleAnimCurve_ScaleY, 1), At(m_kScaleAnimCurve_ScaleZ, 1));
        Transform.LocalScale = m_kInitScale * scale;
    }

    protected virtual void _faceCamera() {
        if (!RD_Utils.cameraTrans.Alive()) return;
        var way = (RD_Utils.cameraPosition - Transform.Position) with { Y = 0 };
        if (way.Length() > 1e-5f) Transform.Forward = way.Normalized();
    }

    static bool Counts(Curve? curve) => curve is { Keys.Count: > 1 };

    float At(Curve? curve, float without = 0) => Counts(curve) ? curve!.At(m_fPhase) : without;
}
