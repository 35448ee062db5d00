using Client.Audio;
using Client.Base;
using Client.Chat;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Scenes;
using GlobalEvent;
using Vexmoor;
using Vexmoor.Base;
using ZkQS;

namespace Client.Showcase;

/// <summary>The files and managers of the game that a scene wants, also where no game runs around it. What needs them begins when they are there.</summary>
public sealed partial class GameAround : Component {
    readonly ShowcaseFiles files = new();
    bool isOpening;

    /// <summary>Inactive until then. It may leave the scene, and ends with it all the same.</summary>
    [Stored] public SceneObject? Then { get; set; }

    /// <summary>What begins then starts pools and effects by itself, and runs them.</summary>
    [Stored] public bool OnlyFiles { get; set; }

    /// <summary>Effects by name, out of their pool.</summary>
    [Stored] public bool Effects { get; set; } = true;

    /// <summary>Dressed people and animals, out of their pool.</summary>
    [Stored] public bool Figures { get; set; }

    /// <summary>Sounds and films.</summary>
    [Stored] public bool Sound { get; set; }

    /// <summary>Pictures are made as in the game.</summary>
    [Stored] public bool Look { get; set; } = true;

    /// <summary>Milliseconds that files and loads took of this frame.</summary>
    public float Cost { get; private set; }

    /// <summary>All of it is there.</summary>
    public bool HasBegun { get; private set; }

    /// <summary>Comes once, as all of it is there.</summary>
    public event Action? Begun;

    protected override void OnStart() => StartRoutine(files.Open(Look));

    protected override void OnUpdate() {
        double before = OwnTime.Now;
        files.Update();
        Cost = (float)(OwnTime.Now - before) * 1000;
        if (!files.IsReady) return;
        if (!isOpening) {
            isOpening = true;
            if (files.IsOurs) Open();
        }
        if (!HasBegun && (!files.IsOurs || (files.HasLook || !Look) && (HasEffects || !Effects || OnlyFiles))) {
            HasBegun = true;
            if (Then.Alive()) Then.Active = true;
            Begun.Tell();
        }
        if (!files.IsOurs) return;
        if (Sound) AudioManager.Update();
        if (OnlyFiles) return;
        NW_ChatNetworkManager.Running?.UpdateLogic();
        QS_ProfilerRecord.Instance.Update();
        UT_ResourceLoadManager.AsyncLoadCallBackUpdate();
        if (Effects || Figures) UT_PrefabPoolManager.Instance.UpdateLogic();
        if (Effects) RD_GfxManager.Instance.Update();
    }

    // Those that can be asked for by name, and how fine they are on a machine.
    static bool HasEffects => UT_PrefabPoolManager.Instance.rdGfxConfig != null && RD_GfxLodManager.Instance.overrideTable != null;

    void Open() {
        CoreSetting.m_kResourceLoader = UT_ResourceLoadManager.Instance;
        QS_ProfilerRecord.Instance.LuaMemory = static () => (LA_LuaManager.Instance.GetLuaGlobalEnv()?.Memory ?? 0) / 1024.0;
        if (Effects) {
            RD_RenderSetting.DeallocByID = static (type, id, destroy) =>
                UT_PrefabPoolManager.Instance.DeallocByID((UT_PrefabPoolManager.PrefabType)type, id, destroy);
            CoreSetting.m_kPoolNode = new SceneObject("Idle objects").Transform;
            OpenEvents();
        }
        if (!OnlyFiles && (Effects || Figures)) UT_PrefabPoolManager.Instance.Init();
        if (!OnlyFiles && Effects) RD_GfxManager.Instance.Init();
        if (Figures) RD_Utils.Init();
        if (Sound) {
            AudioManager.Instance.Init();
            VideoManager.Instance.Init();
        }
        if (!Effects) return;
        Load<RD_GfxAssetConfig>("gfxassetconfig.asset", static names => UT_PrefabPoolManager.Instance.rdGfxConfig = names);
        Load<RD_GfxLodConfig>("gfxlodconfig.asset", static config => RD_GfxLodManager.Instance.config = config);
        const string overrides = "gfxlodoverridetable.asset";
        if (!LauncherUtils.IsAssetValid(overrides) && RodavadEzovEditorCompatibility.TryLoad(overrides, out RD_GfxLodOverrideTable? carried))
            RD_GfxLodManager.Instance.overrideTable = carried;
        else Load<RD_GfxLodOverrideTable>(overrides, static table => RD_GfxLodManager.Instance.overrideTable = table);
    }

    // Some effects change the whole picture, and ask for it by an event.
    static void OpenEvents() {
        GlobalEventManager.Init(8);
        GlobalEventManager.SetTypeMapping(GlobalEventType.Arguments());
        RD_RenderSetting.PostEffectRequestEventID = GlobalEventType.PostEffectRequest;
        LC_PostEffectEventBridge.Instance.OnPostEffectRequestEvent = RD_GfxManager.Instance.SwitchPostEffect;
        LC_PostEffectEventBridge.Instance.Init();
        LanguageMain.Init(GameLanguage.Change);
    }

    static void Load<T>(string name, Action<T> take) where T : class =>
        NewResourceManager.Instance.AsyncLoadAsset(name, handle => {
            if (handle.GetAsset<T>() is { } asset) take(asset);
        });

    protected override void OnLateUpdate() {
        if (!isOpening || !files.IsOurs || OnlyFiles) return;
        if (Figures) {
            RD_Utils.TickAnimators(Time.Delta);
            RD_Utils.LateUpdate();
            RD_Utils.PostTickAnimators(Time.Delta);
        }
        if (Effects) RD_GfxManager.Instance.LateUpdate();
    }

    protected override void OnDestroyed() {
        if (Then.Alive()) Then.DestroyNow();
        if (isOpening && files.IsOurs) Close();
        files.Close();
    }

    void Close() {
        QS_ProfilerRecord.Instance.LuaMemory = null;
        if (Sound) {
            VideoManager.Instance.SceneObject.DestroyNow();
            AudioManager.Instance.Uninit();
        }
        if (Figures) {
            DOTS_DotsAnimationProxy.UnInit();           // scripts may have begun it
            RD_Utils.UnInit();
            UT_PrefabPoolManager.Instance.UnInit();
        }
        if (Effects) {
            RD_RenderSetting.DeallocByID = null;        // the pool goes with the scene
            RD_GfxManager.Instance.Uninit();
            CoreSetting.m_kPoolNode = null;
            LanguageMain.UnInit();
            LC_PostEffectEventBridge.Instance.Uninit();
            GlobalEventManager.UnInit();
        } else CoreSetting.m_kResourceLoader = null;
    }
}
