using Engine;
using Engine.Scenes;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>The modules that a scene was the first to need, in a game whose own scripts run on. What they have begun ends with them.</summary>
sealed class SceneModules(SceneObject comesWith) : IComesWithScene {
    public readonly List<string> Names = [];
    public SceneObject ComesWith => comesWith;
    public bool HasEnded { get; set; }
}

// Who owns what scripts begin: the module where the function is written, not who has called it. So a module of the game may serve scenes and go on.
public sealed unsafe partial class LuaEnv {
    readonly Dictionary<string, SceneModules> scenes = [];      // by what Lua calls the code of each of their modules
    (string Module, SceneModules Of) firstNeeded;

    /// <summary>The next "require" of this module, and all that it needs and nobody has yet, belongs to a scene.</summary>
    internal SceneModules BeginScene(string module, SceneObject by) {
        using var package = Global.Get<LuaTable>("package")!;
        using var loaded = package.Get<LuaTable>("loaded")!;
        loaded.Set<object?>(module, null);              // it begins each time the scene does
        firstNeeded = (module, new(by));
        return firstNeeded.Of;
    }

    internal void EndScene(SceneModules scene) {
        if (State == 0) return;
        LeaveEvents(scene);
        scene.HasEnded = true;
        using var package = Global.Get<LuaTable>("package")!;
        using var loaded = package.Get<LuaTable>("loaded")!;
        foreach (string name in scene.Names) loaded.Set<object?>(name, null);
        foreach (var (code, of) in scenes) if (of == scene) scenes.Remove(code);
        PutBackFunctions();
        foreach (var (what, by) in asked) if (by == scene) what.Cancel();
    }

    /// <summary>A module has been read, and its code is on top.</summary>
    void Claim(nint state, string module) {
        var scene = CallerAt(state);
        if (module == firstNeeded.Module) (scene, firstNeeded) = (firstNeeded.Of, default);
        string code = CodeOf(state, -1);
        if (scene == null) {
            scenes.Remove(code);
            return;
        }
        scene.Names.Add(module);
        scenes[code] = scene;
    }

    /// <summary>The scene that a function belongs to; none for those of the game.</summary>
    internal SceneModules? SceneOf(nint state, int index) => scenes.Count == 0 ? null : scenes.GetValueOrDefault(CodeOf(state, index));

    /// <summary>Whose code has called the program.</summary>
    internal ICanEnd Caller {
        get {
            if (scenes.Count == 0) return this;
            nint thread = State;
            while (ResumedBy(thread) is var inner and not 0) thread = inner;
            return CallerAt(thread) ?? (ICanEnd)this;
        }
    }

    SceneModules? CallerAt(nint thread) {
        if (scenes.Count == 0) return null;
        Site site;
        for (int level = 0; lua_getstack(thread, level, &site) != 0; level++) {
            fixed (byte* what = "S\0"u8) lua_getinfo(thread, what, &site);
            string code = site.File;
            if (code != "[C]" && !LuaException.IsOwn(code)) return scenes.GetValueOrDefault(code);
        }
        return null;
    }

    static string CodeOf(nint state, int index) {
        Site site;
        lua_pushvalue(state, index);
        fixed (byte* what = ">S\0"u8) lua_getinfo(state, what, &site);
        return site.File;
    }
}
