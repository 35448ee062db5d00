/*
 * Finds curves by number or by name in two pools. Init starts an asynchronous load of the battle
 * pool, and its callback fills the pool and the map from names to numbers. Until then, and after
 * UnInit, battle lookups give null, -1 or 0 instead of failing.
 */
using Client.Content;
using Engine.Maths;
using Vexmoor.Base;

namespace Client.Game;

// Curves that the scripts use.
public static partial class UT_Utils {
    const long None = -1;

    public static CU_AnimationCurvePoolsAsset? m_kAnimationCurvePool;
    public static Dictionary<string, int>? m_kBattleCurveIdxMap;
    public static UT_BattleCurvePoolAsset? m_kBattleCurvePool;

    static long m_kBattleCurvePoolsHandle = None;

    /// <summary>Begins to load the curves of battle.</summary>
    public static void Init() {
        if (CoreSetting.m_kResourceLoader is { } loader)
            m_kBattleCurvePoolsHandle = loader.PoolLoadUObjectAsync("battlecurvepools.asset", OnBattleCurvesLoaded, true);
    }

    public static void UnInit() {
        if (m_kBattleCurvePoolsHandle != None) CoreSetting.m_kResourceLoader?.ReleaseAsset(m_kBattleCurvePoolsHandle);
        // Forgetting the handle keeps a second call from releasing the same asset again.
        m_kBattleCurvePoolsHandle = None;
        m_kBattleCurveIdxMap?.Clear();
        m_kBattleCurvePool = null;
    }

    public static Curve? GetAnimationCurve(int index) => At(m_kAnimationCurvePool?.kAnimationCurve, index);

    public static Curve? GetBattleAnimCurve(string? name) => GetBattleAnimCurveByIdx(GetBattleAnimCurveIdx(name));

    public static Curve? GetBattleAnimCurveByIdx(int idx) => At(m_kBattleCurvePool?.kCurves, idx);

    /// <summary>The number of a curve, -1 for an unknown name.</summary>
    public static int GetBattleAnimCurveIdx(string? name) =>
        name != null && m_kBattleCurveIdxMap != null && m_kBattleCurveIdxMap.TryGetValue(name, out int index) ? index : -1;

    /// <summary>
    /// A missing curve counts as 0, so callers can't tell it from a curve that is 0 at that time.
    /// </summary>
    public static float EvaluateBattleCurve(int idx, float time) => GetBattleAnimCurveByIdx(idx)?.At(time) ?? 0;

    static void OnBattleCurvesLoaded(long id) {
        m_kBattleCurvePool = CoreSetting.m_kResourceLoader?.GetIDObject(id) as UT_BattleCurvePoolAsset;
        if (m_kBattleCurvePool != null) m_kBattleCurveIdxMap = m_kBattleCurvePool.BuildIdxMap();
    }

    /// <summary>
    /// As uint, -1 becomes 4294967295, so one comparison refuses negative and too large numbers
    /// alike. The -1 for an unknown name thus ends as null.
    /// </summary>
    static Curve? At(List<Curve>? curves, int index) => curves != null && (uint)index < (uint)curves.Count ? curves[index] : null;
}
