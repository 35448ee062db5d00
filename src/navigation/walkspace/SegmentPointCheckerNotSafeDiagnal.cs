using System.Numerics;
using TqSceneSpace;

namespace Client.Navigation;

/// <summary>Lets a walk along a line go on while its places are no safe ones to stop at.</summary>
public sealed class SegmentPointCheckerNotSafeDiagnal : ISegmentPointChecker {
    static readonly SegmentPointCheckerNotSafeDiagnal ms_Instance = new();

    float m_fHeight;

    public float Height => m_fHeight;

    /// <summary>The one that there is, for places of a height.</summary>
    public static SegmentPointCheckerNotSafeDiagnal Get(float height) {
        ms_Instance.m_fHeight = height;
        return ms_Instance;
    }

    public bool CheckSegmentPoint(Vector2 posMiddle, float t1, float t2) => !TqSpace.DetectPosSafeDiagnal(posMiddle.X, m_fHeight, posMiddle.Y);

    public void Release() { }
}
