/*
 * Calls the public commands of GMCallback from Lua, except the slow ones, with seventeen lists of
 * unfit arguments each. A command may raise an error, which pcall catches; what counts is that
 * every call comes back and that Lua still works afterwards.
 */
using System.Reflection;
using Client.Scripts;
using Client.Tools;
using Engine;
using Engine.Tests;

namespace Client.Tests;

public sealed class CommandTests : EngineTest {
    // Whole reports of the memory have their own tests.
    static readonly string[] slow = [nameof(GMCallback.CaptureManagedMemory), nameof(GMCallback.CaptureLuaMemory), nameof(GMCallback.CaptureAllMemory)];

    [Fact]
    public void Every_command_bears_whatever_a_script_hands_it() {
        // Read by reflection, so a new command is tested without being listed here.
        string[] commands = [
            .. typeof(GMCallback).GetMethods(BindingFlags.Public | BindingFlags.Static | BindingFlags.DeclaredOnly).Select(static method => method.Name)
        ];
        // Registered before Init, so that the scripts can find GMCallback.
        ScriptTypes.Add(ToolExports.Types);
        LA_LuaManager.Instance.Init(true);
        try {
            var env = LA_LuaManager.Instance.GetLuaGlobalEnv()!;
            // Method names contain no spaces, so one string can carry them all and Lua splits it
            // again.
            env.Global.Set("names", string.Join(' ', commands.Except(slow)));
            // A name that Lua can't find still adds to calls, as pcall of nil merely returns
            // false; hence the separate list of missing ones. The bare long is unpacked into 300
            // arguments, while { long } hands over one table.
            object?[] results = env.DoString("""
                local long = {}
                for i = 1, 300 do long[i] = i end
                local mad = { {}, { nil }, { {} }, { "" }, { "no" }, { -1 }, { 0 / 0 }, { 1e300 }, { true }, { print }, { long }, long,
                    { { {}, {}, {}, {}, {}, {}, {}, {}, {} } }, { { "x", "x", "x", "x", "x", "x", "x", "x", "x" } },
                    { { [3] = 1 } }, { ("x"):rep(100000) }, { "\0\xff" } }
                local calls, missing = 0, ""
                for name in names:gmatch "%S+" do
                    local command = GMCallback[name]
                    if not command then missing = missing .. " " .. name end
                    for _, arguments in ipairs(mad) do
                        pcall(command, table.unpack(arguments))
                        calls = calls + 1
                    end
                end
                return calls, missing
                """)!;
            // The 17 is the number of entries in mad and has to change with it.
            Assert.Equal(((commands.Length - slow.Length) * 17L, ""), (Convert.ToInt64(results[0]), results[1]));
            // Work that a command put off gets its frames before Lua is asked once more.
            App.RunFrames(5);
            Assert.Equal(2L, Convert.ToInt64(env.DoString("return 1 + 1")![0]));
        } finally {
            LA_LuaManager.Instance.UnInit(true);
            GMCallback.Reset();
            // Errors logged by the unfit calls are expected here, so they are dropped.
            Errors.Clear();
        }
    }
}
