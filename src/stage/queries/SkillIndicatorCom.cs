using System.Numerics;
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Inputs;
using Engine.Maths;
using Engine.Scenes;
using ZkQS;

namespace Client.Stage;

/// <summary>
/// Shows on the ground where something will land, or reach: a circle, a rectangle, a fan or a ring. It stays with somebody or goes
/// where the player aims, and is as high as the ground below it is uneven.
/// </summary>
public sealed partial class SkillIndicatorCom : Component, IRenewed {
    /// <summary>What it shows.</summary>
    public enum m_SelectorType { Lock, FixCircle, FixRect, Fan, Arrow, Rect360, DragRect, DragCircle, Ring, DragDpad }

    /// <summary>Where it is.</summary>
    public enum FollowMode {
        FollowUnit,
        /// <summary>Where the player aims.</summary>
        FollowInput,
        FollowUnitWithInputDir
    }

    /// <summary>Its part among those that are shown together.</summary>
    public enum GfxRole { Bg, Info, LockArrow, LockArrowIn }

    const float m_fOffsetY_QS = 0.5f, HALF_SQRT2 = 0.707f;
    static readonly Colour s_kNormalColor = new(0.064f, 1.208f, 2.034f), s_kCancelColor = new(2.639f, 0.145f, 0.114f);

    /// <summary>Fingers lead, not the mouse; the input of the game sets it.</summary>
    internal static Func<bool>? IsTouchMode;
    /// <summary>The height at which one walks at a place; none where nobody can.</summary>
    internal static Func<Vector3, float?>? WalkHeight;

    /// <summary>Shown while the player is about to call it off, and else. One may lack all of them.</summary>
    [Stored] public SceneObject? m_kRedRoot, m_kRedCenterRoot, m_kBlueRoot, m_kBlueCenterRoot;

    RD_Gfx? m_kGfx;
    Transform? m_kFollowTarget;
    Vector3 m_kSkillOffset, m_kIndicatorSize;
    float m_fCastingRadius, m_fCachedSizeY;
    m_SelectorType m_iIndicatorType;
    int m_iDefaultLayer = -1, ownLayer = -1;
    bool m_bIsPCMode, m_bIsActive, m_bIsDragging, m_bLockOnGround, m_bIsCancel;
    FollowMode m_eFollowMode;
    GfxRole m_eGfxRole;
    Vector2 m_kDpadDir;
    Colour m_kLastColor;
    Vector3 m_kSelfPos, m_kMouseWorld, m_kRealDir;
    bool hasAimed;                                      // the mouse has been over the ground, or an initial target was given
    Vector3? m_kTargetPos;                              // where the last drag led; it stays there when that ends

    protected override void OnCreated() {
        m_kGfx = SceneObject.Get<RD_Gfx>();
        ownLayer = SceneObject.Layer;
        Begin();
    }

    /// <summary>Its effect has lost its colour, and the next player may aim otherwise.</summary>
    void IRenewed.Renew() {
        Reset();
        Begin();
    }

    void Begin() => (m_iDefaultLayer, m_bIsPCMode) = (ownLayer, !IsTouchMode.Ask(false));

    /// <summary>Begins to aim. An initial target only counts where the indicator goes after the input.</summary>
    public void Init(
        Transform followTarget, Vector3 skillOffset, float castingRadius, Vector3 indicatorSize,
        int indicatorType, int passBlock, GfxRole gfxRole, bool lockOnGround, Vector3 initialTargetPos) {
        (m_kFollowTarget, m_kSkillOffset, m_fCastingRadius, m_kIndicatorSize) = (followTarget, skillOffset, castingRadius, indicatorSize);
        (m_iIndicatorType, m_eGfxRole, m_bLockOnGround) = ((m_SelectorType)indicatorType, gfxRole, lockOnGround);
        (m_fCachedSizeY, m_bIsCancel, m_bIsActive, m_kDpadDir, m_kRealDir) = (0, false, true, default, default);
        m_eFollowMode = _ResolveFollowMode(gfxRole, m_iIndicatorType, m_bIsPCMode);
        m_bIsDragging = m_eFollowMode == FollowMode.FollowInput && !Calc.Same(initialTargetPos, Vector3.Zero);
        (m_kMouseWorld, m_kTargetPos, hasAimed) = (m_bIsDragging ? initialTargetPos : Vector3.Zero, null, m_bIsDragging);
        Show();
        Follow();
        _ApplyScale();
        _RefreshColor();
    }

    public void Show() { if (m_kGfx.Alive()) m_kGfx.SetVisible(true, m_iDefaultLayer); }

    public void Hide() { if (m_kGfx.Alive()) m_kGfx.SetVisible(false, m_iDefaultLayer); }

    public void SetCastingRadius(float radius) => m_fCastingRadius = radius;

    /// <summary>Its width and length; its height stays.</summary>
    public void SetIndicatorSize(Vector3 size) {
        m_kIndicatorSize = size with { Y = m_kIndicatorSize.Y };
        _ApplyScale();
    }

    public void SetSkillOffset(Vector3 offset) => m_kSkillOffset = offset;

    public void SetDpadDir(Vector2 dir) => m_kDpadDir = dir;

    public void SetDragging(bool bDragging) => m_bIsDragging = bDragging;

    /// <summary>The player is about to call it off.</summary>
    public void SetCancelState(bool bCancel) {
        m_bIsCancel = bCancel;
        _RefreshColor();
    }

    /// <summary>How far a fan is open: 1 is all round.</summary>
    public void SetSectorAngle(float angleRate) => m_kGfx?.SetParticleShaderParam(6, angleRate);

    public void SetFanRing(float outerRadius, float innerRadius, float angle) => m_kGfx?.SetFanRing(outerRadius, innerRadius, angle);

    public void SetDefaultRenderLayer(int layer) => m_iDefaultLayer = layer;

    /// <summary>Follows nobody from now on. It stays in sight until it is hidden.</summary>
    public void Reset() => (m_kFollowTarget, m_bIsActive, m_bIsDragging, m_bIsCancel, m_kLastColor) = (null, false, false, false, default);

    protected override void OnUpdate() { if (m_bIsActive) Follow(); }

    // ---- where it is ----

    void Follow() {
        if (!m_kFollowTarget.Alive()) return;
        m_kSelfPos = m_kFollowTarget.Position + m_kFollowTarget.Rotation.Turn(m_kSkillOffset);
        if (m_eFollowMode == FollowMode.FollowUnit && m_bLockOnGround && GroundHeight(Transform.Position) is { } ground)
            m_kSkillOffset.Y = ground - m_kFollowTarget.Position.Y;
        Aim();
        if (m_eFollowMode == FollowMode.FollowInput && m_bIsDragging) m_kTargetPos = Reached();
        Transform.Position = Grounded(m_kTargetPos ?? m_kSelfPos);
        bool isAimed = m_eFollowMode == FollowMode.FollowUnitWithInputDir || _IsRotateAim(m_iIndicatorType);
        bool turns = isAimed && m_eGfxRole != GfxRole.Bg && m_kRealDir != Vector3.Zero;
        if (turns) Transform.Forward = m_kRealDir; else if (m_eFollowMode == FollowMode.FollowUnit) Transform.Rotation = Quaternion.Identity;
        _ApplyScaleY(Transform.Position);
    }

    void Aim() {
        if (!m_bIsPCMode) m_kMouseWorld = m_kSelfPos + new Vector3(m_kDpadDir.X, 0, m_kDpadDir.Y) * m_fCastingRadius;
        else if (LC_WorldManager.Instance.m_kMainCamera is not { } camera) {
            m_kRealDir = (m_kFollowTarget!.Forward with { Y = 0 }).Normalized();
            return;
        } else if (LC_WorldManager.TryGroundRayCast(camera.ScreenRay(Input.MousePosition)) is { Collider: not null } hit) {
            m_kMouseWorld = hit.Point;
            hasAimed = true;
        } else if (!hasAimed) m_kMouseWorld = m_kSelfPos + (m_kFollowTarget!.Forward with { Y = 0 }).Normalized() * m_fCastingRadius;     // ahead
        m_kRealDir = ((m_kMouseWorld - m_kSelfPos) with { Y = 0 }).Normalized();
    }

    // The aim, but no farther than it can be cast.
    Vector3 Reached() => UT_Math.ComputeLineLengthXZ(m_kMouseWorld, m_kSelfPos) > m_fCastingRadius ? m_kSelfPos + m_kRealDir * m_fCastingRadius : m_kMouseWorld;

    Vector3 Grounded(Vector3 pos) => pos with { Y = _GetMeshY(pos) + (IsLow ? m_fOffsetY_QS : 0) };

    static float _GetMeshY(Vector3 pos) => GroundHeight(pos) ?? pos.Y;

    // Where nobody walks, such as on the sea, what lies below or a little above counts.
    static float? GroundHeight(Vector3 pos) {
        if (WalkHeight.Ask(pos, null) is { } height) return height;
        var ground = LC_WorldManager.TryGroundRayCast(new(pos + new Vector3(0, 3, 0), -Vector3.UnitY));
        return ground is { Collider: not null } hit ? hit.Point.Y : null;
    }

    // Weak devices draw it flat.
    static bool IsLow => QS_DevicesLevel.Graded?.GetQualityLevel() is QualityGradeType.VeryLow or QualityGradeType.Low;

    internal static FollowMode _ResolveFollowMode(GfxRole gfxRole, m_SelectorType indicatorType, bool isPCMode) => gfxRole switch {
        GfxRole.Bg or GfxRole.LockArrow => FollowMode.FollowUnit,
        GfxRole.Info when isPCMode && indicatorType is (m_SelectorType.Fan or m_SelectorType.Rect360) => FollowMode.FollowUnitWithInputDir,
        _ => FollowMode.FollowInput
    };

    static bool _IsRotateAim(m_SelectorType type) => type is >= m_SelectorType.FixRect and <= m_SelectorType.DragRect;

    static bool _IsIndicatorFanOrRing(m_SelectorType type) => type is m_SelectorType.Fan or m_SelectorType.Ring;

    // ---- how large it is ----

    void _ApplyScale() {
        if (_IsIndicatorFanOrRing(m_iIndicatorType)) Size(Transform);
        else {
            Size(m_kRedRoot?.Transform);
            Size(m_kBlueRoot?.Transform);
        }
    }

    void Size(Transform? node) { if (node.Alive()) node.LocalScale = m_kIndicatorSize with { Y = node.LocalScale.Y }; }

    // It only grows.
    void _ApplyScaleY(Vector3 pos) {
        var scale = Transform.LocalScale;
        if (IsLow) scale.Y = 1; else scale.Y = MathF.Max(scale.Y, _CheckIndicatorY(pos));
        if (MathF.Abs(scale.Y - m_fCachedSizeY) <= 0.01f) return;
        Transform.LocalScale = scale;
        m_fCachedSizeY = scale.Y;
    }

    // How high it must be to reach the ground everywhere; -1: as high as it was made for.
    float _CheckIndicatorY(Vector3 pos) {
        if (!m_kFollowTarget.Alive()) return -1;
        bool isRound = m_iIndicatorType is m_SelectorType.FixCircle or m_SelectorType.DragCircle;
        var right = isRound ? Vector3.UnitX * m_kIndicatorSize.X : Transform.Right * (m_kIndicatorSize.X * 0.5f);
        var ahead = isRound ? Vector3.UnitZ * m_kIndicatorSize.Z : Transform.Forward * (m_kIndicatorSize.Z * 0.5f);
        float corner = isRound ? HALF_SQRT2 : 1, low = _GetMeshY(pos), high = low;
        _AccumulateY(m_kFollowTarget.Position, ref low, ref high);
        for (int x = -1; x <= 1; x++)
            for (int z = -1; z <= 1; z++)
                if (x != 0 || z != 0) _AccumulateY(pos + (right * x + ahead * z) * (x != 0 && z != 0 ? corner : 1), ref low, ref high);
        float height = MathF.Max((high - low + 1) * 2, 5);
        return MathF.Abs(height - m_kIndicatorSize.Y) > 0.01f ? height : -1;
    }

    static void _AccumulateY(Vector3 pos, ref float min, ref float max) {
        float y = _GetMeshY(pos);
        (min, max) = (MathF.Min(min, y), MathF.Max(max, y));
    }

    // ---- its colour ----

    void _RefreshColor() {
        if (_IsIndicatorFanOrRing(m_iIndicatorType)) {
            var colour = m_bIsCancel ? s_kCancelColor : s_kNormalColor;
            if (Calc.Same(colour, m_kLastColor)) return;
            m_kLastColor = colour;
            m_kGfx?.ChangeColor(colour);
            return;
        }
        Switch(m_kRedRoot, m_bIsCancel);
        Switch(m_kRedCenterRoot, m_bIsCancel);
        Switch(m_kBlueRoot, !m_bIsCancel);
        Switch(m_kBlueCenterRoot, !m_bIsCancel);
    }

    static void Switch(SceneObject? root, bool on) {
        if (!root.Alive() || root.Active == on) return;
        root.Active = on;
        if (on) root.Get<RD_GfxLayerBase>()?.Play(0, false);
    }
}
