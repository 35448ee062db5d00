using Client.Base;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Showcase;

/// <summary>Effects by name out of their pool, for a scene that runs without the game around it.</summary>
public sealed class EffectsShowcase : SceneScripts {
    readonly GameFiles files = new();
    bool isOpening;

    protected override void Prepare(LuaTable globals) => globals.Set<Func<bool>>("CanPlayEffects", static () => UT_PrefabPoolManager.Instance.rdGfxConfig != null && RD_GfxLodManager.Instance.overrideTable != null);

    protected override void OnStart() {
        StartRoutine(files.Open());
        base.OnStart();
    }

    protected override void OnUpdate() {
        files.Update();
        if (files.IsReady && files.IsOurs) {
            if (!isOpening) Open();
            UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
            UT_PrefabPoolManager.Instance.UpdateLogic();
            RD_GfxManager.Instance.Update();
        }
        base.OnUpdate();
    }

    protected override void OnLateUpdate() {
        if (isOpening) RD_GfxManager.Instance.LateUpdate();
        base.OnLateUpdate();
    }

    void Open() {
        isOpening = true;
        RD_RenderSetting.m_kResourceLoder = CoreSetting.m_kResourceLoader = UT_ResourceLoadManager.Instance;
        RD_RenderSetting.DeallocByID = static (type, id, destroy) => UT_PrefabPoolManager.Instance.DeallocByID((UT_PrefabPoolManager.PrefabType)type, id, destroy);
        CoreSetting.m_kPoolNode = new SceneObject("Idle effects").Transform;
        UT_PrefabPoolManager.Instance.Init();
        RD_GfxManager.Instance.Init();
        Load<RD_GfxAssetConfig>("gfxassetconfig.asset", static names => UT_PrefabPoolManager.Instance.rdGfxConfig = names);
        Load<RD_GfxLodConfig>("gfxlodconfig.asset", static config => RD_GfxLodManager.Instance.config = config);
        Load<RD_GfxLodOverrideTable>("gfxlodoverridetable.asset", static table => RD_GfxLodManager.Instance.overrideTable = table);
    }

    static void Load<T>(string name, Action<T> take) where T : class => NewResourceManager.Instance.AsyncLoadAsset(name, handle => { if (handle.GetAsset<T>() is { } asset) take(asset); });

    protected override void OnDestroyed() {
        base.OnDestroyed();
        if (isOpening) {
            RD_RenderSetting.DeallocByID = null;        // the pool goes with the scene
            RD_GfxManager.Instance.Uninit();
            CoreSetting.m_kPoolNode = null;
        }
        files.Close();
    }
}
