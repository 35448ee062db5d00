using System.Numerics;

namespace TqSceneSpace;

/// <summary>Follows a walker along a segment, on the layer that it walked onto last.</summary>
public sealed class SegmentPointCheckerWalkable : ISegmentPointChecker {
    public static readonly SegmentPointCheckerWalkable ms_Instance = new();

    public ISceneCheckSegmentPointWalkable? m_kScene;
    public object? m_kWalkObj;
    public int m_iHeightValue;
    public int m_iNeedWalkSize = 1;
    public bool m_bStatic;

    public static SegmentPointCheckerWalkable Get(
        ISceneCheckSegmentPointWalkable? scene, int heightValue, object? walkObj = null, int needWalkSize = 1, bool bStatic = false) {
        ms_Instance.m_kScene = scene;
        ms_Instance.m_kWalkObj = walkObj;
        ms_Instance.m_iHeightValue = heightValue;
        ms_Instance.m_iNeedWalkSize = needWalkSize;
        ms_Instance.m_bStatic = bStatic;
        return ms_Instance;
    }

    /// <summary>The height value of the last piece that passed.</summary>
    public int HeightValue => m_iHeightValue;

    /// <summary>Drops the scene and the walker, so that the shared instance keeps neither alive.</summary>
    public void Release() {
        m_kScene = null;
        m_kWalkObj = null;
    }

    public bool CheckSegmentPoint(Vector2 posMiddle, float t1, float t2) =>
        m_kScene != null && m_kScene.CheckSegmentPointWalkable(m_kWalkObj, posMiddle, ref m_iHeightValue, m_iNeedWalkSize, m_bStatic);
}
