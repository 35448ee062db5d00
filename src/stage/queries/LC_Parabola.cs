using System.Numerics;
using Client.Base;
using Engine;
using Engine.Collisions;
using Engine.Effects;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Shows where something that is thrown will land: a mark on the ground, and the line through the air.</summary>
public sealed partial class LC_Parabola : Component {
    const float m_fRayInterval = 0.5f;                  // seconds of flight between two looks at what is in the way

    static readonly Vector3 RangeGfxOffset = new(0, 0.1f, 0);

    /// <summary>What is nearer than this, seen from above, is flown past.</summary>
    public static float MinHorizontalDist = 10;

    [Stored] public Vector3 startPos, startDirection;
    [Stored] public float startVelocity;
    [Stored] public float gravity = -9.8f;
    /// <summary>Where it lands, and how high that is.</summary>
    public float endY;
    public Vector3 endPos;
    [Stored] public LineRenderer? lineRenderer;
    /// <summary>The mark on the ground. Nothing is shown without one.</summary>
    [Stored] public Transform? m_kRangeGfxTrans;
    /// <summary>Points of the line to each metre, and how many there can be.</summary>
    [Stored] public float segmentsPerMeter = 0.2f;
    [Stored] public int segmentMaxCount = 50;
    /// <summary>Seconds between the points that its length is measured by, and how many there can be.</summary>
    [Stored] public float sampleInterval = 0.2f;
    [Stored] public int sampleMaxCount = 50;
    /// <summary>How much of the line is shown, in percent or in metres; all when neither is above 0.</summary>
    [Stored] public float lineDisplayPercentage = -1, lineDisplayLength = -1;

    readonly List<float> m_kPathLengths = new(50);
    readonly List<Vector3> points = new(50);
    float m_fHitTime = -1;
    long m_iGfxResId = -1;
    bool m_bUpdateDir;

    /// <summary>Takes a loaded object as the mark, by its number. "bUpdateDir" turns it the way of the throw.</summary>
    public void SetRangeGfx(long iGfxResId, bool bUpdateDir) {
        (m_kRangeGfxTrans, m_iGfxResId, m_bUpdateDir) = (null, iGfxResId, bUpdateDir);
        m_kRangeGfxTrans = CoreSetting.m_kResourceLoader?.GetIDObject(iGfxResId) switch {
            SceneObject loaded => loaded.Transform,
            Component part => part.Transform,
            _ => throw new ArgumentException($"There is no object {iGfxResId}", nameof(iGfxResId))
        };
        Show();
    }

    /// <summary>Says how it is thrown. It is only shown while there is a mark.</summary>
    public void SetParabola(
        Vector3 startPos_, Vector3 startDirection_, float startVelocity_, float gravity_, float endY_,
        float lineDisplayPercentage_ = -1, float lineDisplayLength_ = -1) {
        (startPos, startDirection, startVelocity, gravity, endY) = (startPos_, startDirection_, startVelocity_, gravity_, endY_);
        (lineDisplayPercentage, lineDisplayLength) = (lineDisplayPercentage_, lineDisplayLength_);
        if (m_kRangeGfxTrans.Alive()) Show();
    }

    /// <summary>Gives the mark back, and takes the line away.</summary>
    public void OnRelease() {
        (m_kRangeGfxTrans, m_iGfxResId, m_bUpdateDir) = (null, -1, false);
        if (lineRenderer.Alive()) lineRenderer.PointCount = 0;
    }

    void Show() {
        startDirection = startDirection.Normalized();
        CalcHelper();
        showLine();
    }

    Vector3 At(float time) => startPos + startDirection * (startVelocity * time) + new Vector3(0, gravity * time * time / 2, 0);

    // Where it meets something.
    void CalcHelper() {
        m_fHitTime = -1;
        var last = startPos;
        for (int i = 1; i <= sampleMaxCount; i++) {
            var next = At(m_fRayInterval * i);
            bool isMet = Physics.RayCast(new(last, next - last), out var hit, Vector3.Distance(last, next), UT_Layer.MASK_SCENEOBJECT | UT_Layer.MASK_GROUND);
            last = next;
            if (!isMet || UT_Math.ComputeLineLengthXZ(hit.Point, startPos) < MinHorizontalDist) continue;
            (m_fHitTime, endPos, endY) = (m_fRayInterval * i, hit.Point, hit.Point.Y);
            PlaceMark();
            return;
        }
    }

    void PlaceMark() {
        if (!m_kRangeGfxTrans.Alive()) return;
        m_kRangeGfxTrans.SceneObject.Active = true;
        m_kRangeGfxTrans.Position = endPos + RangeGfxOffset;
        if (m_bUpdateDir) m_kRangeGfxTrans.Forward = (startDirection with { Y = 0 }).Normalized();
    }

    void showLine() {
        Transform.Position = startPos;
        Transform.Forward = startDirection;
        if (m_fHitTime <= 0 || !lineRenderer.Alive()) return;
        var speed = startDirection * startVelocity;
        float speedXZ = MathF.Sqrt(speed.X * speed.X + speed.Z * speed.Z);
        points.Clear();
        if (speedXZ > 0.001f) {
            float shown = calculateDisplayT(UT_Math.ComputeLineLengthXZ(endPos, startPos) / speedXZ, out float length);
            int count = Math.Min((int)MathF.Ceiling(length * segmentsPerMeter), segmentMaxCount);
            for (int k = 0; k < count; k++) points.Add(At(k * shown / count));
            if (count > 0) points[^1] = endPos;
        }
        lineRenderer.PointCount = points.Count;
        lineRenderer.SetPoints(points);
    }

    // Until when it is shown, and how long the line is until there.
    float calculateDisplayT(float fTime, out float pathLength) {
        pathLength = 0;
        int count = Math.Min((int)MathF.Ceiling(fTime / sampleInterval), sampleMaxCount), done = 0;
        float step = fTime / count;
        m_kPathLengths.Clear();
        for (var last = startPos; done < count; ) {
            var next = At(++done * step);
            pathLength += Vector3.Distance(last, next);
            last = next;
            m_kPathLengths.Add(pathLength);
            if (lineDisplayPercentage <= 0 && lineDisplayLength > 0 && pathLength >= lineDisplayLength) break;
        }
        if (lineDisplayPercentage > 0) {
            float wanted = lineDisplayPercentage * pathLength / 100;
            int first = m_kPathLengths.FindIndex(length => length >= wanted);
            if (first >= 0) done = first + 1;
        }
        return done > 0 ? done * step : 0;
    }
}
