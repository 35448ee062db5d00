/*
 * Compiles a Lua script to a payload, loads it through require, and ties the compiled form to one
 * native library by its digest. The payload starts with a custom header, works through a loader,
 * and is refused when it is run directly as a chunk.
 */
using Client.Content;
using Client.Scripts;
using Engine.Tests;
using Tq5.Security;

namespace Client.Tests;

public sealed class ScriptPayloadsTests : EngineTest {
    [Fact]
    public void Compiled_scripts_run_as_modules_and_nowhere_else() {
        byte[] compiled = ScriptPayloads.Compile("town/bell", "local n = ... ; return { name = n, fail = function() error('ding') end }"u8.ToArray());
        Assert.True(compiled.AsSpan().StartsWith(RecoveryLuaSourceResolver.CustomHeader));
        using var lua = new LuaEnv();
        lua.AddLoader((ref string name) => name == "town.bell" ? compiled : null);
        // Clearing package.loaded makes require call the loader again, so the same byte array is
        // loaded twice and must survive the first time.
        for (int i = 0; i < 2; i++) Assert.Equal("town.bell", lua.DoString("package.loaded['town.bell'] = nil; return require('town.bell').name")[0]);
        Assert.Contains("town.bell:1: ding", Assert.Throws<LuaException>(() => lua.DoString("require('town.bell').fail()")).Message);
        Assert.Throws<LuaException>(() => lua.DoString(compiled));
        // The fault is on the second line, and the path town/bell is reported as town.bell.
        Assert.StartsWith("town.bell:2:", Assert.Throws<LuaException>(() => ScriptPayloads.Compile("town/bell", "local a = 1\nlocal = 2"u8.ToArray())).Message);
    }

    // The digest stands in content that is built, and changes with the package of the library.
    [Fact]
    public void Compiled_scripts_are_for_the_library_that_the_game_has() {
        string library = Path.Combine(AppContext.BaseDirectory, "runtimes/win-x64/native", PlayerLua.FileName);
        Assert.Equal(PlayerLua.Sha256, Sha256Util.ToHex(Sha256Util.HashFile(library).Digest));
    }
}
