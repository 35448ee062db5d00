/*
 * Tests helpers that sit between the game, its Lua scripts and its files: the scanner of the Lua
 * heap, the limit on download speed, the export of states and the export of model settings. The
 * tests share one Lua environment per instance, which makes the data to be scanned or runs the
 * generated scripts, so that these are judged by what Lua reads from them. The download and model
 * tests change singletons, and put them back at their end.
 */
using System.Numerics;
using System.Xml;
using BriskMemoryAnalyzer;
using Client.Game;
using Client.Net;
using Client.Scripts;
using Client.Stage;
using Client.UI;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Vexmoor.Runtime.Resource.JobManagerSystem;

namespace Client.Tests.Lua;

public sealed class HeapScannerTests : EngineTest {
    readonly LuaEnv env = new();

    /// <summary>
    /// The Lua environment goes first, while the engine is still there.
    /// </summary>
    public override void Dispose() {
        env.Dispose();
        base.Dispose();
    }

    /// <summary>
    /// Runs the code, scans everything reachable from the registry and returns the first field of
    /// that name at whatever depth; the names in a test therefore have to be distinctive.
    /// </summary>
    XmlElement Scan(string code, UT_BriskMemoryScanner scanner, string name) {
        env.DoString(code, "test.lua");
        return (XmlElement)scanner.ScanRegistry(env)!.SelectSingleNode($"//Field[@name='{name}']")!;
    }

    [Fact]
    public void Tables_are_opened_once_and_their_sizes_add_up() {
        var scanner = new UT_BriskMemoryScanner();
        var box = Scan("box = { 10, 20, 30 }; box2 = { me = box, text = ('x'):rep(60) }; box2.itself = box2", scanner, "box");
        // A table counts 56 bytes and 32 for each of its three slots, which makes 152.
        Assert.Equal(("3", "152"), (box.GetAttribute("count"), box.GetAttribute("shallowSize")));
        Assert.Equal(["MainThread", "[2]", "[3]"], box.ChildNodes.Cast<XmlElement>().Select(c => c.GetAttribute("name")));
        var other = (XmlElement)box.OwnerDocument.SelectSingleNode("//Field[@name='box2']")!;
        XmlElement Child(string name) => (XmlElement)other.SelectSingleNode($"Field[@name='{name}']")!;
        Assert.Equal("true", Child("itself").GetAttribute("ref"));
        Assert.Equal("true", Child("me").GetAttribute("ref"));
        // The size is that of the whole string, 60 characters and 33 more, while the value shown
        // is cut to 53 characters.
        Assert.Equal(("93", 53), (Child("text").GetAttribute("size"), Child("text").GetAttribute("value").Length));
        // The two references to tables add nothing beyond their slots: 56 + 96 + 93 = 245.
        // Otherwise box would be counted twice and the table that holds itself would never end.
        Assert.Equal(56 + 3 * 32 + 93, int.Parse(other.GetAttribute("totalSize")));
        Assert.Equal("LUA_TSTRING", Child("text").GetAttribute("keyType"));
    }

    [Fact]
    public void A_scan_sees_nothing_of_itself() {
        XmlElement Registry() => (XmlElement)new UT_BriskMemoryScanner().ScanRegistry(env)!.DocumentElement!.FirstChild!;
        int before = int.Parse(Registry().GetAttribute("count"));
        // Each table held from C# takes one place in the registry, so the count must rise by
        // exactly 300. Anything the scanner stored there for itself would add to that. The list
        // keeps the tables held until both counts are checked.
        var held = Enumerable.Range(0, 300).Select(i => {
            var table = env.NewTable();
            table.Set("mark", i);
            return table;
        }).ToList();
        var registry = Registry();
        Assert.Equal(before + held.Count, int.Parse(registry.GetAttribute("count")));
        Assert.Equal(held.Count, registry.SelectNodes("Field/Field[@name='mark']")!.Count);
        held.ForEach(static table => table.Dispose());
    }

    [Fact]
    public void A_scan_that_stops_leaves_the_state_as_it_was() {
        env.DoString("deep = {}; local t = deep; for i = 1, 200 do t.next = {}; t = t.next end", "test.lua");
        // Both limits stop the scan in the middle of its walk, when values still lie on the Lua
        // stack. The same height afterwards shows that they were taken off again.
        int height = Scripts.Lua.lua_gettop(env.State);
        Assert.Contains("MaxObjects", Assert.ThrowsAny<Exception>(() => new UT_BriskMemoryScanner { MaxObjects = 1 }.ScanRegistry(env)).Message);
        Assert.Contains("MaxDepth", Assert.ThrowsAny<Exception>(() => new UT_BriskMemoryScanner { MaxDepth = 50 }.ScanRegistry(env)).Message);
        Assert.Equal(height, Scripts.Lua.lua_gettop(env.State));
        // The export turns the same failure into an empty path and a logged error. A depth of 300
        // then suffices for the chain of 200.
        Assert.Equal("", UT_BriskMemoryAPI.ScanAndExportAuto(env, 50, 1000000));
        Assert.Contains("扫描失败", TakeError());
        string path = Path.Combine(TemporaryFolder, "report.xml");
        UT_BriskMemoryAPI.ScanAndExport(env, path, 300, 1000000, false, true);
        Assert.True(File.Exists(path));
    }

    [Fact]
    public void The_limit_of_downloads_follows_their_speed_and_the_game_server() {
        var limiter = ZkAsset.GlobalDownRateLimiter.Instance;
        var manager = UT_NetworkLimitManager.Instance;
        // Books the bytes, lets the time pass and only then has the manager judge the speed; the
        // order matters, as it works from what was booked before the update.
        void Download(long bytes, float seconds) {
            limiter.WaitIfNeeded(bytes, 0, false);
            App.RunFrames(1, seconds);
            manager.OnUpdate();
        }
        Download(1, 1000);                              // takes in what came before
        (int Kilobytes, ulong Limit, int Answer, ulong Expected)[] cases = [
            (1024, 10485760, 0, 10485760),
            (1024, 10485760, 200, 7340032),             // the game's own answers take long
            (3072, 1048576, 0, 2072576),
            (3072, 1048576, 200, 734003),
            (40960, 20971520, 0, 10485760),             // the first limit lies above the highest later one
            (50, 10485760, 200, 10485760),              // too little to judge by
            (0, 10485760, 200, 10485760)
        ];
        // With 1024 KB in 1.1 s the speed is far below the limit of 10485760, which stays. Slow
        // answers cut a limit to 70%: 10485760 becomes 7340032. At 3072 KB the limit of 1048576 is
        // itself the brake and rises by 1024000 to 2072576, unless answers are slow, which goes
        // first and gives 734003.
        foreach (var (kilobytes, limit, answer, expected) in cases) {
            limiter.SetLimitBps(limit);
            NW_VUVNetworkManager.Instance.m_iDownRtt = answer;
            Download(kilobytes * 1024L, 1.1f);
            Assert.Equal((kilobytes, expected), (kilobytes, limiter.GetLimitBps()));
            Assert.Equal(kilobytes > 0, JobDefine.DownSpeed > 0);
        }
        NW_VUVNetworkManager.Instance.m_iDownRtt = 0;
    }

    [Fact]
    public void States_of_the_game_become_a_script() {
        var states = new StatusSOEditorData {
            AllStatus = [
                new() { ConfigID = 7, BigID = 2, m_kButtons = [3, 1],
                    m_kAbilities = [new() { m_kEnterAnim = "a \"jump\"" }, new() { m_fDetectDistanceOffset = 1.5f, m_sTargetLayerMask = "Default" }] },
                new() { ConfigID = 8, BigID = 2, m_kButtons = [1, 2], Remark = "two\nlines",
                    m_kAbilities = [new(), new() { m_bCanPitch = true, m_sTargetLayerMask = "Default" }] },
                new() { ConfigID = 9, m_kButtons = [5] }
            ]
        };
        // Both states with BigID 2 share one entry: [3, 1] and [1, 2] become 1, 2, 3, sorted and
        // without the double. State 9 has no BigID and is left out here, while the Lua export
        // throws until it is removed.
        Assert.Equal("{\n    \"2\": {\n        \"m_kButtons\": [1, 2, 3]\n    }\n}", states.GenerateJsonCode());
        Assert.Throws<ArgumentOutOfRangeException>(states.GenerateLuaCode);
        states.AllStatus.RemoveAt(2);
        // Lets the generated script require this module. The quotes and the line break in the
        // texts above must come out escaped, or the script would not load.
        env.DoString("package.preload.configdefine = function() return { newIndexFunc = error } end", "test.lua");
        env.Global.Set("states", env.DoString(states.GenerateLuaCode(), "states.lua")[0]);
        Assert.Equal(["a \"jump\"", 1.5, true, 2], env.DoString(
            "return states[7].m_kAbilities[1].m_kEnterAnim, states[7].m_kAbilities[2].m_fDetectDistanceOffset, "
            + "states[8].m_kAbilities[2].m_bCanPitch, states[8].m_kButtons[2]", "test.lua"));
    }

    [Fact]
    public void A_model_keeps_its_entry_among_the_others() {
        var exporter = new SceneObject("model").Add<TransformLuaExporter>();
        (exporter.outputDirectory, exporter.tipsText) = (TemporaryFolder, "a \"lamp\"\nof glass");
        Assert.False(exporter.TrySaveSettingsToLua(out _, out _, out string why));
        Assert.Contains("导出失败", why);
        string key = "first";
        File.WriteAllText(Path.Combine(TemporaryFolder, exporter.fileName), "return {}");
        // The function reads the variable at each call, so a new value of key turns the next save
        // to another entry.
        UIModelRenderManager.Instance.GetTransformKey = (_, _, _) => key;
        Assert.True(exporter.TrySaveSettingsToLua(out string path, out _, out _));
        File.AppendAllText(path, "\n\n");                // as editors leave it
        key = "second";
        exporter.TrySaveSettingsToLua(out _, out _, out _);
        key = "first";
        // Saving under "first" again must replace that entry alone: its scale becomes 2, and that
        // of "second" stays 1.
        exporter.Transform.LocalScale = new(2, 2, 2);
        exporter.TrySaveSettingsToLua(out _, out _, out _);
        env.Global.Set("models", env.DoString(File.ReadAllText(path), path)[0]);
        Assert.Equal([2, 1, "a \"lamp\"\nof glass"], env.DoString("return models.first.scale.x, models.second.scale.x, models.first.tipsText", "test.lua"));
        // A last line that is more than the closing brace is refused, and the file keeps its
        // content to the letter.
        File.WriteAllText(path, "return {\n} -- mine\n");
        Assert.False(exporter.TrySaveSettingsToLua(out _, out _, out why));
        Assert.Contains("last line", why);
        Assert.Equal("return {\n} -- mine\n", File.ReadAllText(path));
        UIModelRenderManager.Instance.GetTransformKey = null;
    }
}
