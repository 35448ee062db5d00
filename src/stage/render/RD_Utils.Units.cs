/*
 * Keeps a table of units by id and a count of members for each update group, both static and so
 * shared by all callers. UpdateUnitInfo creates or refreshes a unit and must come before the shear
 * setters, which ignore unknown ids. The local player's transform is also held apart, so that
 * distances to it need no search. GetEmptyGroup picks a group without counting anyone in;
 * AddOnceGroup and SubOnceGroup do the counting.
 */
using System.Numerics;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

// The units of the world, as the renderer sees them.
public static partial class RD_Utils {
    const int Groups = 10, GroupLimit = 200;

    static readonly Dictionary<long, UnitInfo> m_UnitInfoDic = [];
    static readonly Dictionary<int, int> m_kGroupUpdaterCount = [];
    static Transform? m_kLocalPlayerTrans;
    static short FNextPlayable;

    /// <summary>A new unit takes the other split graph than the one before it.</summary>
    public static void UpdateUnitInfo(long id, Transform? transform, bool isLocalPlayer, bool isImportant) {
        if (!m_UnitInfoDic.TryGetValue(id, out var unit)) {
            unit = new() { kShearMatrix = Matrix4.Identity, playableChoice = FNextPlayable };
            // Flips between 0 and 1, so new units get 0, 1, 0 and so on, while a known id keeps
            // its choice.
            FNextPlayable = (short)(1 - FNextPlayable);
        }
        // The unit is a struct copy, so it must be stored back; shear settings and playableChoice
        // survive the update.
        m_UnitInfoDic[id] = unit with { lUuid = id, kTransform = transform, bIsLocalPlayer = isLocalPlayer, bIsImportant = isImportant };
        if (isLocalPlayer) m_kLocalPlayerTrans = transform;
    }

    static void ForgetUnits() {
        m_UnitInfoDic.Clear();
        m_kGroupUpdaterCount.Clear();
        m_kLocalPlayerTrans = null;
    }

    public static void RemoveUnitInfo(long id) => m_UnitInfoDic.Remove(id);

    /// <summary>All zero for a unit that isn't known.</summary>
    public static UnitInfo GetUnitInfo(long id) => m_UnitInfoDic.GetValueOrDefault(id);

    public static void SetUnitShearEnable(long id, bool enable) {
        if (m_UnitInfoDic.TryGetValue(id, out var unit)) m_UnitInfoDic[id] = unit with { bEnableShear = enable };
    }

    public static void SetUnitShearMatrix(long id, Matrix4 matrix) {
        if (m_UnitInfoDic.TryGetValue(id, out var unit)) m_UnitInfoDic[id] = unit with { kShearMatrix = matrix };
    }

    /// <summary>0 when one of the two isn't there.</summary>
    public static float GetDisFromLocalPlayer(long id) {
        // An unknown id gives the default struct, whose null transform leads to 0 below.
        var unit = GetUnitInfo(id).kTransform;
        return m_kLocalPlayerTrans.Alive() && unit.Alive() ? Vector3.Distance(m_kLocalPlayerTrans.Position, unit.Position) : 0;
    }

    public static Transform? GetLocalPlayerTrans() => m_kLocalPlayerTrans.Alive() ? m_kLocalPlayerTrans : null;

    // ---- groups whose members take turns ----

    /// <summary>The first that isn't full; 0 when all are.</summary>
    public static int GetEmptyGroup() {
        for (int group = 0; group < Groups; group++) {
            // Creates the entry that AddOnceGroup and SubOnceGroup rely on, as they skip groups
            // without one.
            m_kGroupUpdaterCount.TryAdd(group, 0);
            if (m_kGroupUpdaterCount[group] <= GroupLimit) return group;
        }
        return 0;
    }

    public static void AddOnceGroup(int group) { if (m_kGroupUpdaterCount.TryGetValue(group, out int count)) m_kGroupUpdaterCount[group] = count + 1; }

    public static void SubOnceGroup(int group) { if (m_kGroupUpdaterCount.TryGetValue(group, out int count)) m_kGroupUpdaterCount[group] = count - 1; }
}
