using Engine;
using Engine.Scenes;
using static Client.Scripts.Lua;

namespace Client.Scripts;

/// <summary>The modules that a scene was the first to need, in a game whose own scripts run on. What they have begun ends with them.</summary>
sealed class SceneModules(SceneObject comesWith) : IComesWithScene {
    /// <summary>Their code, by its numbers in the registry: as long as it is held, no other lies at the same place.</summary>
    public readonly List<int> Held = [];
    public SceneObject ComesWith => comesWith;
    public bool HasEnded { get; set; }
}

// Who owns what scripts begin: the module where the function is written, not who has called it. So a module of the game may serve scenes and go on.
public sealed unsafe partial class LuaEnv {
    readonly Dictionary<nint, SceneModules> scenes = [];        // by the code of each of their functions
    readonly Dictionary<string, SceneModules> modules = [];     // by the names of those that "require" gives
    (string Module, SceneModules Of) firstNeeded;

    /// <summary>The next "require" of this module, and all that it needs and nobody has yet, belongs to a scene.</summary>
    internal SceneModules BeginScene(string module, SceneObject by) {
        // The same scene may stand elsewhere, too: each has its own of what it needs at its start.
        if (modules.GetValueOrDefault(module) is { } twin) Unload(twin);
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
        Unload(scene);
        foreach (var (code, of) in scenes) if (of == scene) scenes.Remove(code);
        foreach (int number in scene.Held) luaL_unref(State, Registry, number);
        PutBackFunctions();
        foreach (var (what, by) in asked) if (by == scene) what.Cancel();
    }

    /// <summary>Whoever needs its modules next gets new ones.</summary>
    void Unload(SceneModules scene) {
        using var package = Global.Get<LuaTable>("package")!;
        using var loaded = package.Get<LuaTable>("loaded")!;
        foreach (var (name, of) in modules) if (of == scene && modules.Remove(name)) loaded.Set<object?>(name, null);
    }

    /// <summary>A module has been read, and its code is on top.</summary>
    void Claim(nint state, string module) {
        var scene = CallerAt(state);
        if (module == firstNeeded.Module) (scene, firstNeeded) = (firstNeeded.Of, default);
        modules.Remove(module);
        if (scene == null) return;
        modules.Add(module, scene);
        lua_pushvalue(state, -1);
        scene.Held.Add(luaL_ref(state, Registry));
        Claim(CodeOf(state, -1), scene);
    }

    void Claim(nint code, SceneModules scene) {
        scenes[code] = scene;
        foreach (nint inner in CodeIn(code)) Claim(inner, scene);
    }

    /// <summary>The scene that a function belongs to; none for those of the game, and for other values.</summary>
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
            fixed (byte* what = "Sf\0"u8) lua_getinfo(thread, what, &site);
            var scene = SceneOf(thread, -1);
            Pop(thread);
            if (scene != null) return scene;
            string file = site.File;
            if (file != "[C]" && !LuaException.IsOwn(file)) return null;
        }
        return null;
    }
}
