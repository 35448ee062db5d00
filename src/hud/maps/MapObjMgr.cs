using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Scenes;

namespace Client.Hud;

/// <summary>All maps: pools of what stands on them, which scripts fill, and views that draw them. Scripts choose the numbers of both.</summary>
public sealed class MapObjMgr : MSingleton<MapObjMgr> {
    const string Someone = "map_img_player_enemy.png", Friend = "map_img_player_team.png", Step = "map_img_drop_001.png", Goal = "map_img_arr_002.png";

    /// <summary>The icon of what is added without one. Siege weapons have none.</summary>
    public static readonly Dictionary<MapObjType, string> s_kTypeToSpriteName = new() {
        [MapObjType.None] = Someone,
        [MapObjType.NPC] = Friend,
        [MapObjType.CollectionGrass] = Someone,
        [MapObjType.CollectionMine] = Someone,
        [MapObjType.CollectionWood] = Someone,
        [MapObjType.TrsDoor] = "map_icon_mini_transfer_point.png",
        [MapObjType.AOINPC] = Someone,
        [MapObjType.AOIMonster] = Someone,
        [MapObjType.Ally] = "map_img_player_guild.png",
        [MapObjType.AOIEnemy] = Someone,
        [MapObjType.Teammate] = Friend,
        [MapObjType.AOIEliteMonster] = "common_icon_monster_elite.png",
        [MapObjType.AOIMINI] = "common_icon_monster_mini.png",
        [MapObjType.AOIMVP] = "common_icon_monster_mvp.png",
        [MapObjType.Path] = Step,
        [MapObjType.PathDest] = Goal,
        [MapObjType.GuidePath] = Step,
        [MapObjType.GuidePathDest] = Goal,
        [MapObjType.TeamFlag] = Someone,
        [MapObjType.Top] = Someone
    };

    readonly Dictionary<ulong, MapObjectPool> m_kMapObjectPools = [];
    readonly Dictionary<ulong, MapView> m_kMapViews = [];
    Transform? player;

    /// <summary>Texts and fonts of the maps; none before the data of the HUD have come.</summary>
    public MapConfigData? MapConfigData { get; private set; }
    /// <summary>What icons are drawn with.</summary>
    public Material? MapSpriteMeshMaterial { get; private set; }
    /// <summary>What the pictures of maps are drawn with.</summary>
    public Material? MapBgMeshMaterial { get; private set; }
    /// <summary>Views can draw.</summary>
    public bool ResourceReady { get; private set; }

    /// <summary>Whom the maps follow; without one the player of the world.</summary>
    public Transform? CurrentPlayer { get => player.Alive() ? player : null; set => player = value; }

    internal Transform? Player => CurrentPlayer ?? LC_WorldManager.Instance.GetPlayer();

    /// <summary>What the maps are drawn with has come. Views that were made before can draw from now on.</summary>
    public void InitResources(MapConfigData? kMapConfigData, Material? kMapSpriteMeshMaterial, Material? kMapBgMeshMaterial) {
        (MapConfigData, MapSpriteMeshMaterial, MapBgMeshMaterial, ResourceReady) = (kMapConfigData, kMapSpriteMeshMaterial, kMapBgMeshMaterial, true);
        foreach (var view in m_kMapViews.Values) view.InitRenderer();
    }

    /// <summary>The HUD has given back what maps are drawn with. Views that have it go on, others wait until the HUD starts anew.</summary>
    internal void ForgetResources() => (MapConfigData, MapSpriteMeshMaterial, MapBgMeshMaterial, ResourceReady) = (null, null, null, false);

    /// <summary>Ends all views as well.</summary>
    public override void Uninit() {
        base.Uninit();
        ForgetScripts();
        ForgetResources();
    }

    /// <summary>All views and pools are made by scripts, and end with them.</summary>
    internal void ForgetScripts() {
        foreach (var view in m_kMapViews.Values) view.Release();
        m_kMapViews.Clear();
        ClearAllPool();
        m_kMapObjectPools.Clear();
        player = null;
    }

    /// <summary>Every second frame: all maps follow the player and are drawn.</summary>
    public void Update(float deltaTime) {
        foreach (var pool in m_kMapObjectPools.Values) pool.KeepPlaces();
        foreach (var view in m_kMapViews.Values) {
            view.UpdateOffset();
            view.Draw();
        }
    }

    public void LateUpdate() { foreach (var view in m_kMapViews.Values) view.OnLateUpdate(); }

    // ---- what stands on maps ----

    /// <summary>The pool of that number.</summary>
    public MapObjectPool GetOrCreateMapObjectPool(ulong id) {
        if (m_kMapObjectPools.TryGetValue(id, out var known)) return known;
        var pool = new MapObjectPool();
        pool.Init();
        return m_kMapObjectPools[id] = pool;
    }

    /// <summary>Empties it and forgets its number.</summary>
    public void DestroyMapObjectPool(ulong id) { if (m_kMapObjectPools.Remove(id, out var pool)) pool.Clear(); }

    /// <summary>Empties all pools.</summary>
    public void ClearAllPool() { foreach (var pool in m_kMapObjectPools.Values) pool.Clear(); }

    // ---- who draws them ----

    /// <summary>The view of that number, made if there is none.</summary>
    public MapView CreateMapView(ulong id) {
        if (!m_kMapViews.TryGetValue(id, out var view)) m_kMapViews[id] = view = new(id.ToString());
        view.InitRenderer();                            // also one that has ended itself
        return view;
    }

    /// <summary>The view of that number, or none.</summary>
    public MapView? GetMapView(ulong id) => m_kMapViews.GetValueOrDefault(id);

    /// <summary>Ends a view; it can't be used afterwards.</summary>
    public void DestroyMapView(ulong id) { if (m_kMapViews.Remove(id, out var view)) view.Release(); }
}
