using Client.Content;
using Client.Scripts;
using Engine;
using Engine.Scenes;

namespace Client.Scripts;

/// <summary>Answers of the build and the platform, and a few helpers for scenes and paths.</summary>
public static class LA_Utils {
    public const string FILE_EXTENSION = ".lua";

    static readonly List<SceneObject> ms_kSceneRootObjects = [];

    // ---- what the program says it runs on

    public static bool ENGINE_ANDROID => App.Device.Platform == Platform.Android;
    public static bool ENGINE_IOS => App.Device.Platform == Platform.IPhone;
    public static bool ENGINE_WINDOWS => App.Device.Platform == Platform.Windows;
    public static bool ENGINE_PC => !App.Device.IsPhone;

    // ---- build configuration

    /// <summary>The commands for developers are there.</summary>
    public static bool USE_GM => ToolAccess.IsOn;
    public static bool USE_KCP => LauncherConfig.GetBuildConfig("use_kcp", false);
    public static bool ENABLE_DOTS => LauncherConfig.GetBuildConfig("enable_dots", false);

    // ---- fixed in this build

    public static bool ENGINE_EDITOR => false;
    public static bool USE_BUNDLE => false;
    public static bool USE_Qorv_SDK => false;
    public static bool USE_DEVELOPMENT_BUILD => false;
    public static bool USE_UWA => false;
    public static bool USE_QAAUTO => false;
    public static bool USE_YIM => false;
    public static bool CONNECT_GM => false;
    public static bool SKIP_PROTO_VERSION => true;
    public static bool USE_LUAWATCHER => false;
    public static bool LUA_HOTFIX_RELOAD => false;
    public static bool USE_GPM_SDK => false;
    public static bool LUA_HOTFIX_RELOAD_FORCE => false;

    /// <summary>The description of the protocol that came with the program; empty without one.</summary>
    public static string RECOVERY_PROTO_BASE64 {
        get {
            string file = Path.Combine(Folders.Shipped, "LocalProto", "proto.pb.bytes");
            return File.Exists(file) ? Convert.ToBase64String(File.ReadAllBytes(file)) : "";
        }
    }

    /// <summary>Whole seconds of a number of ticks.</summary>
    public static int TotalSeconds(long ticks) => (int)(ticks / TimeSpan.TicksPerSecond);

    /// <summary>The file of a module: "ui.shop" gives "ui/shop.lua".</summary>
    public static string FormatLuaPath(string path) {
        if (path.EndsWith(FILE_EXTENSION, StringComparison.Ordinal)) path = path.Replace(FILE_EXTENSION, "");
        return path.Replace('.', '/') + FILE_EXTENSION;
    }

    // ---- scenes

    /// <summary>The first script component on the root objects.</summary>
    public static LA_LuaComponent? GetSceneRoot(Scene scene) {
        ListRoots(scene);
        foreach (var root in ms_kSceneRootObjects) if (root.Get<LA_LuaComponent>() is { } component) return component;
        return null;
    }

    /// <summary>Hangs an object below the root object that is named like the scene, and gives its script component.</summary>
    public static LA_LuaComponent? SetSceneRoots(Scene scene, SceneObject sceneNode) {
        ListRoots(scene);
        foreach (var root in ms_kSceneRootObjects) {
            if (!string.Equals(root.Name, scene.Name, StringComparison.OrdinalIgnoreCase)) continue;
            sceneNode.Transform.SetParent(root.Transform);
            return sceneNode.Get<LA_LuaComponent>();
        }
        return null;
    }

    static void ListRoots(Scene scene) {
        ms_kSceneRootObjects.Clear();
        for (int i = 0; i < scene.RootCount; i++) ms_kSceneRootObjects.Add(scene.Root(i));
    }

    /// <summary>Looks through everything, inactive objects too.</summary>
    public static SceneObject? FindSceneNode(string name) {
        Log.Warning("注意这个函数很耗，只能用来做工具");
        return Scene.FindAll<Transform>(includeInactive: true).Find(t => t.SceneObject.Name == name)?.SceneObject;
    }

    /// <summary>The first result of a call as a table; none for no results or nil.</summary>
    public static LuaTable? GetLuaTableFromReturn(object?[]? results) => results is [LuaTable table, ..] ? table : null;
}
