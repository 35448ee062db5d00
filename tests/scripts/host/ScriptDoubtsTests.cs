using Client.Scripts;
using Engine.Tests;

namespace Client.Tests.Lua;

public sealed class ScriptDoubtsTests : EngineTest {
    [Theory]
    [InlineData("box.transform.position.x = 5", "position gives a copy")]
    [InlineData("local place = Scene.findObject('Box', true).transform\nplace.position.x = 5", "position gives a copy")]
    [InlineData("local image = panel:get(Image)\nimage.colour.a = 0.5", "colour gives a copy")]
    [InlineData("function Updat(delta) end", "nobody calls the function \"Updat\": write \"Update\"")]
    [InlineData("function update(delta) end", "nobody calls the function \"update\": write \"Update\"")]
    [InlineData("local function LateUpdate() end", "leave out \"local\"")]
    [InlineData("local ship = { position = { x = 1 } }\nship.position.x = 5", null)]           // a table of its own
    [InlineData("local at = box.transform.position\nat.x = 5", null)]                          // changes a copy on purpose
    [InlineData("if box.transform.position.x == 5 then end -- box.transform.position.x = 5", null)]
    [InlineData("local function close() end\nclose()", null)]
    [InlineData("function Updates() end", null)]                                                 // another script calls it
    public void What_Lua_takes_though_it_does_nothing_is_told(string script, string? expected) {
        File.WriteAllText(TemporaryFolder + "/one.lua", script);
        File.WriteAllText(TemporaryFolder + "/other.lua", "Updates() -- update()\nlocal parts = { update = 1 }\nparts.update()");
        File.WriteAllText(TemporaryFolder + "/local.lua", "local update, other = 1\nupdate()");
        File.CreateSymbolicLink(TemporaryFolder + "/.#one.lua", "nobody");              // the lock of an editor
        var doubts = ScriptDoubts.In(script, TemporaryFolder);
        if (expected == null) Assert.Empty(doubts);
        else Assert.Equal((script.Split('\n').Length, true), (Assert.Single(doubts).Line, doubts[0].Text.Contains(expected)));
    }
}
