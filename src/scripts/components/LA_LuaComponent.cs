/*
 * Makes a script instance for a scene object and fills it with the values stored on the component.
 * InitLua requires the module, calls its "New", keeps the instance, sets "sceneNode", "transform"
 * and the exported variables, and only then calls "OnLoad", so that the hook finds them all. An
 * entry is written only if the instance's "ExportConfigs" names its variable with the same form
 * and type. The methods that write values rely on m_kLuaEnv, which _createLuaInstance sets before
 * them. Of the ways to let the instance go, only UnInitLua can call "OnUnLoad".
 */
using Client.Base;
using Client.Scripts;
using Engine;
using Engine.Scenes;

namespace Client.Scripts;

/// <summary>
/// Binds a class of the scripts to a scene object. The class says in <c>ExportConfigs</c> which values it wants;
/// those that are set here are written into the new instance.
/// </summary>
public partial class LA_LuaComponent : Component, IRenewed {
    /// <summary>
    /// Shared by all components and open to replacement. Mismatches found by checkExportConfig go
    /// to Log.Error directly and do not pass through here.
    /// </summary>
    public static Action<string> LogError = static text => Log.Error(text);

    /// <summary>The module that gives the class.</summary>
    [Stored] public string m_kLuaFileShortPath = "";
    // For scripts, where the object is a component of an external UI package.
    [Stored] public bool m_bPackageComponent;
    [Stored] public string m_kPackageName = "";
    [Stored] public string m_kPackageComponentName = "";

    [Stored] public List<LA_LuaExportEntry_POD> m_kExportEntries_POD = [];
    [Stored] public List<LA_LuaExportEntry_PODArray> m_kExportEntries_PODArray = [];
    [Stored] public List<LA_LuaExportEntry_SingleNode> m_kExportEntries_SingleNode = [];
    [Stored] public List<LA_LuaExportEntry_MultiNode> m_kExportEntries_MultiNode = [];
    [Stored] public List<LA_LuaExportEntry_Dictionary> m_kExportEntries_Dictionary = [];

    /// <summary>
    /// Kept between calls, and fetched again once it is closed.
    /// </summary>
    LuaEnv? m_kLuaEnv;
    LuaTable? m_kLuaInstanceTable;

    public LuaTable? GetLuaInstanceTable() => m_kLuaInstanceTable;

    /// <summary>Makes an instance of the class and, if wanted, calls its "OnLoad".</summary>
    public LuaTable? InitLua(bool bAutoOnLoad) {
        // Null means that the failure has been logged. A module or "New" that returns something
        // other than a table throws instead. Calling this again replaces the former instance
        // without its "OnUnLoad".
        var instance = exportDataToLua();
        if (instance == null) return null;
        if (bAutoOnLoad) CallHook(instance, "OnLoad");
        return instance;
    }

    /// <summary>Forgets the instance, and calls its "OnUnLoad" if wanted.</summary>
    public void UnInitLua(bool bAutoOnUnLoad) {
        var instance = m_kLuaInstanceTable;
        m_kLuaInstanceTable = null;                     // first: the hook may end it again, or fail
        // The pattern also fails on null, so a second call does nothing; in a closed environment
        // the hook cannot run any more.
        if (bAutoOnUnLoad && instance is { Env.IsClosed: false }) CallHook(instance, "OnUnLoad");
    }

    public void UnInitLua(LuaTable? table) { }

    /// <summary>Forgets the instance without telling it. Whoever was given it may go on using it.</summary>
    public void UnloadLuaScript() => m_kLuaInstanceTable = null;

    void IRenewed.Renew() => UnloadLuaScript();

    protected override void OnDestroyed() {
        UnloadLuaScript();
        m_kLuaEnv = null;
    }

    void CallHook(LuaTable instance, string hook) {
        using var function = instance.Get<LuaFunction>(hook);
        if (function == null) LogError.Tell($"can't find '{hook}' function {m_kLuaFileShortPath}");
        else function.Run(instance);
    }

    // ---- the instance

    LuaTable? exportDataToLua() {
        var instance = _createLuaInstance();
        if (instance == null) {
            LogError.Tell("[LA_LuaComponent:InitLua] Can not create lua instance table.lua file path:" + m_kLuaFileShortPath);
            return null;
        }
        // Kept before the values are written, since "AddComponent" runs script code that may
        // already ask for this instance.
        m_kLuaInstanceTable = instance;
        instance.Set("sceneNode", SceneObject);
        instance.Set("transform", Transform);
        ExportValues(instance);
        return instance;
    }

    LuaTable? _createLuaInstance() {
        if (m_kLuaEnv is null or { IsClosed: true }) m_kLuaEnv = LA_LuaManager.Instance.GetLuaGlobalEnv();
        if (m_kLuaEnv == null) {
            LogError.Tell("[LA_LuaComponent:_createLuaInstance] Can not find 'LuaEnv'.");
            return null;
        }
        using var type = FirstTable(LA_LuaManager.Instance.DoRequire(m_kLuaFileShortPath), $"the module \"{m_kLuaFileShortPath}\"");
        if (type == null) {
            LogError.Tell($"Lua Component fail,lua file:{m_kLuaFileShortPath}  game object:{SceneObject.Name}");
            return null;
        }
        using var make = type.Get<LuaFunction>("New");
        // "New" gets the object's name and the object, without the class ahead of them.
        if (make != null) return FirstTable(make.Call(SceneObject.Name, SceneObject), $"New of \"{m_kLuaFileShortPath}\"");
        LogError.Tell("Lua Component fail " + m_kLuaFileShortPath);
        return null;
    }

    /// <summary>None for no results or nil; anything else but a table throws.</summary>
    static LuaTable? FirstTable(object?[]? results, string of) => results switch {
        null or [null, ..] => null,
        [LuaTable table, ..] => table,
        [] => throw new IndexOutOfRangeException($"{of} must return a table, not nothing"),
        _ => throw new InvalidCastException($"{of} must return a table, not {results[0]}")
    };

    // ---- values that are set on the component

    void ExportValues(LuaTable instance) {
        // A class without "ExportConfigs" wants no values, and the entries are passed over
        // silently. If two entries of one form name the same variable, the later one wins.
        using var configs = instance.Get<LuaTable>("ExportConfigs");
        if (configs == null) return;
        // An empty text is not written, so a default that the class has set itself stays.
        foreach (var entry in m_kExportEntries_POD)
            if (checkExportConfig(configs, entry.m_kVariableName, "pod", entry.m_kExportType) && !string.IsNullOrEmpty(entry.m_kPODStr))
                instance.Set(entry.m_kVariableName, Parsed(entry.m_kPODStr, entry.m_kExportType));
        foreach (var entry in m_kExportEntries_PODArray)
            if (checkExportConfig(configs, entry.m_kVariableName, "mpod", entry.m_kExportType)) RegisterList(instance, entry);
        foreach (var entry in m_kExportEntries_SingleNode)
            if (checkExportConfig(configs, entry.m_kVariableName, "sn", entry.m_kExportType)) RegisterNode(instance, entry);
        // Keys are positions counted from 1, as Lua does.
        foreach (var entry in m_kExportEntries_MultiNode)
            if (checkExportConfig(configs, entry.m_kVariableName, "mn", entry.m_kExportType) && entry.m_kNodeSceneNodes is { } nodes)
                RegisterNodes(instance, entry, nodes, static (_, i) => i + 1);
        // Keys come from the list of names at the same index; where that list is shorter the key
        // is null, and RegisterNodes reports it.
        foreach (var entry in m_kExportEntries_Dictionary)
            if (checkExportConfig(configs, entry.m_kVariableName, "dic", entry.m_kExportType) && entry.m_kNodeSceneNodes is { } nodes)
                RegisterNodes(instance, entry, nodes, static (entry, i) => ((LA_LuaExportEntry_Dictionary)entry).m_kNodeNames?.ElementAtOrDefault(i));
    }

    /// <summary>Whether the class wants this variable, and in this form.</summary>
    static bool checkExportConfig(LuaTable configs, string variableName, string kind, string valueType) {
        // With ExportConfigs.speed = { export = "pod", type = "number" }, a single "number" entry
        // for "speed" passes; one from the list of arrays arrives as "mpod" and is refused with a
        // log. A variable that the class does not name is refused without one.
        using var cfg = configs.Get<LuaTable>(variableName);
        if (cfg == null) return false;
        string? export = cfg.Get<string>("export"), type = cfg.Get<string>("type");
        if (export != kind) {
            Log.Error($"The export config error,lua config need '{export}'export type, but config export type is:{kind}");
            return false;
        }
        if (type == valueType) return true;
        Log.Error($"{variableName} The export config error,lua config need '{type}'value type, but value type is:{valueType}");
        return false;
    }

    static object Parsed(string text, string type) => type == "number" ? UT_Math.ParseInt(text) : text;

    void RegisterList(LuaTable instance, LA_LuaExportEntry_PODArray entry) {
        // A null or empty list leaves the variable untouched instead of setting an empty table.
        if (entry.m_kPODStrs is not { Count: > 0 } texts) return;
        using var list = m_kLuaEnv!.NewTable();
        for (int i = 0; i < texts.Count; i++) list.Set(i + 1, Parsed(texts[i], entry.m_kExportType));
        instance.Set(entry.m_kVariableName, list);
    }

    void RegisterNode(LuaTable instance, LA_LuaExportEntry_SingleNode entry) {
        var node = entry.m_kNodeSceneNode;
        if (!node.Alive()) return;
        // Without a class name the script gets the component itself; with one it gets the table
        // that its own "AddComponent" returns for that component.
        if (string.IsNullOrEmpty(entry.m_kLuaClassName)) {
            instance.Set(entry.m_kVariableName, node);
            return;
        }
        using var add = FindAdd(instance);
        using var type = m_kLuaEnv!.Global.Get<LuaTable>(entry.m_kLuaClassName);
        if (add == null) return;
        using var made = FirstTable(add.Call(instance, entry.m_kVariableName, type, node), "AddComponent");
        instance.Set(entry.m_kVariableName, made);
    }

    /// <summary>
    /// Collects the components in one Lua table under the keys of keyOf. With a class name each is
    /// first wrapped by "AddComponent", under a name made of variable and key: the third of "slots"
    /// becomes "slots_3".
    /// </summary>
    void RegisterNodes(LuaTable instance, LA_LuaExportEntry_Node entry, List<Component?> nodes, Func<LA_LuaExportEntry_Node, int, object?> keyOf) {
        bool asObjects = !string.IsNullOrEmpty(entry.m_kLuaClassName);
        using var add = asObjects ? FindAdd(instance) : null;
        // Past this line a null add can only mean that plain components are wanted, which the loop
        // relies on.
        if (asObjects && add == null) return;
        using var type = asObjects ? m_kLuaEnv!.Global.Get<LuaTable>(entry.m_kLuaClassName) : null;
        using var table = m_kLuaEnv!.NewTable();
        for (int i = 0; i < nodes.Count; i++) {
            var node = nodes[i];
            if (keyOf(entry, i) is not { } key) {
                LogError.Tell($"{entry.m_kVariableName} has no name for its component {i + 1}: {node}");
                continue;
            }
            // Skipping leaves a gap and does not move the rest: if the second of three components
            // is gone, the keys are 1 and 3. For a plain list this is silent.
            if (!node.Alive()) {
                if (asObjects || entry is LA_LuaExportEntry_Dictionary) LogError.Tell("Component null found " + entry.m_kVariableName);
                continue;
            }
            if (add == null) {
                table.Set<object, Component>(key, node);
                continue;
            }
            using var made = FirstTable(add.Call(instance, $"{entry.m_kVariableName}_{key}", type, node), "AddComponent");
            table.Set<object, LuaTable?>(key, made);
        }
        // Set even if no component was left, so the script then finds an empty table.
        instance.Set(entry.m_kVariableName, table);
    }

    /// <summary>
    /// The caller disposes of the result; null has been logged already.
    /// </summary>
    LuaFunction? FindAdd(LuaTable instance) {
        var add = instance.Get<LuaFunction>("AddComponent");
        if (add == null) LogError.Tell($"Can not fount lua function 'AddComponent' from lua script:{m_kLuaFileShortPath}");
        return add;
    }
}
