using Client.Scripts;
using Engine;
using Engine.Inputs;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>Starts the scripts of a scene and lets them run with its frames. They start anew with the key R, or with their function "Restart".</summary>
public sealed class ScriptsShowcase : Component {
    LA_BriskUpdater? updater;
    readonly List<SceneObject> own = [];
    bool restarts;

    /// <summary>The module that begins.</summary>
    [Stored] public string Module { get; set; } = "";

    protected override void OnStart() => Begin(true);

    protected override void OnFixedStep() => updater?.FixedUpdate();

    protected override void OnUpdate() {
        if (restarts || Input.WentDown(Key.R)) Restart();
        updater?.Update();
    }

    protected override void OnLateUpdate() {
        updater?.LateUpdate();
        updater?.FinalUpdate();
    }

    protected override void OnDestroyed() => LA_LuaManager.Instance.UnInit(true);

    void Begin(bool first, ObjectTranslator? translator = null) {
        ListRoots(own);
        var manager = LA_LuaManager.Instance;
        manager.Init(first, translator);
        manager.GetLuaGlobalEnv()!.Global.Set<Action>("Restart", () => restarts = true);
        try { manager.DoRequire(Module); } catch (LuaException e) { Log.Exception(e); }
        updater = manager.InitLuaUpdater();
    }

    /// <summary>Takes away what the scripts have made and lets them begin again.</summary>
    void Restart() {
        restarts = false;
        var translator = LA_LuaManager.Instance.GetLuaGlobalEnv()?.Translator;
        LA_LuaManager.Instance.UnInit(true);
        var now = new List<SceneObject>();
        ListRoots(now);
        foreach (var root in now.Except(own)) root.DestroyNow();
        Begin(false, translator);
    }

    void ListRoots(List<SceneObject> into) {
        into.Clear();
        for (int i = 0; i < SceneObject.Scene!.RootCount; i++) into.Add(SceneObject.Scene.Root(i));
    }
}
