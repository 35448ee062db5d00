/*
 * Binds a Lua class to a scene object through LA_LuaComponent and checks which exported entries
 * reach the instance, which are refused with an error, and when the instance goes. The constructor
 * starts the shared LA_LuaManager, preloads the modules lamp and bare and points the component at
 * lamp. A test then fills the entry lists before it calls InitLua, which reads them against the
 * ExportConfigs of the class. Dispose shuts the manager down, so each test begins with a new
 * environment.
 */
using System.Numerics;
using System.Text;
using Client.Scripts;
using Engine;
using Engine.Scenes;
using Engine.Tests;

namespace Client.Tests.Lua;

public class ComponentTests : EngineTest {
    /// <summary>
    /// ExportConfigs gives each field a form and a value type, against which the component's
    /// entries are checked. OnLoad copies height, which proves that fields are set before the hook
    /// runs, and AddComponent returns its arguments so that a test can see them. There is no
    /// OnUnLoad; tests that need one add it to the global Lamp.
    /// </summary>
    const string lamp = """
        Lamp = { ExportConfigs = {
            height = { export = "pod", type = "number" }, title = { export = "pod", type = "string" }, steps = { export = "mpod", type = "number" },
            flame = { export = "sn", type = "Transform" }, parts = { export = "mn", type = "Transform" }, doors = { export = "dic", type = "Transform" }
        } }
        Lamp.__index = Lamp
        function Lamp.New(name, node) return setmetatable({ name = name }, Lamp) end
        function Lamp:OnLoad() self.loaded = self.height end
        function Lamp:AddComponent(name, class, component) return { name = name, component = component } end
        """;

    /// <summary>
    /// Belongs to the manager and is of no use after its UnInit; a test that restarts the manager
    /// has to ask for the new one.
    /// </summary>
    readonly LuaEnv env;
    readonly SceneObject thing;
    readonly LA_LuaComponent component;

    public ComponentTests() {
        LA_LuaManager.Instance.Init(true);
        env = LA_LuaManager.Instance.GetLuaGlobalEnv()!;
        // package.preload lets require find both classes without a file. bare has only New, thus
        // no ExportConfigs and no hooks.
        env.DoString(lamp + "\npackage.preload.lamp = function() return Lamp end"
            + " package.preload.bare = function() return { New = function() return {} end } end");
        thing = new("lamp");
        component = thing.Add<LA_LuaComponent>();
        component.m_kLuaFileShortPath = "lamp";
    }

    public override void Dispose() {
        LA_LuaManager.Instance.UnInit(true);
        base.Dispose();
    }

    [Fact]
    public void The_class_gets_what_it_declares() {
        var part = new SceneObject("part", thing.Transform).Transform;
        component.m_kExportEntries_POD.Add(new() { m_kVariableName = "height", m_kExportType = "number", m_kPODStr = "12" });
        component.m_kExportEntries_POD.Add(new() { m_kVariableName = "title", m_kExportType = "string", m_kPODStr = "Old lamp" });
        component.m_kExportEntries_POD.Add(new() { m_kVariableName = "undeclared", m_kExportType = "string", m_kPODStr = "x" });
        // An element that is no whole number, or one too large for an int, becomes 0 and keeps its
        // place: these three give 3, 0, 0.
        component.m_kExportEntries_PODArray.Add(new() { m_kVariableName = "steps", m_kExportType = "number", m_kPODStrs = ["3", "4x", "99999999999"] });
        component.m_kExportEntries_SingleNode.Add(new() { m_kVariableName = "flame", m_kExportType = "Transform", m_kNodeSceneNode = part });
        component.m_kExportEntries_MultiNode.Add(new() { m_kVariableName = "parts", m_kExportType = "Transform", m_kNodeSceneNodes = [part, null, part] });
        // With a class name the component isn't stored itself but goes through AddComponent, under
        // the field and node name joined as doors_left.
        component.m_kExportEntries_Dictionary.Add(new() {
            m_kVariableName = "doors", m_kExportType = "Transform", m_kLuaClassName = "Lamp", m_kNodeNames = ["left"], m_kNodeSceneNodes = [part],
        });
        env.Global.Set("lamp", component.InitLua(true));
        env.Global.Set("part", part);
        env.DoString("""
            assert(lamp.name == "lamp" and lamp.sceneNode.transform == lamp.transform)
            assert(lamp.height == 12 and lamp.loaded == 12 and lamp.title == "Old lamp" and lamp.undeclared == nil)
            assert(lamp.steps[1] == 3 and lamp.steps[2] == 0 and lamp.steps[3] == 0)
            assert(lamp.flame == part and lamp.parts[1] == part and lamp.parts[2] == nil and lamp.parts[3] == part)
            assert(lamp.doors.left.name == "doors_left" and lamp.doors.left.component == part)
            """);
        env.Global.Set("component", component);
        // The table keeps its fields after a script has called UnInitLua with it. Once C# has
        // called it too, the component holds no instance, and the missing OnUnLoad has been told
        // as an error.
        env.DoString("component:UnInitLua(lamp) assert(lamp.height == 12)");
        component.UnInitLua(true);
        Assert.Equal("can't find 'OnUnLoad' function lamp", TakeError());
        Assert.Null(component.GetLuaInstanceTable());
    }

    /// <summary>
    /// A module that can't be found throws, while math loads but is no such class, so InitLua
    /// returns null. Both leave an error that names the module.
    /// </summary>
    [Theory]
    [InlineData("missing", "module 'missing' not found")]
    [InlineData("math", "Lua Component fail math")]
    public void A_bad_class_is_told(string module, string message) {
        component.m_kLuaFileShortPath = module;
        if (module == "missing") Assert.Contains(message, Assert.Throws<LuaException>(() => component.InitLua(true)).Message);
        else Assert.Null(component.InitLua(true));
        Assert.Contains(Errors, e => e.Contains(module));
        Errors.Clear();
    }

    /// <summary>
    /// The class declares steps as mpod and title as string, so both entries are refused, each with
    /// its own message. The instance is made all the same, and the refused title stays nil.
    /// </summary>
    [Fact]
    public void A_wrong_form_is_told_and_left_out() {
        component.m_kExportEntries_POD.Add(new() { m_kVariableName = "steps", m_kExportType = "number", m_kPODStr = "1" });
        component.m_kExportEntries_POD.Add(new() { m_kVariableName = "title", m_kExportType = "number", m_kPODStr = "1" });
        var instance = component.InitLua(false)!;
        Assert.Equal([
            "The export config error,lua config need 'mpod'export type, but config export type is:pod",
            "title The export config error,lua config need 'string'value type, but value type is:number"
        ], Errors);
        Errors.Clear();
        Assert.Null(instance.Get<object>("title"));
    }

    [Fact]
    public void A_component_without_a_name_is_told_and_the_others_are_there() {
        var part = new SceneObject("part", thing.Transform).Transform;
        // Two nodes but one name: left is kept and the second is told, counted from one. Without a
        // class name the value is the Transform itself.
        component.m_kExportEntries_Dictionary.Add(new() {
            m_kVariableName = "doors", m_kExportType = "Transform", m_kNodeNames = ["left"], m_kNodeSceneNodes = [part, part],
        });
        Assert.Same(part, component.InitLua(false)!.Get<LuaTable>("doors")!.Get<Transform>("left"));
        Assert.Contains("doors has no name for its component 2", TakeError());
    }

    [Fact]
    public void An_instance_outlives_neither_its_object_nor_its_scripts() {
        component.m_kLuaFileShortPath = "bare";
        component.InitLua(false);
        // The environment goes first here, so UnloadLuaScript has to let go of an instance whose
        // scripts no longer exist. The restart has lost the globals and preloads, which is why
        // lamp is run again.
        LA_LuaManager.Instance.UnInit(true);
        component.UnloadLuaScript();
        Assert.Null(component.GetLuaInstanceTable());
        LA_LuaManager.Instance.Init(false);
        LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(lamp + "\npackage.preload.lamp = function() return Lamp end");
        component.m_kLuaFileShortPath = "lamp";
        Assert.NotNull(component.InitLua(true));
        thing.DestroyNow();
        Assert.Null(component.GetLuaInstanceTable());
    }

    /// <summary>
    /// The hooks destroy the object during OnLoad, call UnInitLua again from within OnUnLoad, or
    /// raise. The second must still count one unload, and the third lets its error out but leaves
    /// no instance behind.
    /// </summary>
    [Theory]
    [InlineData("function Lamp:OnLoad() self.sceneNode:destroyNow() end", null)]
    [InlineData("function Lamp:OnUnLoad() me:UnInitLua(true) unloaded = (unloaded or 0) + 1 end", null)]
    [InlineData("function Lamp:OnUnLoad() error('stuck') end", "stuck")]
    public void Whatever_a_hook_does_the_instance_goes_once(string hook, string? error) {
        env.Global.Set("me", component);
        env.DoString(hook);
        var instance = component.InitLua(true)!;
        if (error != null) Assert.Contains(error, Assert.Throws<LuaException>(() => component.UnInitLua(true)).Message);
        else if (component.Alive()) component.UnInitLua(true);
        Assert.Null(component.GetLuaInstanceTable());
        Assert.Equal("lamp", instance.Get<string>("name"));                 // whoever was given it still has it
        Assert.Equal(hook.Contains("unloaded") ? 1 : 0, env.Global.Get<int>("unloaded"));
    }

    [Fact]
    public void Lists_of_entries_end_with_their_last_element() {
        var list = new LA_LuaExportEntry_PODArray();
        list.AddExportPOD();
        list.AddExportPOD();
        list.RemoveExportPOD(0);
        Assert.Single(list.m_kPODStrs!);
        // Removing the last element leaves null, not an empty list.
        list.RemoveExportPOD(0);
        Assert.Null(list.m_kPODStrs);

        // Names and nodes are brought to one length before the new pair is added: three names and
        // one node become one of each, then the empty name and an empty node make two.
        var map = new LA_LuaExportEntry_Dictionary { m_kNodeNames = ["a", "b", "c"], m_kNodeSceneNodes = [null] };
        map.AddExportNode();
        Assert.Equal(["a", ""], map.m_kNodeNames);
        Assert.Equal(2, map.m_kNodeSceneNodes!.Count);
    }

    [Fact]
    public void Helpers_take_plain_numbers() {
        Client.Game.Areas.Join();
        // The numbers are ticks of 100 nanoseconds, so 15,000,000 is 1.5 seconds, cut towards zero
        // on both sides. A path that ends in .lua already keeps its dot.
        Assert.Equal((1, -1), (LA_Utils.TotalSeconds(15_000_000), LA_Utils.TotalSeconds(-15_000_000)));
        Assert.Equal(("ui/shop.lua", "ui/shop.lua"), (LA_Utils.FormatLuaPath("ui.shop"), LA_Utils.FormatLuaPath("ui/shop.lua")));
        Assert.Equal("", LA_Utils.RECOVERY_PROTO_BASE64);
        env.Global.Set("lamp", thing);
        // From here on the global lamp is the scene object, not a Lua instance. A nil component is
        // passed over without an error.
        env.DoString("""
            LA_LuaFunction.SetSceneNodeLocalPosition(lamp, 1, 2, 3)
            LA_LuaFunction.SetComponentLocalPosition(nil, 1, 2, 3)
            local x, y, z = LA_LuaFunction.GetScreenPos(0, 0, 0, 5, 6, 7)
            assert(x == 5 and y == 6 and z == 7)
            assert(LA_Utils.GetSceneRoot(Scene.active) ~= nil and LA_Utils.ENGINE_PC and LA_Utils.USE_GM)
            """);
        Assert.Equal(new Vector3(1, 2, 3), thing.Transform.LocalPosition);
        Scene.Active = thing.Scene!;
        var other = new SceneObject("other");
        Assert.Null(LA_Utils.SetSceneRoots(thing.Scene!, other));
        Assert.Null(other.Transform.Parent);
    }
}
