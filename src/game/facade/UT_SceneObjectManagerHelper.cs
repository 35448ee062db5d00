using System.Numerics;
using Client.Scripts;
using Engine;
using Vexmoor;
using Vexmoor.DovelLib;
using static Vexmoor.DovelLib.GeoUtility;

namespace Client.Game;

/// <summary>
/// Lets scripts find their own things by place, without tables crossing the border: arguments and results lie in a shared
/// array, whose elements count from 1.
/// </summary>
public static class UT_SceneObjectManagerHelper {
    const string NOT_FIND_SCENEOBJECTMANAGER = "对象没找到", NOT_FIND_SCENEOBJECTMANAGER_TOREMOVE = "对象没找到要删除的对象";

    static readonly Dictionary<int, SceneObjectManager> m_kCsCache = [];
    static readonly HashSet<IObjectData> m_kUsedForOverlapRet = [];
    static LuaArrAccess? m_kluaArrAccess;
    static int lastHandle;

    static LuaArrAccess Shared => m_kluaArrAccess ?? throw new InvalidOperationException("Call SetLuaArrAccess first");

    public static void SetLuaArrAccess(LuaArrAccess luaArrAccess) => m_kluaArrAccess = luaArrAccess;

    public static int CreateSceneObjectManager() {
        var a = Shared;
        m_kCsCache.Add(++lastHandle, new(new(Number(1), Number(2)), Number(3), Number(4), a.GetInt(5)));
        return lastHandle;
    }

    public static void DestroySceneObjectManager(int handle) { if (!m_kCsCache.Remove(handle)) Log.Error(NOT_FIND_SCENEOBJECTMANAGER_TOREMOVE); }

    public static bool AddObject() => Find() is { } found && found.Add(Id(2), Area(3), Shared.GetInt(7));

    public static void RemoveObject() => Find()?.Remove(Id(2));

    public static void MoveObject() => Find()?.Modify(Id(2), new Vector2(Number(3), Number(4)));

    /// <summary>Writes the numbers of what it hits from element 2 on; element 1 names the last one written.</summary>
    public static void OverLapTest() {
        if (Find() is not { } found) return;
        var a = Shared;
        var (area, tags, filter) = (Area(2), a.GetInt(6), (TagsFilter)a.GetInt(7));
        m_kUsedForOverlapRet.Clear();
        found.Overlap(area, tags, filter, m_kUsedForOverlapRet);
        a.SetDouble(1, 0);
        if (m_kUsedForOverlapRet.Count == 0) return;
        int n = 1;
        foreach (var item in m_kUsedForOverlapRet) {
            if (n >= a.GetArrayCapacity()) {
                GS_Debug.LogFormat(LogKind.Error, true, "OverLapTest ret array capacity is not enough, need {0} but only {1}", n, a.GetArrayCapacity());
                break;
            }
            a.SetDouble(++n, item.id);
        }
        a.SetDouble(1, n);
        m_kUsedForOverlapRet.Clear();
    }

    /// <summary>Shows the cells of all for a frame.</summary>
    public static void DebugDraw() { foreach (var manager in m_kCsCache.Values) manager.DebugDraw(); }

    /// <summary>Their state ends: its array is gone with it.</summary>
    internal static void ForgetScripts() {
        m_kluaArrAccess = null;
        m_kCsCache.Clear();
    }

    static SceneObjectManager? Find() {
        if (m_kCsCache.TryGetValue(Shared.GetInt(1), out var found)) return found;
        Log.Error(NOT_FIND_SCENEOBJECTMANAGER);
        return null;
    }

    static float Number(int element) => (float)Shared.GetDouble(element);
    static long Id(int element) => (long)Shared.GetDouble(element);
    static AABBRect Area(int first) => new(Number(first), Number(first + 1), Number(first + 2), Number(first + 3));
}
