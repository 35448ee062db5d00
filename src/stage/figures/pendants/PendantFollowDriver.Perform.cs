using System.Numerics;
using Client.Base;
using Engine;
using Engine.Maths;

namespace Client.Stage;

// Flights: out to a target, along an arc beside it and back; or along one curve.
public sealed partial class PendantFollowDriver {
    /// <summary>How it flies.</summary>
    public enum TrackType { None = 0, Falcon = 3, FalconArc = 7 }

    TrackType m_TrackType;
    double m_PerformStartTime;                          // 0 until its first step
    Vector3 m_PerformStartPos, m_PerformTargetPos, m_PerformCtrlPos, m_StartReturnPos, m_PerformCurPos;
    float m_PerformTotalTime, m_ArcSlideTime, m_ReturnTime;
    Curve? m_CurveVal, m_ReturnCurveVal;
    int m_ReturnMode;
    bool m_bPerformComplete;

    /// <summary>
    /// Begins a flight. Reads 17 numbers: start and target, how far beyond the target, angle and speed of the arc in radians,
    /// seconds out and back, how far along and aside the curve bends, its tilt in degrees, its seconds, the kind of the flight,
    /// and what comes after it: 0 to follow again, anything else to stay.
    /// </summary>
    public void StartPerform() {
        (m_PerformStartPos, m_PerformTargetPos) = (SharedPoint(1), SharedPoint(4));
        (m_TrackType, m_PerformStartTime, m_ReturnMode) = ((TrackType)(int)Shared(16), 0, (int)Shared(17));
        if (m_TrackType == TrackType.FalconArc) InitArc(Shared(12), Shared(13), Shared(14), Shared(15));
        else if (m_TrackType == TrackType.Falcon) InitFalcon(Shared(7), Shared(8), Shared(9), Shared(10), Shared(11));
        m_PerformCurPos = m_PerformStartPos;
        m_State = DriverState.Performing;
        Join();
        _setForwardFromTo(m_PerformStartPos, m_PerformTargetPos);
    }

    /// <summary>How it gains and loses speed on the way out and back.</summary>
    public void SetPerformCurve(Curve? toTargetCurve, Curve? returnCurve) => (m_CurveVal, m_ReturnCurveVal) = (toTargetCurve, returnCurve);

    /// <summary>A flight has ended since the last <see cref="ResetPerformComplete"/>.</summary>
    public bool IsPerformComplete() => m_bPerformComplete;

    public void ResetPerformComplete() => m_bPerformComplete = false;

    void _tickPerform(double curTime) {
        if (m_PerformStartTime == 0) m_PerformStartTime = curTime;
        float passed = (float)(curTime - m_PerformStartTime), atArc = m_PerformTotalTime, atReturn = atArc + m_ArcSlideTime;
        if (passed >= atReturn + m_ReturnTime) {
            EndPerform();
            m_bPerformComplete = true;
            m_State = m_ReturnMode == 0 ? DriverState.Following : DriverState.Idle;
            return;
        }
        if (m_TrackType == TrackType.FalconArc) {
            float way = Calc.Clamp(passed / atArc, 0, 1);
            m_PerformCurPos = UT_Math.CalculateBezierPoint(way, m_PerformStartPos, m_PerformCtrlPos, m_PerformTargetPos);
        } else if (m_TrackType == TrackType.Falcon) {
            var last = m_PerformCurPos;
            if (passed >= atReturn) {
                m_PerformCurPos = Between(m_StartReturnPos, m_PerformStartPos, Eased(m_ReturnCurveVal, (passed - atReturn) / m_ReturnTime));
                _setForwardFromTo(m_StartReturnPos, m_PerformStartPos);
            } else if (passed >= atArc) {
                float way = Calc.Clamp((passed - atArc) / m_ArcSlideTime, 0, 1);
                m_PerformCurPos = UT_Math.CalculateBezierPoint(way, m_PerformTargetPos, m_PerformCtrlPos, m_StartReturnPos);
                _setForwardFromTo(last, m_PerformCurPos);
            } else m_PerformCurPos = Between(m_PerformStartPos, m_PerformTargetPos, Eased(m_CurveVal, passed / atArc));
        }
        m_Transform!.Position = m_PerformCurPos;
    }

    // What calls "Vector3.Lerp" is only compiled while the game runs, since that goes by the processor.
    static Vector3 Between(Vector3 from, Vector3 to, float share) => from + (to - from) * share;

    static float Eased(Curve? curve, float share) => Calc.Clamp(curve?.At(share) ?? share, 0, 1);

    void InitArc(float middle, float aside, float tilt, float duration) {
        var way = m_PerformTargetPos - m_PerformStartPos;
        var up = Quaternion.About(way.Normalized(), tilt).Turn(Vector3.UnitY);
        m_PerformCtrlPos = m_PerformStartPos + way * middle + up * (way.Length() * aside);
        (m_PerformTotalTime, m_ArcSlideTime, m_ReturnTime) = (duration, 0, 0);
    }

    void InitFalcon(float beyond, float angle, float angularSpeed, float outTime, float returnTime) {
        var start = m_PerformStartPos;
        m_PerformTargetPos += (m_PerformTargetPos - start).Normalized() * beyond;
        var way = m_PerformTargetPos - start;
        (m_PerformTotalTime, m_ArcSlideTime, m_ReturnTime) = (outTime, angularSpeed > 0 ? angle / angularSpeed : 0, returnTime);
        float half = MathF.Cos(angle / 2);
        var bend = Turned(way, angle / 2);
        m_PerformCtrlPos = MathF.Abs(half) > 0.001f ? start + bend + bend.Normalized() * (way.Length() / half) : start + way / 2;
        m_StartReturnPos = start + Turned(way, angle);
    }

    // About the upright axis.
    static Vector3 Turned(Vector3 v, float angle) {
        var (s, c) = MathF.SinCos(angle);
        return new(v.X * c + v.Z * s, v.Y, v.Z * c - v.X * s);
    }

    void _setForwardFromTo(Vector3 from, Vector3 to) {
        var flat = (to - from).Normalized() with { Y = 0 };
        if (flat.LengthSquared() > 1e-4f && m_Transform.Alive()) m_Transform.Forward = flat;
    }

    // Whoever waits for its end hears of it.
    void StopPerform() {
        if (m_State != DriverState.Performing) return;
        EndPerform();
        m_bPerformComplete = true;
    }

    void EndPerform() => (m_TrackType, m_PerformStartTime, m_CurveVal, m_ReturnCurveVal) = (TrackType.None, 0, null, null);
}
