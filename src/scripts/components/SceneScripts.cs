using Client.Content;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Scripts;

/// <summary>
/// Starts the scripts of a scene and lets them run with its frames. The scene begins anew, with its scripts as they are on the disk, with the key R
/// or their function "Restart". At the end their function Close() is called, if they have one.
/// In a game whose scripts run already they join these: what both call by one name is the same, but for the functions of each
/// frame, of which each has its own. Modules that they were the first to need end with the scene, and so does what these have begun.
/// </summary>
public class SceneScripts : Component, IRenewed {
    /// <summary>The functions of scripts that are called by their names.</summary>
    internal static readonly string[] Called = ["Update", "LateUpdate", "FixedUpdate", "FinalUpdate", "Close"];

    /// <summary>What areas do in each frame where no game does it, and when the scripts of a scene have ended in one that runs on.</summary>
    internal static IReadOnlyList<Action> LateSteps = [], EndSteps = [];

    LA_BriskUpdater? updater;
    LuaEnv? game;                                       // none: the scene is played alone
    SceneModules? modules;                              // of a game
    LuaFunction? close;
    bool isAlone, restarts;

    /// <summary>
    /// The module that begins, such as "showcase.first" for scripts/showcase/first.lua. Its functions Update(delta) and LateUpdate()
    /// run in each frame.
    /// </summary>
    [Stored] public string Module { get; set; } = "";

    /// <summary>More for the scripts to call, before they begin.</summary>
    protected virtual void Prepare(LuaTable globals) { }

    protected override void OnStart() {
        if ((game = LA_LuaManager.Instance.GetLuaGlobalEnv()) != null) {
            Join(game);
            return;
        }
        if (Scene.Find<LuaErrorPanel>() == null) SceneObject.Add<LuaErrorPanel>();
        isAlone = true;
        var manager = LA_LuaManager.Instance;
        manager.Init(true);
        var globals = manager.GetLuaGlobalEnv()!.Global;
        globals.Set<Action>("Restart", () => restarts = true);
        Prepare(globals);
        Require();
        updater = manager.InitLuaUpdater();
    }

    protected override void OnFixedStep() => updater?.FixedUpdate();

    protected override void OnUpdate() {
        if (game != null) {
            if (game != LA_LuaManager.Instance.GetLuaGlobalEnv()) updater = null;      // it begins anew
            updater?.Update();
            return;
        }
        if (restarts || Input.WentDown(Key.R) && !TextInput.IsOn) Restart();
        TimerProxy.OnTickAlone();
        updater?.Update();
    }

    protected override void OnLateUpdate() {
        updater?.LateUpdate();
        if (game == null) for (int i = 0; i < LateSteps.Count; i++) LateSteps[i]();
        updater?.FinalUpdate();
    }

    protected override void OnDestroyed() { if (isAlone) End(); else Leave(); }

    /// <summary>The scene goes, and in a game so does what these have begun there. When it comes back, they begin anew.</summary>
    public void Leave() {
        if (modules == null || game != LA_LuaManager.Instance.GetLuaGlobalEnv()) return;
        updater = null;
        Run(close);
        game!.EndScene(modules);
        modules = null;
        foreach (var step in EndSteps) step.Tell();
    }

    void IRenewed.Renew() {
        Leave();
        StartAgain();
    }

    void Join(LuaEnv env) {
        var globals = env.Global;
        var ofGame = Array.ConvertAll(Called, globals.Get<LuaFunction>);
        foreach (string name in Called) globals.Set<LuaFunction?>(name, null);
        Prepare(globals);
        modules = env.BeginScene(Module, SceneObject);
        Require();
        (updater = new()).Restart(env);
        close = globals.Get<LuaFunction>("Close");
        for (int i = 0; i < Called.Length; i++) globals.Set(Called[i], ofGame[i]);
    }

    void Require() {
        try {
            LA_LuaManager.Instance.DoRequire(Module);
        } catch (LuaException e) {
            Log.Write(LogKind.Exception, LuaException.WithFiles(e.Message), LuaException.WithFiles(e.StackTrace));
        }
    }

    static void Run(LuaFunction? close) {
        try { close?.Run(); } catch (LuaException e) { Log.Exception(e); }
    }

    static void End() {
        Run(LA_LuaManager.Instance.GetLuaGlobalEnv()?.Global.Get<LuaFunction>("Close"));
        LA_LuaManager.Instance.UnInit(true);
    }

    void Restart() {
        restarts = false;
        ScriptSource.UseProject();
        LA_LuaManager.Instance.GetLuaGlobalEnv()!.BeginsAnew = true;
        Scene.Load(SceneObject.Scene!.Name);
    }
}
