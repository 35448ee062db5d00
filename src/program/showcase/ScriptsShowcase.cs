using System.Globalization;
using System.Xml;
using BriskMemoryAnalyzer;
using Client.Scripts;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Vexmoor.Base;

namespace Client.Showcase;

/// <summary>
/// Starts the scripts of a scene and lets them run with its frames. They start anew with the key R, or with their function "Restart". Their
/// "Close" is called at the end, if they have one.
/// </summary>
public sealed class ScriptsShowcase : Component {
    LA_BriskUpdater? updater;
    readonly List<SceneObject> own = [];
    bool restarts;
    Action<LuaTable, LuaTable>? showHeap;

    /// <summary>The module that begins.</summary>
    [Stored] public string Module { get; set; } = "";

    protected override void OnStart() => Begin(true);

    protected override void OnFixedStep() => updater?.FixedUpdate();

    protected override void OnUpdate() {
        if (restarts || Input.WentDown(Key.R)) Restart();
        if (showHeap != null) ReportHeap(showHeap);     // here no script runs
        TimerManager.Instance.OnTick();
        updater?.Update();
    }

    protected override void OnLateUpdate() {
        updater?.LateUpdate();
        updater?.FinalUpdate();
    }

    protected override void OnDestroyed() => End();

    static void End() {
        try { LA_LuaManager.Instance.GetLuaGlobalEnv()?.Global.Get<LuaFunction>("Close")?.Run(); } catch (LuaException e) { Log.Exception(e); }
        LA_LuaManager.Instance.UnInit(true);
    }

    void Begin(bool first, ObjectTranslator? translator = null) {
        ListRoots(own);
        var manager = LA_LuaManager.Instance;
        manager.Init(first, translator);
        manager.GetLuaGlobalEnv()!.Global.Set<Action>("Restart", () => restarts = true);
        manager.GetLuaGlobalEnv()!.Global.Set<Action<Action<LuaTable, LuaTable>>>("HeapReport", show => showHeap = show);
        try { manager.DoRequire(Module); } catch (LuaException e) { Log.Exception(e); }
        updater = manager.InitLuaUpdater();
    }

    /// <summary>Takes away what the scripts have made and lets them begin again.</summary>
    void Restart() {
        restarts = false;
        showHeap = null;
        var translator = LA_LuaManager.Instance.GetLuaGlobalEnv()?.Translator;
        End();
        var now = new List<SceneObject>();
        ListRoots(now);
        foreach (var root in now.Except(own)) root.DestroyNow();
        Begin(false, translator);
    }

    /// <summary>Writes everything that the scripts hold into a file, and shows them its largest branches: names and sizes.</summary>
    void ReportHeap(Action<LuaTable, LuaTable> show) {
        const int most = 12;
        showHeap = null;
        var manager = LA_LuaManager.Instance;
        string file = UT_BriskMemoryAPI.QuickScan(manager.GetLuaGlobalEnv());
        if (!File.Exists(file)) return;
        var report = new XmlDocument();
        report.Load(file);
        var (names, sizes) = (new List<object?>(), new List<object?>());
        var registry = (XmlElement)report.DocumentElement!.FirstChild!;
        long least = Size(registry) / 25;
        List(registry, "");
        using var nameTable = manager.NewArrayTable([.. names]);
        using var sizeTable = manager.NewArrayTable([.. sizes]);
        show(nameTable, sizeTable);

        void List(XmlElement branch, string indent) {
            if (Size(branch) < least || names.Count == most) return;
            string name = branch.GetAttribute("name");
            names.Add(indent + name[(name.IndexOf(':') + 1)..]);        // without the number of a local variable
            sizes.Add(branch.GetAttribute("totalSizeFormatted"));
            foreach (XmlElement below in branch.ChildNodes) List(below, indent + "   ");
        }

        static long Size(XmlElement branch) => long.Parse(branch.GetAttribute("totalSize"), CultureInfo.InvariantCulture);
    }

    void ListRoots(List<SceneObject> into) {
        into.Clear();
        for (int i = 0; i < SceneObject.Scene!.RootCount; i++) into.Add(SceneObject.Scene.Root(i));
    }
}
