using Client.Scripts;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Bench;

public static class ScriptCalls {
    const int loops = 1000;

    [Bench("lua/calls", "calls between scripts and C#, beside NLua")]
    public static void Run(BenchReport report) {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Directory.CreateTempSubdirectory("bench").FullName });
        using var ours = new LuaEnv();
        using var theirs = new NLua.Lua();
        try {
            var random = new RandomSource(1);
            var box = new SceneObject("box");
            ours.Global.Set("random", random);
            ours.Global.Set("box", box);
            theirs["random"] = random;
            theirs["box"] = box;

            Both("random:range(1.5, 2.5)", "random:Range(1.5, 2.5)", "method with two numbers");
            Both("local x = box.layer", "local x = box.Layer", "reading a property");
            Both("box.layer = 3", "box.Layer = 3", "writing a property");

            const string add = "return function(a, b) return a + b end";
            var our = (LuaFunction)ours.DoString(add)[0]!;
            var their = (NLua.LuaFunction)theirs.DoString(add)[0];
            Action call = () => our.Ask<double, double, double>(1.5, 2);
            report.Compare("C# calls a function with two numbers", call, "NLua", () => their.Call(1.5, 2.0));
            report.Allocated("C# calls a function with two numbers", call);

            void Both(string code, string theirCode, string what) {
                var one = (LuaFunction)ours.DoString($"return function() for i = 1, {loops} do {code} end end")[0]!;
                var other = (NLua.LuaFunction)theirs.DoString($"return function() for i = 1, {loops} do {theirCode} end end")[0];
                report.Compare($"{loops:N0} times: {what}", one.Run, "NLua", () => other.Call());
                report.Allocated($"{loops:N0} times: {what}", one.Run);
            }
        } finally { App.Stop(); }
    }

    [Bench("lua/arrays", "a table that scripts and C# share, beside the library's own functions")]
    public static void RunArrays(BenchReport report) {
        using var env = new LuaEnv();
        LuaArrAccessAPI.RegisterPinFunc(env.State);
        var array = LuaArrAccessAPI.CreateLuaShareAccess();
        env.Global.Set("array", array);
        env.DoString($"numbers = {{}} for i = 1, {loops} do numbers[i] = i + 0.5 end lua_safe_pin_bind(numbers, array)");
        using var state = new KeraLua.Lua();
        state.CreateTable(loops, 0);
        for (int i = 1; i <= loops; i++) {
            state.PushNumber(i + 0.5);
            state.RawSetInteger(-2, i);
        }
        report.Compare($"{loops:N0} numbers read and written", () => {
            for (int i = 1; i <= loops; i++) array.SetDouble(i, array.GetDouble(i) + 1);
        }, "library functions", () => {
            for (int i = 1; i <= loops; i++) {
                state.RawGetInteger(-1, i);
                double value = state.ToNumber(-1);
                state.Pop(1);
                state.PushNumber(value + 1);
                state.RawSetInteger(-2, i);
            }
        });
    }
}
