using System.Numerics;

namespace TqSceneSpace;

/// <summary>Asks a function for each piece of a segment; without one every piece passes.</summary>
public sealed class SegmentPointCheckerCallback : ISegmentPointChecker {
    public static readonly SegmentPointCheckerCallback ms_Instance = new();

    public Func<Vector2, float, float, bool>? m_kCallbackFunc;

    public static SegmentPointCheckerCallback Get(Func<Vector2, float, float, bool>? callbackFunc) {
        ms_Instance.m_kCallbackFunc = callbackFunc;
        return ms_Instance;
    }

    public bool CheckSegmentPoint(Vector2 posMiddle, float t1, float t2) => m_kCallbackFunc?.Invoke(posMiddle, t1, t2) ?? true;
}
