using System.Numerics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>What stands on one map, by number. Scripts add it and say how it looks.</summary>
public sealed class MapObjectPool {
    const ulong Unknown = 0;

    Dictionary<ulong, MapObjData>[] m_kObjDicByType = [];
    Dictionary<ulong, MapObjType> m_kIdToType = [];
    List<ulong> m_kRmList = [];
    ulong m_iNextId;
    int m_iTypeCount;

    public bool Init() {
        m_iTypeCount = (int)MapObjType.Count;
        m_kObjDicByType = [.. Enumerable.Range(0, m_iTypeCount).Select(static _ => new Dictionary<ulong, MapObjData>())];
        (m_kIdToType, m_kRmList) = ([], []);
        return true;
    }

    // ---- adding ----

    /// <summary>Adds something at x and z. Number 0 means a new one, which is the answer; what is there already stays as it is.</summary>
    public ulong AddObj(int iMapObjType, ulong iId, float fWorldPosX, float fWorldPosZ, string? kSpriteName) {
        if (Add(iMapObjType, ref iId, kSpriteName) is { } data) data.m_kWorldPosition = new(fWorldPosX, fWorldPosZ);
        return iId;
    }

    /// <summary>Adds something that goes with an object.</summary>
    public ulong AddObj(int iMapObjType, ulong iId, Transform? kTrans, string? kSpriteName) {
        if (Add(iMapObjType, ref iId, kSpriteName) is not { } data) return iId;
        data.m_kTrans = kTrans;
        data.KeepPlace();
        return iId;
    }

    /// <summary>Also of what no map shows now: it may be gone when one is opened.</summary>
    internal void KeepPlaces() { foreach (var objects in m_kObjDicByType) foreach (var data in objects.Values) data.KeepPlace(); }

    // Checks first, so that a fault leaves nothing behind.
    MapObjData? Add(int type, ref ulong id, string? sprite) {
        if (id != Unknown && m_kIdToType.ContainsKey(id)) return null;
        if (type < 0 || type >= m_iTypeCount)
            throw new ArgumentOutOfRangeException(nameof(type), type, $"Expected a type of map objects from 0 to {m_iTypeCount - 1}");
        var kind = (MapObjType)type;
        sprite ??= MapObjMgr.s_kTypeToSpriteName.GetValueOrDefault(kind)
            ?? throw new ArgumentException($"A map object of the type {kind} needs the name of its icon");
        if (id == Unknown) id = GenerateId();
        var data = MCommonObjectPool<MapObjData>.Get();
        data.Init();
        (data.m_eMapObjType, data.m_kSpriteName) = (kind, sprite);
        m_kIdToType[id] = kind;
        return m_kObjDicByType[type][id] = data;
    }

    /// <summary>A number that nothing here has; they count down from the largest.</summary>
    public ulong GenerateId() {
        do m_iNextId--; while (m_iNextId == Unknown || m_kIdToType.ContainsKey(m_iNextId));
        return m_iNextId;
    }

    // ---- finding ----

    /// <summary>What has that number, or none.</summary>
    public MapObjData? GetObjData(ulong iId) => m_kIdToType.TryGetValue(iId, out var type) ? m_kObjDicByType[(int)type].GetValueOrDefault(iId) : null;

    /// <summary>All of a type, by number; none for what is no type.</summary>
    public Dictionary<ulong, MapObjData>? GetObjsByType(int eType) => eType >= 0 && eType < m_iTypeCount ? m_kObjDicByType[eType] : null;

    /// <summary>Everything, in the order in which it is drawn. To be walked once.</summary>
    public IEnumerator<MapObjData> GetAllObjects() {
        foreach (var objects in m_kObjDicByType) foreach (var data in objects.Values) yield return data;
    }

    /// <summary>The set that has only this type.</summary>
    public ulong GetTypeMask(int eType) {
        if ((uint)eType < 64) return 1UL << eType;
        MDebug.singleton.AddErrorLogF("MapObjType {0} exceeds 64-bit mask range", eType);
        return 0;
    }

    /// <summary>The set that has all of these types.</summary>
    public ulong GetCombinedMask(int[] eTypes) {
        ulong mask = 0;
        foreach (int type in eTypes) mask |= GetTypeMask(type);
        return mask;
    }

    // ---- how it looks; what isn't there is passed over ----

    /// <summary>X and z of the world.</summary>
    public void SetObjWorldPosition(ulong iId, float x, float y) { if (GetObjData(iId) is { } data) data.m_kWorldPosition = new(x, y); }
    /// <summary>It goes with an object from now on; with none it stays where it is.</summary>
    public void SetObjTransform(ulong iId, Transform? kTrans) {
        if (GetObjData(iId) is { } data) (data.m_kWorldPosition, data.m_kTrans) = (data.WorldPos, kTrans);
    }
    public void SetObjTextOffset(ulong iId, float x, float y) { if (GetObjData(iId) is { } data) data.m_kBigMapTextOffset = new(x, y); }
    public void SetObjRotation(ulong iId, float x, float y, float z, float w) { if (GetObjData(iId) is { } data) data.m_kRotation = new(x, y, z, w); }

    /// <summary>Turns the icon from up to a direction of the map.</summary>
    public void SetObjRotationFromDirection(ulong iId, float x, float y) {
        if (GetObjData(iId) is { } data) data.m_kRotation = Quaternion.Euler(0, 0, -MathF.Atan2(x, y) * 57.29578f);
    }
    public void SetObjText(ulong iId, string? text) { if (GetObjData(iId) is { } data) data.m_kShowName = text; }
    public void SetObjSpriteName(ulong iId, string? spriteName) { if (GetObjData(iId) is { } data) data.m_kSpriteName = spriteName; }
    public void SetObjScale(ulong iId, float x, float y) { if (GetObjData(iId) is { } data) data.m_kScale = new(x, y); }
    public void SetObjActive(ulong iId, bool active) { if (GetObjData(iId) is { } data) data.m_bActive = active; }
    public void SetObjUV(ulong iId, float uvMinX, float uvMinY, float uvMaxX, float uvMaxY) {
        if (GetObjData(iId) is { } data) data.m_kUV = new(uvMinX, uvMinY, uvMaxX, uvMaxY);
    }
    public void SetObjColor(ulong iId, float r, float g, float b, float a) { if (GetObjData(iId) is { } data) data.m_kColor = new(r, g, b, a); }

    /// <summary>On a small map it stands at the edge when it is farther away.</summary>
    public void SetObjUltraVision(ulong iId, bool ultraVision) { if (GetObjData(iId) is { } data) data.m_bUltraVision = ultraVision; }
    public void SetObjUltraOffset(ulong iId, float x, float y) { if (GetObjData(iId) is { } data) data.m_kUltraOffset = new(x, y); }

    // ---- taking away ----

    public bool DelObjById(ulong iId) {
        if (!m_kIdToType.Remove(iId, out var type)) return false;
        if (m_kObjDicByType[(int)type].Remove(iId, out var data)) MCommonObjectPool<MapObjData>.Release(Emptied(data));
        return true;
    }

    /// <summary>Takes away everything of a set of types.</summary>
    public void DelObjByMaskType(ulong iMaskType) {
        m_kRmList.Clear();
        for (int type = 0; type < m_iTypeCount; type++) if ((iMaskType >> type & 1) != 0) m_kRmList.AddRange(m_kObjDicByType[type].Keys);
        foreach (ulong id in m_kRmList) DelObjById(id);
    }

    public void Clear() {
        foreach (var objects in m_kObjDicByType) {
            foreach (var data in objects.Values) MCommonObjectPool<MapObjData>.Release(Emptied(data));
            objects.Clear();
        }
        m_kIdToType.Clear();
        m_kRmList.Clear();
    }

    // Its number still stands for it, and may be asked for again.
    public void Uninit() => Clear();
    public void Release() => Clear();

    // An idle one holds no object of a scene.
    static MapObjData Emptied(MapObjData data) {
        data.Init();
        return data;
    }
}
