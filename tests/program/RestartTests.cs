/*
 * Checks that restarting the game's scripts leaves nothing of the old ones behind. The tests start
 * the game through run, let Lua code change or request things, call Restart, and compare the state
 * with what was noted before. One test rewrites hooks and plain values found by Members and piles
 * up resources counted by Settled. Another calls the methods found by Switches and compares
 * snapshots from Steady. The third interrupts pending requests and checks which answers the last
 * scripts hear. Classes supplies the script types and their managers to the first two.
 */
using System.Net;
using System.Net.Sockets;
using System.Reflection;
using System.Security.Cryptography;
using System.Text.RegularExpressions;
using Client.Base;
using Client.Content;
using Client.Game;
using Client.Scripts;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Vexmoor.CustomScene.Runtime;
using Zk;

namespace Client.Tests;

/// <summary>Scripts of the whole sample game that end in the middle of everything.</summary>
public sealed partial class RestartTests : IDisposable {
    const BindingFlags open = BindingFlags.Public | BindingFlags.Static | BindingFlags.Instance | BindingFlags.DeclaredOnly;

    /// <summary>
    /// The script's loop runs 2 * 20 = 40 times, 20 with a callback and 20 without. If either half
    /// leaked one thing per turn, the count would rise by 20, well past the 10 allowed for ordinary
    /// drift.
    /// </summary>
    const int Many = 20, Few = Many / 2;

    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void The_next_scripts_find_everything_as_the_first_ones_did() {
        run.Start();
        // The baseline is taken once, before the loop, so small leaks of several rounds add up
        // against it.
        var things = Settled();
        for (int time = 0; time < 3; time++) {
            // The dictionary keeps each value as text from before the change, while Key.Value
            // reads the member anew whenever it is asked.
            var members = Members().ToDictionary(static m => m, static m => m.Value);
            Run(string.Join('\n', members.Keys.Select(static m => m.Change)));
            // Only members whose text really changed are kept, as many assignments are refused.
            // ToList matters: the values must be read now, before the restart puts them back.
            var set = members.Where(static m => m.Key.Value != m.Value).Select(static m => (Member: m.Key, First: m.Value, m.Key.Value)).ToList();
            int hooks = set.Count(static one => one.Member.IsHook);
            // Without these floors the comparison below could pass because hardly anything had
            // been set.
            Assert.True(hooks > 60 && set.Count - hooks > 200, $"only {hooks} hooks and {set.Count - hooks} switches could be set");
            // Leaves loads, pooled copies, views, shapes, an event handler, an open transaction
            // and a changed shared asset behind. The assert on painted.shader works from the
            // second round on: the round before ended with the water shader, so "Standard" shows
            // that the restart restored it.
            Run($$"""
                local loader, pool, got = UT_ResourceLoadManager.Instance, UT_PrefabPoolManager.Instance, function() end
                for i = 1, 2 * {{Many}} do
                    local done = i % 2 == 0 and got or nil          -- half of them ask for it and want to hear nothing
                    RD_Utils.AllocGfx("wake.prefab", done, 3)
                    pool:AllocAsyncToID(3, "wake.prefab", done)
                    pool:AllocAsyncToSceneNode(3, "wake.prefab", done)
                    loader:LoadUObjectToID("sign-fish.sprite", 2, done)
                    loader:LoadUObjectAsync("wake.prefab", done)
                    loader:LoadUObjectToIDWithTagNoDelay("wake.prefab", 0, done, 0)
                    loader:PoolLoadUObjectAsync("wake.prefab", done, true)
                    WS_WorldStreamProxy.CreateView(false, function() return { 0, 0, 0 } end)
                    UT_ShapeManager.CreateSphere({ 0, 0, 0 }, 1)
                    App.focusChanged:add(got)
                end
                loader:LoadSceneToID("sc_shrine", 1, nil, got)
                SqliteManager.Instance:ConnectOrCreateDataBase("notes.db")
                SqliteManager.Instance:OpenDataBase("notes.db"):ExecuteQuery("BEGIN")
                InputSystemManager.Instance:RegisterKey("soon", "F")
                LC_CursorManager.Instance:SetCursorVisible(false)
                Scene.load("showcase/effects", "Add")
                local painted = Asset.load("materials/painted", Material)
                assert(painted.shader.name == "Standard", "an asset is as the last scripts have left it")
                painted.shader = Asset.load("materials/water", Material).shader
                UILayoutManager.Instance:SetPlayerInteractionEnabled(true)
                """);
            ZkSDKLogin.Begin(LoginType.Login, LoginChannel.Guest);
            Restart();
            Assert.Null(ZkSDKLogin.Open);
            // A hook must read as it did at first. A plain value must merely have lost what the
            // script gave it, as some move on by themselves: a 5 set to 1005 may now be 7, but not
            // still 1005. Members whose owner is gone are passed over.
            Assert.Empty(set.Where(static one => one.Member.IsThere && one.Member.Value is var now && (one.Member.IsHook ? now != one.First : now == one.Value))
                .Select(static one => $"{one.Member} is {one.Member.Value} and was {one.First}"));
            var left = Settled();
            // Views, shapes and scenes must match exactly; the other counts may be lower, or
            // higher by less than Few.
            Assert.True(left.Exact == things.Exact && left.Handles < things.Handles + Few
                && left.Copies < things.Copies + Few && left.Effects < things.Effects + Few,
                $"there are {left} and were {things}");
        }
        Assert.Empty(run.Errors);
    }

    /// <summary>Those that set something by a number, a text or a switch. What the player has chosen stays.</summary>
    [Fact]
    public void What_scripts_switch_by_calls_is_back_when_the_next_ones_begin() {
        run.Start();
        var left = Left();
        for (int more = 0; more < 2 && left.Count > 0; more++) {        // clocks, counts and chance are never the same in another run
            run.End();
            run.Start();
            // The lines contain values, so one stays only if the same member shows the same two
            // values in a fresh run too. Each pass can only shrink the set, and an empty one ends
            // the loop.
            left.IntersectWith(Left());
        }
        Assert.True(left.Count == 0, string.Join('\n', left));
    }

    /// <summary>What isn't as it was, with its values.</summary>
    HashSet<string> Left() {
        Restart();
        var first = Steady();
        Restart();
        // Intersect compares name and value together, so what remains was steady within both
        // periods and equal across a restart.
        first = first.Intersect(Steady()).ToDictionary();           // others count something, or are up to chance
        var left = new HashSet<string>();
        // Both directions are needed: a switch that is already on is changed only by the round
        // that turns it off.
        foreach (bool isOn in (bool[])[true, false]) {
            var calls = Switches(isOn).ToList();
            Assert.True(calls.Count > 100, $"there are only {calls.Count} switches");
            // Each call has a pcall of its own, so one that fails doesn't keep the later ones from
            // running.
            Run(string.Join('\n', calls.Select(static call => $"pcall(function() {call} end)")));
            var switched = Steady();
            run.Errors.Clear();                         // many wanted something else
            Restart();
            // What goes back and forth by itself, such as the rounds of the scripts' collector, was as at first at one of these moments.
            var others = first.Where(one => switched.GetValueOrDefault(one.Key, one.Value) != one.Value).ToList();
            Dictionary<string, string> now = [];
            // A value is cleared once it is seen as it was at first. With the frames between
            // looks, up to 20 moments are tried before the rest is reported.
            for (int moments = 0; moments < 20 && others.Count > 0; moments++) {
                now = Steady();
                others.RemoveAll(one => now.GetValueOrDefault(one.Key, one.Value) == one.Value);
                App.RunFrames(5);
            }
            left.UnionWith(others.Select(one => $"{one.Key} is {now.GetValueOrDefault(one.Key)}, and was {one.Value}"));
        }
        return left;
    }

    /// <summary>What is under way then is answered to nobody, and is in nobody's way.</summary>
    [Fact]
    public void Whatever_scripts_end_in_the_middle_of_the_next_ones_get_answers_of_their_own() {
        // Each request notes its name in the global heard when it is answered, which lets a later
        // piece of code read the list. heard starts empty with each run of this text.
        const string asks = """
            heard = {}
            local function note(what) return function() heard[#heard + 1] = what end end
            GameLogic.LoginCallBack = note "a sign-in"
            QorvSDKUtil.Instance:StartAccountLogin("ann", "secret")
            NW_VUVNetworkManager.Instance:ConnectToMicroServer({ address }, note "a connect", false)
            VideoManager.Instance:ReqDownCdnFiles("nothing.avi", "", nil, note "a download")
            VideoManager.Instance:Play("boat.avi", "", note "a film", nil, false, true)
            UT_ResourceLoadManager.Instance:LoadSceneToID("sc_shrine", 1, nil, note "a scene")
            RD_Utils.AllocGfx("wake.prefab", note "an effect", 3)
            """;
        // Port 0 lets the system pick a free port. Nothing here accepts or writes to a connection,
        // so a connect to it gets no reply.
        using var silent = new TcpListener(IPAddress.Loopback, 0);
        silent.Start();
        using var key = RSA.Create(2048);
        Kestrix.Common.Utils.GatePublicKey = key.ExportSubjectPublicKeyInfoPem();      // without one nobody tries to connect
        run.Start();
        // time is also the number of frames to wait: the first round restarts in the very frame of
        // asking, the second one frame later.
        for (int time = 0; time < 2; time++) {
            Run($"address = '{silent.LocalEndpoint}'\n{asks}");
            App.RunFrames(time);                        // some answers are on their way by then
            // Restart stops waiting at an error and demands that there be none, so those of the
            // interrupted requests have to go first.
            run.Errors.Clear();
            Restart();
        }
        // These requests are left to finish. The connect no longer goes to the silent listener,
        // whose answer would never come.
        Run($"address = '127.0.0.1:1'\n{asks}");
        // Sorting makes the order of arrival irrelevant. "an effect" comes last because a space
        // sorts before n.
        string Heard() => (string)LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("table.sort(heard) return table.concat(heard, ', ')")[0]!;
        // Splitting an empty text still gives one part, so the wait goes on until five commas
        // separate six answers. The comparison after it then fails if a name is doubled or
        // foreign.
        App.RunUntil(() => Heard().Split(',').Length == 6);
        Assert.Equal("a connect, a download, a film, a scene, a sign-in, an effect", Heard());
    }

    static IEnumerable<string> Switches(bool isOn) {
        string[] chosen = ["AppConst", "AudioManager", "GMCallback", "LanguageMain", "QS_QualitySystem", "ResolutionManager", "SqliteManager"];
        string[] opens = ["AccountDesk", "QorvSDKUtil"];
        foreach (var (name, type, _) in Classes()) {
            // Classes in either list are left out whole, whichever methods they have.
            if (IsOfEngine(type) || type.Namespace == "Client.Tools" || chosen.Contains(name) || opens.Contains(name)) continue;
            foreach (var method in type.GetMethods(open)) {
                // Instance methods are taken from managers alone, since a script line can reach
                // those through Instance.
                if (method.IsSpecialName || method.IsGenericMethod || !method.IsStatic && !IsManager(type) || !Switch().IsMatch(method.Name)) continue;
                var given = method.GetParameters().Select(p => Sample(p.ParameterType, isOn)).ToList();
                // One parameter without a sample drops the method, while one without parameters is
                // called as it is. A line reads like Name.Instance:SetSize(3, true).
                if (!given.Contains(null)) yield return $"{name}{(method.IsStatic ? "." : ".Instance:")}{method.Name}({string.Join(", ", given)})";
            }
        }
    }

    /// <summary>
    /// Enums are given as plain numbers. Text is the same in both rounds, and types not named here,
    /// such as long or a class, give null.
    /// </summary>
    static string? Sample(Type type, bool isOn) => type == typeof(bool) ? isOn ? "true" : "false" : type == typeof(string) ? "'other'"
        : type.IsEnum || type == typeof(int) || type == typeof(float) || type == typeof(uint) || type == typeof(double) ? isOn ? "3" : "1" : null;

    /// <summary>
    /// Only the beginning is compared, with no word boundary, so Settle matches Set and User
    /// matches Use.
    /// </summary>
    [GeneratedRegex("^(Set|Enable|Disable|Open|Close|Switch|Use|Change|Lock|Block)")]
    private static partial Regex Switch();

    /// <summary>The plain values in classes that scripts know, in managers and in what these hold, but for those that change by themselves.</summary>
    static Dictionary<string, string> Steady() {
        Settled();
        var values = State();
        // Each of 20 frames is compared with the first reading, and a value that differs even once
        // is out for good.
        for (int i = 0; i < 20; i++) {
            App.RunFrames(1);
            var now = State();
            // A .NET Dictionary allows Remove while it is being enumerated; adding here would
            // break the loop.
            foreach (var (name, value) in values) if (now.GetValueOrDefault(name) != value) values.Remove(name);
        }
        return values;
    }

    static Dictionary<string, string> State() {
        // Objects are told apart by reference. One reached by two paths is recorded under the
        // first, and a cycle ends there.
        var (values, seen) = (new Dictionary<string, string>(), new HashSet<object>(ReferenceEqualityComparer.Instance));
        foreach (var (name, type, manager) in Classes()) {
            if (IsOfEngine(type)) continue;
            Add(name, type, null, 0);
            if (manager != null) Add(name + ".Instance", type, manager, 0);
        }
        return values;

        // Without an owner the static fields are read, otherwise those of the instance. Depth
        // stops the descent: a manager is 0, what it holds 1, what that holds 2, and nothing
        // further is entered.
        void Add(string path, Type type, object? owner, int depth) {
            if (owner != null && !seen.Add(owner)) return;
            var kind = BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly | (owner == null ? BindingFlags.Static : BindingFlags.Instance);
            // Reflection doesn't return a base class's private fields for a derived type, so each
            // level is asked for its own until object or an engine type is reached.
            for (var t = type; t != null && t != typeof(object) && !IsOfEngine(t); t = t.BaseType)
                foreach (var field in t.GetFields(kind)) {
                    if (field.IsLiteral || field.FieldType.IsPointer) continue;
                    object? value = field.GetValue(owner);
                    string at = $"{path}.{field.Name}";
                    // Null gets no entry at all, so a value that turns null is missing from the
                    // next reading. Other objects are entered only if their assembly is that of
                    // the type holding them.
                    if (value is bool or int or float or double or long or uint or string or Enum) values[at] = $"{value}";
                    else if (value is not null and not EngineObject and not Delegate && depth < 2
                        && value.GetType().Assembly.GetName().Name == type.Assembly.GetName().Name)
                        Add(at, value.GetType(), value, depth + 1);
                }
        }
    }

    void Restart() {
        GameMain.Instance!.RestartGame(false);
        // A few frames pass first, so IsShown isn't read in the same frame as the request.
        App.RunFrames(5);
        // An error also ends the wait, so the next line can show it instead of a bare timeout.
        Assert.True(App.RunUntil(() => run.Errors.Count > 0 || GameMain.Instance is { IsShown: true }));
        Assert.Empty(run.Errors);
    }

    /// <summary>
    /// The environment is looked up at each call and not kept, so code run after a restart goes to
    /// the one the manager has by then.
    /// </summary>
    static void Run(string code) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(code);

    /// <summary>What there is once nothing comes or goes any more. Of effects some still do: the town plays them.</summary>
    static (int Handles, int Copies, int Effects, (int Views, int Shapes, int Scenes) Exact) Settled() {
        var (last, now) = (default(ValueTuple<int, int, int, (int, int, int)>), Things());
        // Two equal counts 60 frames apart count as settled. The default is only a first value to
        // differ from.
        Waiting.Until(() => last == now, () => {
            last = now;
            App.RunFrames(60);
            now = Things();
        }, "nothing came or went any more");
        return now;
    }

    static (int Handles, int Copies, int Effects, (int Views, int Shapes, int Scenes) Exact) Things() {
        // Copies lying idle in the pool are no leak, so they are taken off both counts, one handle
        // for each: 30 handles with 10 idle copies count as 20.
        var (idle, all) = UT_PrefabPoolManager.Instance.Counts;
        return (NewResourceManager.Instance.GetActiveHandleCount() - idle, all - idle, Scene.FindAll<RD_Gfx>().Count,
            (WorldStreamFacade.Instance.NumViews, UT_ShapeManager.GetAllShapesID([]).Count, Scene.All.Count));
    }

    // ---- what scripts can write: hooks and plain values of classes, and of managers that are there ----

    sealed record Member(string Path, MemberInfo Info, object? Owner, Type Type) {
        /// <summary>
        /// Static members have no owner and are there in any case; only an engine object can have
        /// been destroyed.
        /// </summary>
        public bool IsThere => Owner is not EngineObject thing || thing.Alive();

        public bool IsHook => typeof(Delegate).IsAssignableFrom(Type);

        /// <summary>
        /// Hooks are compared by whose they are, not by identity. An unset one is an empty text,
        /// and one left over from before a restart reads "of scripts that have ended", which
        /// differs from its first value.
        /// </summary>
        public string Value => (Info is FieldInfo plain ? plain.GetValue(Owner) : ((PropertyInfo)Info).GetValue(Owner)) switch {
            Delegate hook when Calls.OwnerOf(hook) is { } owner => owner.HasEnded ? "of scripts that have ended" : "of scripts",
            Delegate hook => $"{hook.Method.DeclaringType}.{hook.Method.Name}",
            var value => $"{value}"
        };

        /// <summary>A line of a script that sets something else. What isn't meant for scripts refuses.</summary>
        public string Change {
            get {
                // The new value is worked out in Lua from the current one, so numbers and switches
                // are sure to aim at something different. A text that is already "other" stays the
                // same and isn't counted as set.
                string other = IsHook ? "function() end" : Type == typeof(bool) ? $"not {Path}" : Type == typeof(string) ? "'other'" : $"{Path} + 1000";
                return $"pcall(function() {Path} = {other} end)";
            }
        }

        /// <summary>
        /// A record's own text would list all its properties; messages need the path alone.
        /// </summary>
        public override string ToString() => Path;
    }

    /// <summary>With the manager of those that have one, if it is there.</summary>
    static IEnumerable<(string Name, Type Type, object? Manager)> Classes() {
        // ToDictionary throws on a repeated key, so one component of each exact type is kept.
        var there = Scene.FindAll<Component>(true).DistinctBy(static one => one.GetType()).ToDictionary(static one => one.GetType());
        // Managers that are components are looked up among those found, and are null when absent.
        // Others are read from their Instance property.
        foreach (var type in ScriptTypes.All)
            if (!type.Type.IsValueType && !type.Type.ContainsGenericParameters)
                yield return (type.Name, type.Type, !IsManager(type.Type) ? null
                    : typeof(Component).IsAssignableFrom(type.Type) ? there.GetValueOrDefault(type.Type) : Only(type.Type)!.GetValue(null));
    }

    static bool IsOfEngine(Type type) => type.Namespace?.StartsWith("Engine", StringComparison.Ordinal) == true;

    /// <summary>
    /// Instance must be of exactly this type: a class that merely inherits its base's Instance is
    /// no manager. FlattenHierarchy is what makes inherited static properties visible.
    /// </summary>
    static bool IsManager(Type type) => Only(type)?.PropertyType == type;
    static PropertyInfo? Only(Type type) => type.GetProperty("Instance", BindingFlags.Static | BindingFlags.Public | BindingFlags.FlattenHierarchy);

    static IEnumerable<Member> Members() {
        foreach (var (name, type, manager) in Classes()) {
            foreach (var info in type.GetMembers(open)) {
                // The last arm marks what can't be written with void, which fails the type test
                // below and is skipped.
                var (kind, isStatic) = info switch {
                    FieldInfo { IsInitOnly: false, IsLiteral: false } field => (field.FieldType, field.IsStatic),
                    PropertyInfo { CanRead: true, SetMethod: { IsPublic: true } set } => (set.GetParameters()[^1].ParameterType, set.IsStatic),
                    _ => (typeof(void), true)
                };
                // Besides the three names, this drops instance members without a manager and types
                // for which Change has no fitting value, such as enums.
                if (info.Name is "ColourReaders" or "DepthReaders" or "Clipboard" || !isStatic && manager == null || !typeof(Delegate).IsAssignableFrom(kind)
                    && kind != typeof(bool) && kind != typeof(string) && kind != typeof(int) && kind != typeof(float)) continue;
                // Engine members are written in scripts with a small first letter, so the path
                // must be too, or the assignment would miss them.
                string label = IsOfEngine(type) ? char.ToLowerInvariant(info.Name[0]) + info.Name[1..] : info.Name;
                yield return new($"{name}{(isStatic ? "" : ".Instance")}.{label}", info, isStatic ? null : manager, kind);
            }
        }
    }
}
