using Client.Content;
using Client.Game;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Showcase;

/// <summary>The files, pools and effects of the game, for a scene that runs without it. What needs them begins when they are there.</summary>
public sealed partial class GameAround : Component {
    readonly GameFiles files = new();
    bool isOpening, hasBegun;

    /// <summary>Inactive until then. It may leave the scene, and ends with it all the same.</summary>
    [Stored] public SceneObject? Then { get; set; }

    /// <summary>What begins then starts pools and effects by itself, and runs them.</summary>
    [Stored] public bool OnlyFiles { get; set; }

    protected override void OnStart() => StartRoutine(files.Open());

    protected override void OnUpdate() {
        files.Update();
        if (!files.IsReady) return;
        if (!isOpening) Open();
        if (!hasBegun && (files.HasLook || !files.IsOurs)) {
            hasBegun = true;
            if (Then.Alive()) Then.Active = true;
        }
        if (!files.IsOurs || OnlyFiles) return;
        UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
        UT_PrefabPoolManager.Instance.UpdateLogic();
        RD_GfxManager.Instance.Update();
    }

    void Open() {
        isOpening = true;
        if (!files.IsOurs) return;
        RD_RenderSetting.m_kResourceLoder = CoreSetting.m_kResourceLoader = UT_ResourceLoadManager.Instance;
        RD_RenderSetting.DeallocByID = static (type, id, destroy) => UT_PrefabPoolManager.Instance.DeallocByID((UT_PrefabPoolManager.PrefabType)type, id, destroy);
        CoreSetting.m_kPoolNode = new SceneObject("Idle objects").Transform;
        if (!OnlyFiles) {
            UT_PrefabPoolManager.Instance.Init();
            RD_GfxManager.Instance.Init();
        }
        Load<RD_GfxAssetConfig>("gfxassetconfig.asset", static names => UT_PrefabPoolManager.Instance.rdGfxConfig = names);
        Load<RD_GfxLodConfig>("gfxlodconfig.asset", static config => RD_GfxLodManager.Instance.config = config);
        Load<RD_GfxLodOverrideTable>("gfxlodoverridetable.asset", static table => RD_GfxLodManager.Instance.overrideTable = table);
    }

    static void Load<T>(string name, Action<T> take) where T : class => NewResourceManager.Instance.AsyncLoadAsset(name, handle => { if (handle.GetAsset<T>() is { } asset) take(asset); });

    protected override void OnLateUpdate() { if (isOpening && files.IsOurs && !OnlyFiles) RD_GfxManager.Instance.LateUpdate(); }

    protected override void OnDestroyed() {
        if (Then.Alive()) Then.DestroyNow();
        if (isOpening && files.IsOurs) {
            RD_RenderSetting.DeallocByID = null;        // the pool goes with the scene
            RD_GfxManager.Instance.Uninit();
            CoreSetting.m_kPoolNode = null;
        }
        files.Close();
    }
}
