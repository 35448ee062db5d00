/*
 * Loads a config, a background texture and panel prefabs, then hands out panels by number and
 * takes them back. Init starts the load, or only sees to the mesh when an earlier one is Ready;
 * the last answer runs OnLoadAssetsComplete, which builds the templates that AddMeshUI makes
 * panels from. A panel's number is its index in m_kMeshUIGroupList. The lists of active and
 * clickable numbers must change together with that array, since the frame code looks their groups
 * up without a null check.
 */
using Client.Base;
using Client.Hud;
using Client.Stage;
using Client.UI;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using Vexmoor.Base;
using ZkAsset;

namespace HUDUber;

/// <summary>Panels over moving things: hundreds of them, drawn as one mesh. Scripts use them through <see cref="MeshUIUtils"/>.</summary>
public sealed partial class MeshUIManager : SingletonBehaviour<MeshUIManager> {
    public enum InitState { NotStarted, LoadingAssets, Ready, Failed }

    const string CONFIG_PATH = "meshuiconfig.asset";
    const int Depth = -7;                               // among what hovers over the world: behind combat words, before plates

    readonly Dictionary<int, Panel> m_kPanelTemplate = [];
    readonly List<(MeshUIPrefabConfig Config, HUDPrefabScriptPanel Script)> m_kCachedPrefabs = [];
    readonly MeshUIGroup?[] m_kMeshUIGroupList = new MeshUIGroup?[MeshUIJobManager.MaxPanelCount];
    readonly Pool<MeshUIGroup> m_kMeshUIGroupPool = new(static () => new());
    readonly Queue<int> m_iAvailMeshUIGroupQue = new();
    readonly List<int> m_kActivePanelIds = new(128), m_kClickablePanelList = [];
    readonly MeshUIFontHelper m_kFontHelper = new();
    MeshUIConfig m_kConfig = null!;
    MeshUIAnimManager? animations;
    Texture2D? kBGTexture;
    Material? material;
    MMeshGraphic? graphic;
    UIRect? m_kCanvasRect;
    InitState m_eInitState;
    int m_iAvailMeshUIGroupIdx, m_iTotalAssetCount, m_iLoadedAssetCount, startNumber;
    bool isRunning;

    /// <summary>Between start and end. What is loaded stays beyond that.</summary>
    internal bool IsRunning => isRunning;

    /// <summary>
    /// Gets the number of the panel and of the node that OnClick has found. UnInit empties it, so
    /// it must be set again for each start.
    /// </summary>
    public Action<int, int>? DispatchClickFun { get; set; }

    public InitState GetInitState() => m_eInitState;
    public bool IsReady() => m_eInitState == InitState.Ready;
    public MeshUIFontHelper GetFontHelper() => m_kFontHelper;

    // ---- start and end ----

    /// <summary>Loads everything; panels can be added when it <see cref="IsReady"/>.</summary>
    public override void Init() {
        if (isRunning) {
            Log.Warning("[MeshUIManager] Init already called");
            return;
        }
        isRunning = true;
        Graphic.Init();
        m_kCanvasRect = LC_WorldManager.Instance.m_kUIHUDRect;
        if (IsReady()) InitMesh(); else StartLoadConfig();
    }

    public override void Uninit() => UnInit();

    /// <summary>Takes all panels away. What is loaded stays for the next start.</summary>
    public void UnInit() {
        // RemoveMeshUI takes numbers out of this very list, so the loop needs a copy.
        foreach (int id in m_kActivePanelIds.ToArray()) RemoveMeshUI(id);
        graphic?.mesh?.DrawOnly(0, 0);
        HUD_DisplayMgr.singleton.Room.Signs.Clear();
        (DispatchClickFun, isRunning) = (null, false);
        // A finished load survives, and the next Init only needs InitMesh. One that failed or is
        // under way goes back to NotStarted, and Init loads again.
        if (IsReady()) return;
        startNumber++;                                  // answers that still come don't count
        m_eInitState = InitState.NotStarted;
        m_kCachedPrefabs.Clear();
    }

    protected override void OnDestroyed() {
        base.OnDestroyed();
        if (animations.Alive()) animations.SceneObject.Destroy();       // its frames lie in the textures that go here
        m_kFontHelper.UnInitFont();
        textureArray.Destroy();
        material.Destroy();
    }

    void StartLoadConfig() {
        m_eInitState = InitState.LoadingAssets;
        // Each callback remembers the number of its start. If UnInit comes before the answer,
        // startNumber goes from 0 to 1 while the callback still holds 0, and the answer is dropped
        // instead of mixing with the next load.
        int start = startNumber;
        CoreSetting.m_kResourceLoader!.LoadUObjectAsync(CONFIG_PATH, loaded => {
            if (start != startNumber) return;
            if (loaded is MeshUIConfig config) {
                m_kConfig = config;
                StartLoadAssets();
            } else {
                m_eInitState = InitState.Failed;
                Log.Error("[MeshUIManager] Config load failed: MeshUIConfig.asset is Null");
            }
        });
    }

    void StartLoadAssets() {
        var (loader, start) = (CoreSetting.m_kResourceLoader!, startNumber);
        (m_iLoadedAssetCount, m_iTotalAssetCount) = (0, m_kConfig.prefabs.Count + 1);
        // The counts are set before the first request, so even an answer that comes at once is
        // counted. The background is the extra 1: three prefabs need four answers.
        loader.LoadUObjectToID(m_kConfig.transparentBgPath, (int)LoadType.Sprite, id => {
            if (start != startNumber) return;
            kBGTexture = loader.GetIDObjectByType<Sprite>(id)?.Texture as Texture2D;
            if (kBGTexture == null) OnLoadFailed("Failed to load background texture: " + m_kConfig.transparentBgPath);
            else Count();
        });
        foreach (var prefab in m_kConfig.prefabs)
            loader.LoadUObjectToID(prefab.path, id => {
                if (start != startNumber) return;
                if ((loader.GetIDObject(id) as SceneObject)?.Get<HUDPrefabScriptPanel>() is { } script) {
                    m_kCachedPrefabs.Add((prefab, script));
                    Count();
                } else OnLoadFailed("Prefab missing HUDPrefabScriptPanel: " + prefab.path);
            });
    }

    /// <summary>
    /// After a failure nothing counts any more, so late answers can't complete the load; the state
    /// stays Failed until UnInit.
    /// </summary>
    void Count() { if (m_eInitState != InitState.Failed && ++m_iLoadedAssetCount == m_iTotalAssetCount) OnLoadAssetsComplete(); }

    void OnLoadFailed(string reason) {
        m_eInitState = InitState.Failed;
        m_kCachedPrefabs.Clear();
        Log.Error("[MeshUIManager] Load failed: " + reason);
    }

    void OnLoadAssetsComplete() {
        // The copy comes first because the mesh, the texture array and the font all use this one
        // material. InitAtlas also needs kBGTexture, with which it clears each new atlas.
        material = m_kConfig.material?.Copy();
        InitMesh();
        InitAtlas();
        m_kFontHelper.InitFont(material);
        MeshUIJobManager.Instance.Init();
        foreach (var (config, script) in m_kCachedPrefabs) {
            var panel = (Panel)script.Build(null);
            panel.m_kPanelName = config.path;
            // Prefabs come in the order in which they were loaded, so of two with the same index
            // the later answer wins. One that is refused here doesn't stop the others; AddMeshUI
            // returns -1 for its index.
            if (panel.HasRightNumbers) m_kPanelTemplate[config.index] = panel;
            else Log.Error($"[MeshUIManager] The nodes of {config.path} must be numbered from top to bottom, and counted in m_iChildCount");
        }
        m_kCachedPrefabs.Clear();
        m_eInitState = InitState.Ready;
        animations = MeshUIAnimManager.Instance;
        animations.Init();
    }

    void InitMesh() {
        // A mesh object that still lives is used again by the next start. Without a canvas graphic
        // may stay null, which the frame code allows for.
        if (graphic is { gameObj: { } shown } && shown.Alive() || !m_kCanvasRect.Alive()) return;
        graphic = new(m_kCanvasRect, "MeshUI", material, Depth, m_kCanvasRect.SceneObject.Layer);
    }

    // ---- panels ----

    /// <summary>A panel over something that may move, by the number of its template; -1 when there can't be one now.</summary>
    public int AddMeshUI(Transform? root, int templateIndex) {
        if (!IsReady() || !isRunning) {
            Log.Warning($"[MeshUIManager] Not ready! State: {m_eInitState}");
            return -1;
        }
        if (!root.Alive() || Graphic.m_MeshUIJobManagerInst.IsOverSize()) return -1;
        if (!m_kPanelTemplate.TryGetValue(templateIndex, out var template)) {
            Log.Error($"Can't Find Template {templateIndex}");
            return -1;
        }
        // Taken only after the other checks, so a refused request uses up no number.
        int id = GetMeshUIID();
        if (id < 0) return -1;
        var group = m_kMeshUIGroupPool.Take();
        group.m_kRoot = root;
        // Gives the panel a place even if its root goes before the first frame reads it.
        group.m_kPrePos = root.Position;
        group.m_kPanel = template.BuildNew(id);
        m_kMeshUIGroupList[id] = group;
        m_kActivePanelIds.Add(id);
        if (group.m_kPanel.HasClickableNode()) m_kClickablePanelList.Add(id);
        return id;
    }

    public void RemoveMeshUI(int id) {
        // A second removal finds null and ends here. Otherwise the number would be queued twice,
        // and two panels would later share it.
        if (!IsId(id, "RemoveMeshUI") || m_kMeshUIGroupList[id] is not { } group) return;
        group.m_kPanel.ReleasePanel();
        m_kMeshUIGroupPool.GiveBack(group);
        m_kClickablePanelList.Remove(id);
        m_iAvailMeshUIGroupQue.Enqueue(id);
        m_kActivePanelIds.Remove(id);
        m_kMeshUIGroupList[id] = null;
    }

    // New numbers first, then those that came back.
    int GetMeshUIID() {
        // A number rests as long as possible, so that one kept after removal doesn't soon mean
        // another panel: after 0, 1 and 2, with 1 removed, the next is 3. Only when the whole
        // array has been handed out does 1 come back, the longest free first.
        if (m_iAvailMeshUIGroupIdx < m_kMeshUIGroupList.Length) return m_iAvailMeshUIGroupIdx++;
        if (m_iAvailMeshUIGroupQue.TryDequeue(out int id)) return id;
        MDebug.singleton.AddErrorLog("MeshUI 分配失败， 当前使用MeshUI Panel数已达上限");
        return -1;
    }

    public Panel? GetPanel(int id) => IsId(id, "GetPanel") ? m_kMeshUIGroupList[id]?.m_kPanel : null;
    public Graphic? GetNode(int id, int nodeIndex) => GetNode(GetPanel(id), nodeIndex);

    public Graphic? GetNode(Panel? panel, int nodeIndex) {
        if (panel == null) return null;
        // As uint a negative index becomes huge, so one comparison checks both ends.
        if ((uint)nodeIndex < (uint)panel.m_kNodeList.Count) return panel.m_kNodeList[nodeIndex];
        MDebug.singleton.AddLogF(" MeshUI {0} Can't Find Node With Idx: {1}", panel.m_iMeshUIId, nodeIndex);
        return null;
    }

    /// <summary>
    /// With a null root the panel stays where it was last, at m_kPrePos.
    /// </summary>
    public void SetPanelRoot(int id, Transform? root) { if (IsId(id, "SetPanelRoot") && m_kMeshUIGroupList[id] is { } group) group.m_kRoot = root; }

    static bool IsId(int id, string asker) {
        if ((uint)id < MeshUIJobManager.MaxPanelCount) return true;
        MDebug.singleton.AddErrorLog($"{asker} Ivalid MeshuiId {id}");
        return false;
    }
}
