/*
 * Times calls between Lua and C# in two benches. Run starts a headless app, opens two Lua states,
 * one LuaEnv and one of NLua, gives both the same two objects, and compares every loop with
 * functions of BoundByHand on the first state and with NLua on the second. RunArrays needs no app:
 * it compares a table pinned for shared access with the plain stack functions of KeraLua on a
 * state of its own.
 */
using Client.Scripts;
using Engine;
using Engine.Maths;
using Engine.Scenes;

namespace Bench;

public static class ScriptCalls {
    /// <summary>
    /// The loop runs inside the script, so the one call from C# that starts it is spread over 1000
    /// uses. It is the length of the arrays, too.
    /// </summary>
    const int loops = 1000;

    [Bench("lua/calls", "calls between scripts and C#, beside functions that somebody binds by hand for each use, and beside NLua")]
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
            // Declared last, so it is disposed at the end of the try block, while the state it was
            // given is still open.
            using var bound = new BoundByHand(ours.State, random, box);

            Both("method with two numbers",
                "sum = sum + random:range(2.0, 2.0)",
                "sum = sum + hand_random:range(2.0, 2.0)",
                "sum = sum + random:Range(2.0, 2.0)");
            Both("writing a property", "box.layer = 3", "hand_box:setLayer(3)", "box.Layer = 3");
            Both("reading a property", "sum = sum + box.layer", "sum = sum + hand_box:getLayer()", "sum = sum + box.Layer");
            Both("reading a place", "sum = sum + box.transform.position.x", "sum = sum + hand_box:getPlace().x", "sum = sum + box.Transform.Position.X");
            Both("writing a place", "box.transform.position = place", "hand_box:setPlace(place)", "box.Transform.Position = place");
            // The length operator turns the text into a number that the sum can take.
            Both("reading a text", "sum = sum + #box.name", "sum = sum + #hand_box:getName()", "sum = sum + #box.Name");

            const string add = "return function(a, b) return a + b end";
            var our = (LuaFunction)ours.DoString(add)[0]!;
            var their = (NLua.LuaFunction)theirs.DoString(add)[0];
            report.Compare("C# calls a function with two numbers", () => our.Ask<double, double, double>(1.5, 2), "by hand", () => bound.Add(our, 1.5, 2));
            // NLua takes its arguments and gives its results as objects, hence the index and the
            // conversion, which are part of the time.
            report.Compare("C# calls a function with two numbers", () => our.Ask<double, double, double>(1.5, 2),
                "NLua", () => Convert.ToDouble(their.Call(1.5, 2.0)[0]));
            report.Allocated("C# calls a function with two numbers", () => our.Ask<double, double, double>(1.5, 2));

            void Both(string what, string code, string handCode, string theirCode) {
                // Copies the globals to locals outside the function, so the loop reaches them as
                // upvalues without a global lookup each time. A name that a state hasn't set is
                // just nil here. Adding 0.0 makes the answer a float even where the sum stays the
                // integer 0, as when a property is written.
                string Loop(string code) => "local random, hand_random, box, hand_box, place = random, hand_random, box, hand_box, place "
                    + $"return function() local sum = 0 for i = 1, {loops} do {code} end return sum + 0.0 end";
                var one = (LuaFunction)ours.DoString(Loop(code))[0]!;
                var hand = (LuaFunction)ours.DoString(Loop(handCode))[0]!;
                var other = (NLua.LuaFunction)theirs.DoString(Loop(theirCode))[0];
                report.Compare($"{loops:N0} times: {what}", one.Ask<double>, "by hand", hand.Ask<double>);
                report.Compare($"{loops:N0} times: {what}", one.Ask<double>, "NLua", () => Convert.ToDouble(other.Call()[0]));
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
        // Doubled braces come out as single ones for Lua. The table is a global, so it stays
        // reachable while the array works on it; its numbers run from 1.5 to 1000.5.
        env.DoString($"numbers = {{}} for i = 1, {loops} do numbers[i] = i + 0.5 end lua_safe_pin_bind(numbers, array)");
        using var state = new KeraLua.Lua();
        state.CreateTable(loops, 0);
        for (int i = 1; i <= loops; i++) {
            state.PushNumber(i + 0.5);
            // The number lies on top and the table below it, hence -2. Storing pops the number,
            // which leaves the table at -1 for the next round.
            state.RawSetInteger(-2, i);
        }
        // Both sides add 1 to every number and keep the result, so the values grow from run to
        // run. The last starts at 1000.5, already above 1000, so the answer is true each time.
        report.Compare($"{loops:N0} numbers read and written", () => {
            for (int i = 1; i <= loops; i++) array.SetDouble(i, array.GetDouble(i) + 1);
            return array.GetDouble(loops) > loops;
        }, "library functions", () => {
            for (int i = 1; i <= loops; i++) {
                state.RawGetInteger(-1, i);
                double value = state.ToNumber(-1);
                // Without this the stack would grow and -2 would no longer be the table below.
                state.Pop(1);
                state.PushNumber(value + 1);
                state.RawSetInteger(-2, i);
            }
            state.RawGetInteger(-1, loops);
            bool isCounted = state.ToNumber(-1) > loops;
            state.Pop(1);
            return isCounted;
        });
    }
}
