using Engine;
using Engine.Scenes;

namespace Client.Showcase;

/// <summary>Starts the scripts of a scene and lets them run with its frames.</summary>
public sealed class ScriptsShowcase : Component {
    LA_BriskUpdater? updater;

    /// <summary>The module that begins.</summary>
    [Stored] public string Module { get; set; } = "";

    protected override void OnStart() => Begin(true);

    protected override void OnFixedStep() => updater?.FixedUpdate();

    protected override void OnUpdate() => updater?.Update();

    protected override void OnLateUpdate() {
        updater?.LateUpdate();
        updater?.FinalUpdate();
    }

    protected override void OnDestroyed() => LA_LuaManager.Instance.UnInit(true);

    void Begin(bool first) {
        LA_LuaManager.Instance.Init(first);
        LA_LuaManager.Instance.DoRequire(Module);
        updater = LA_LuaManager.Instance.InitLuaUpdater();
    }
}
