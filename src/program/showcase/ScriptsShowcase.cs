using System.Globalization;
using System.Xml;
using BriskMemoryAnalyzer;
using Client.Scripts;

namespace Client.Showcase;

/// <summary>The scripts of a scene, which can also ask what they hold in memory.</summary>
public sealed class ScriptsShowcase : SceneScripts {
    Action<LuaTable, LuaTable>? showHeap;

    protected override void Prepare(LuaTable globals) {
        showHeap = null;
        globals.Set<Action<Action<LuaTable, LuaTable>>>("HeapReport", show => showHeap = show);
    }

    protected override void OnUpdate() {
        if (showHeap != null) ReportHeap(showHeap);     // here no script runs
        base.OnUpdate();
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
}
