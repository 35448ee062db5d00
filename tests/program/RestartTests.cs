using System.Reflection;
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
public sealed class RestartTests : IDisposable {
    const BindingFlags open = BindingFlags.Public | BindingFlags.Static | BindingFlags.Instance | BindingFlags.DeclaredOnly;

    const int Many = 20, Few = Many / 2;

    readonly Run run = new();

    public void Dispose() => run.Dispose();

    [Fact]
    public void The_next_scripts_find_everything_as_the_first_ones_did() {
        run.Start();
        var things = Settled();
        for (int time = 0; time < 3; time++) {
            var members = Members().ToDictionary(static m => m, static m => m.Value);
            Run(string.Join('\n', members.Keys.Select(static m => m.Change)));
            var set = members.Where(static m => m.Key.Value != m.Value).Select(static m => (Member: m.Key, First: m.Value, m.Key.Value)).ToList();
            int hooks = set.Count(static one => one.Member.IsHook);
            Assert.True(hooks > 60 && set.Count - hooks > 200, $"only {hooks} hooks and {set.Count - hooks} switches could be set");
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
            Assert.Empty(set.Where(static one => one.Member.IsThere && one.Member.Value is var now && (one.Member.IsHook ? now != one.First : now == one.Value))
                .Select(static one => $"{one.Member} is {one.Member.Value} and was {one.First}"));
            var left = Settled();
            Assert.True(left.Exact == things.Exact && left.Handles < things.Handles + Few
                && left.Copies < things.Copies + Few && left.Effects < things.Effects + Few,
                $"there are {left} and were {things}");
        }
        Assert.Empty(run.Errors);
    }

    void Restart() {
        GameMain.Instance!.RestartGame(false);
        App.RunFrames(5);
        Assert.True(App.RunUntil(() => run.Errors.Count > 0 || GameMain.Instance is { IsShown: true }));
        Assert.Empty(run.Errors);
    }

    static void Run(string code) => LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString(code);

    /// <summary>What there is once nothing comes or goes any more. Of effects some still do: the town plays them.</summary>
    static (int Handles, int Copies, int Effects, (int Views, int Shapes, int Scenes) Exact) Settled() {
        var (last, now) = (default(ValueTuple<int, int, int, (int, int, int)>), Things());
        Waiting.Until(() => last == now, () => {
            last = now;
            App.RunFrames(60);
            now = Things();
        }, "nothing came or went any more");
        return now;
    }

    static (int Handles, int Copies, int Effects, (int Views, int Shapes, int Scenes) Exact) Things() {
        var (idle, all) = UT_PrefabPoolManager.Instance.Counts;
        return (NewResourceManager.Instance.GetActiveHandleCount() - idle, all - idle, Scene.FindAll<RD_Gfx>().Count,
            (WorldStreamFacade.Instance.NumViews, UT_ShapeManager.GetAllShapesID([]).Count, Scene.All.Count));
    }

    // ---- what scripts can write: hooks and plain values of classes, and of managers that are there ----

    sealed record Member(string Path, MemberInfo Info, object? Owner, Type Type) {
        public bool IsThere => Owner is not EngineObject thing || thing.Alive();

        public bool IsHook => typeof(Delegate).IsAssignableFrom(Type);

        public string Value => (Info is FieldInfo plain ? plain.GetValue(Owner) : ((PropertyInfo)Info).GetValue(Owner)) switch {
            Delegate hook when Calls.OwnerOf(hook) is { } owner => owner.HasEnded ? "of scripts that have ended" : "of scripts",
            Delegate hook => $"{hook.Method.DeclaringType}.{hook.Method.Name}",
            var value => $"{value}"
        };

        /// <summary>A line of a script that sets something else. What isn't meant for scripts refuses.</summary>
        public string Change {
            get {
                string other = IsHook ? "function() end" : Type == typeof(bool) ? $"not {Path}" : Type == typeof(string) ? "'other'" : $"{Path} + 1000";
                return $"pcall(function() {Path} = {other} end)";
            }
        }

        public override string ToString() => Path;
    }

    static IEnumerable<Member> Members() {
        var there = Scene.FindAll<Component>(true).DistinctBy(static one => one.GetType()).ToDictionary(static one => one.GetType());
        foreach (var (name, type) in ScriptTypes.All.Select(static t => (t.Name, t.Type))) {
            if (type.IsValueType || type.ContainsGenericParameters) continue;
            var only = type.GetProperty("Instance", BindingFlags.Static | BindingFlags.Public | BindingFlags.FlattenHierarchy);
            object? manager = only?.PropertyType != type ? null
                : typeof(Component).IsAssignableFrom(type) ? there.GetValueOrDefault(type) : only.GetValue(null);
            foreach (var info in type.GetMembers(open)) {
                var (kind, isStatic) = info switch {
                    FieldInfo { IsInitOnly: false, IsLiteral: false } field => (field.FieldType, field.IsStatic),
                    PropertyInfo { CanRead: true, SetMethod: { IsPublic: true } set } => (set.GetParameters()[^1].ParameterType, set.IsStatic),
                    _ => (typeof(void), true)
                };
                if (info.Name is "ColourReaders" or "DepthReaders" or "Clipboard" || !isStatic && manager == null || !typeof(Delegate).IsAssignableFrom(kind)
                    && kind != typeof(bool) && kind != typeof(string) && kind != typeof(int) && kind != typeof(float)) continue;
                string label = type.Namespace!.StartsWith("Engine", StringComparison.Ordinal)
                    ? char.ToLowerInvariant(info.Name[0]) + info.Name[1..] : info.Name;
                yield return new($"{name}{(isStatic ? "" : ".Instance")}.{label}", info, isStatic ? null : manager, kind);
            }
        }
    }
}
