/*
 * Draws a line between two ends, straight or as an arc, and redraws it as they move. SetLineData
 * stores the ends and draws at once; afterwards OnLateUpdate calls Follow, which draws again if
 * mustDraw is set or an end has moved. Follow leaves the points to Bend or SetLineWithStartEnd and
 * then colours the line by its length if wanted. mustDraw asks for a single drawing, while
 * m_bUpdate keeps the line following. ClearLineData ends both.
 */
using System.Numerics;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>A beam, a tether or an arc from a source to a target.</summary>
public sealed partial class RD_GfxLayer_Line : RD_GfxLayerBase {
    const int MaxSplit = 20, MinSplit = 10;
    const float MinDist = 3, MaxDist = 10;              // between these lengths an arc gets more points
    const float Limit = 0.1f;                           // nearer than this an end counts as unmoved

    static readonly ValueName s_iColorPropertyID = "_Color";

    [Stored] public LineRenderer? m_kLineRender;
    /// <summary>A straight line has so many points, not 2.</summary>
    [Stored] public bool m_bSetPositionCnt;
    [Stored] public int m_iPositionCnt = 2;
    /// <summary>Its colour tells how long it is.</summary>
    [Stored] public bool m_bEnableDistanceColor;
    /// <summary>A short one is the dangerous one.</summary>
    [Stored] public bool m_bInverseDistanceMode;
    [Stored] public float m_fSafeDistance = 5, m_fDangerDistance = 10;
    [Stored] public Colour m_kSafeColor = new(0, 1, 0), m_kDangerColor = new(1, 0, 0);

    Transform? m_kSourceTran, m_kTargetTran;
    Vector3 m_vSourceOffset, m_vTargetOffset, m_vTargetPos, preStartPos, preTargetPos;
    float m_fMiddlePer, m_fSidePer;
    bool m_bUpdate, m_bArcLine, mustDraw, isLost;

    /// <summary>
    /// Found on first use and then kept; while there is none, each call looks again.
    /// </summary>
    LineRenderer? Line => m_kLineRender.Alive() ? m_kLineRender : m_kLineRender = SceneObject.Get<LineRenderer>();

    /// <summary>Draws it between two places; without a target to the fixed point. With an update it follows them.</summary>
    public void SetLineData(Transform? sourceTran, Vector3 sourceOffset, Transform? targetTran, Vector3 targetOffset, Vector3 targetPos, bool bUpdate) {
        if (Line is not { } line) {
            Log.Error("LineRender is Null in LineGfx Layer", this);
            m_bUpdate = false;
            return;
        }
        m_kSourceTran = sourceTran;
        m_vSourceOffset = sourceOffset;
        m_kTargetTran = targetTran;
        m_vTargetOffset = targetOffset;
        m_vTargetPos = targetPos;
        m_bUpdate = bUpdate;
        line.PointCount = 2;
        // Makes Follow draw even if the new ends lie within Limit of those drawn last.
        mustDraw = true;
        Follow();
    }

    /// <summary>
    /// Only stores the new end. A line that follows takes it up in the next OnLateUpdate; one that
    /// doesn't stays as drawn.
    /// </summary>
    public void ChangeSourceData(Transform? sourceTran, Vector3 sourceOffset) => (m_kSourceTran, m_vSourceOffset) = (sourceTran, sourceOffset);

    public void ChangeTargetData(Transform? targetTran, Vector3 targetOffset) => (m_kTargetTran, m_vTargetOffset) = (targetTran, targetOffset);

    /// <summary>It is an arc from now on: where its highest point lies, and how high, as parts of its length.</summary>
    public void SetArcLineData(float fMiddlePer, float fSidePer) {
        m_fMiddlePer = fMiddlePer;
        m_fSidePer = fSidePer;
        m_bArcLine = true;
        // Without a source there is nothing to draw yet, and SetLineData will ask for the drawing
        // itself. The arc stays chosen until ClearLineData.
        mustDraw = m_kSourceTran != null;
    }

    public void ClearLineData() {
        (m_kSourceTran, m_kTargetTran, m_bUpdate, m_bArcLine, mustDraw) = (null, null, false, false, false);
        m_vSourceOffset = m_vTargetOffset = m_vTargetPos = Vector3.Zero;
    }

    public void GetLineStartEnd(ref Vector3 start, ref Vector3 end) {
        // Without a line or points both values stay as the caller passed them.
        if (Line is { PointCount: > 0 } line) (start, end) = (line.GetPoint(0), line.GetPoint(line.PointCount - 1));
    }

    /// <summary>A straight line that stays.</summary>
    public void SetLineWithStartEnd(Vector3 start, Vector3 end) {
        if (Line is not { } line) return;
        // At least 2 points, so the division below is never by 0. With 5 points they lie at 0,
        // 0.25, 0.5, 0.75 and 1 of the way.
        int count = line.PointCount = m_bSetPositionCnt ? Math.Max(2, m_iPositionCnt) : 2;
        for (int i = 0; i < count; i++) line.SetPoint(i, Vector3.Lerp(start, end, i / (count - 1f)));
    }

    public override partial void Renew();

    public override void Active(float fAnimationLength) {
        // Undoes only what Lose did; an object switched off by others stays off.
        if (isLost) (isLost, SceneObject.Active) = (false, true);
        base.Active(fAnimationLength);
    }

    public override void Deactive() {
        // Comes first, so that no later OnLateUpdate draws the old ends over the emptied line.
        ClearLineData();
        if (Line is { } line) {
            line.PointCount = 2;
            line.SetPoint(0, Vector3.Zero);
            line.SetPoint(1, Vector3.Zero);
        }
        base.Deactive();
    }

    public override bool Play(float fDeltaTime, bool bAnimationEnd) {
        // Kept here for Pause, since base.Play isn't called and would only keep it for layers with
        // bNeedUpdate.
        m_fLastPlayTime = fDeltaTime;
        return _udpatePlayTime(fDeltaTime);
    }

    protected override void OnLateUpdate() { if (m_bUpdate || mustDraw) Follow(); }

    void Follow() {
        if (!m_kSourceTran.Alive()) {
            if (m_bUpdate) Lose(); else mustDraw = false;       // one that doesn't follow stays as it is
            return;
        }
        var start = At(m_kSourceTran, m_vSourceOffset);
        // A lost target doesn't end the line as a lost source does: it goes to the fixed point,
        // with the offset added along the axes of the world.
        var target = m_kTargetTran.Alive() ? At(m_kTargetTran, m_vTargetOffset) : m_vTargetPos + m_vTargetOffset;
        // Compared with the ends drawn last, not with those of the last frame, so slow drift adds
        // up until it passes Limit.
        bool startMoved = !CheckInLimit(start, preStartPos), targetMoved = !CheckInLimit(target, preTargetPos);
        if (!mustDraw && !startMoved && !targetMoved) return;
        (preStartPos, preTargetPos, mustDraw) = (start, target, false);
        if (m_bArcLine) Bend(start, target); else SetLineWithStartEnd(start, target);
        if (m_bEnableDistanceColor) Changed()?.SetColour(s_iColorPropertyID, ColourAt(Vector3.Distance(start, target)));
    }

    void Lose() {
        (m_bUpdate, mustDraw, isLost) = (false, false, true);
        SceneObject.Active = false;
        Log.Error($"Gfx_Line 连线起始单位已被销毁 特效： {SceneObject.GetAbove<RD_Gfx>(true)?.Name ?? Name}", this);
    }

    /// <summary>
    /// X and Z follow the directions of the place, but Y is straight up in the world, so an offset
    /// of 2 in height stays 2 above a tilted object.
    /// </summary>
    static Vector3 At(Transform place, Vector3 offset) => place.Position + place.Right * offset.X + place.Forward * offset.Z + Vector3.UnitY * offset.Y;

    /// <summary>
    /// Each axis is judged alone: 0.09 on all three counts as unmoved, though the points are about
    /// 0.16 apart.
    /// </summary>
    static bool CheckInLimit(Vector3 a, Vector3 b) {
        var apart = Vector3.Abs(a - b);
        return apart.X <= Limit && apart.Y <= Limit && apart.Z <= Limit;
    }

    void Bend(Vector3 start, Vector3 target) {
        if (Line is not { } line) return;
        float distance = Vector3.Distance(start, target);
        int split = CalcSplit(distance);
        line.PointCount = split + 1;
        // The line is pulled towards this point but doesn't reach it. Between level ends 10 apart,
        // with 0.5 and 0.4, the point lies 4 up and the arc rises to 2.
        var control = Vector3.Lerp(start, target, m_fMiddlePer) + Vector3.UnitY * (distance * m_fSidePer);
        for (int i = 0; i <= split; i++) {
            float at = i / (float)split;
            line.SetPoint(i, Vector3.Lerp(Vector3.Lerp(start, control, at), Vector3.Lerp(control, target, at), at));
        }
    }

    /// <summary>
    /// Up to a length of 3 there are 10 pieces, at 6.5 there are 15, and from 10 on 20. Bend sets
    /// one point more than that.
    /// </summary>
    static int CalcSplit(float distance) =>
        (int)MathF.Round(MinSplit + (MaxSplit - MinSplit) * (Math.Clamp(distance, MinDist, MaxDist) - MinDist) / (MaxDist - MinDist));

    Colour ColourAt(float distance) {
        // The inverse mode swaps the colours and leaves the distances: with 5 and 10, a length of
        // 5 is then the dangerous one, and 7.5 is halfway in both modes.
        var (near, far) = m_bInverseDistanceMode ? (m_kDangerColor, m_kSafeColor) : (m_kSafeColor, m_kDangerColor);
        // The second test matters only if the danger distance isn't above the safe one. With both
        // at 5, a length of 5 gets the safe colour in either mode.
        if (distance >= m_fDangerDistance && (distance > m_fSafeDistance || m_bInverseDistanceMode)) return far;
        if (distance <= m_fSafeDistance) return near;
        float range = m_fDangerDistance - m_fSafeDistance;
        // Keeps the division from a range close to 0.
        return range <= 1e-4f ? m_kSafeColor : Colour.Lerp(near, far, (distance - m_fSafeDistance) / range);
    }
}
