/*
 * Checks that ScriptDoubts.In reports Lua code which is accepted but does nothing useful, such as
 * a write to a copied position, a misspelt Update or a local that hides another. Each case gives a
 * script and a part of the expected text, or null when no doubt may come. The script is saved
 * beside three neighbours, and the folder goes in with the text.
 */
using Client.Scripts;
using Engine.Tests;

namespace Client.Tests.Lua;

public sealed class ScriptDoubtsTests : EngineTest {
    /// <summary>
    /// The doubtful code has to stand on the last line of its script, since the test takes the
    /// number of lines as the expected line.
    /// </summary>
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
    [InlineData("local score = 0\nfunction Update() local score = score + 1 end", "\"score\" isn't the one of line 1: give it another name, or leave out \"local\"")]
    [InlineData("local place\nlocal function go(place) return place end", "isn't the one of line 1: give it another name")]
    [InlineData("local text = [[\n]] for _, row in ipairs { 'end' } do\nfor i, row in ipairs(row) do print(i, row) end end", "\"row\" isn't the one of line 2")]
    [InlineData("local at = 1\nlocal at = 2", "line 1")]
    [InlineData("repeat local near = 1 until near\nlocal function near() local near = 2 end", "line 2")]
    [InlineData("local place = 1\nlocal function go(to) local place = place + (to or 0) print(place) end", null)]      // goes on with what it hides
    [InlineData("local isDone, one = pcall(go)\nlocal isDone, other = pcall(go)\nfor _, _ in pairs(one) do local _ = other end", null)]
    [InlineData("if a then local at = _G elseif b then local at = 2 else local at = 3 end for at = 1, 2 do end local at = 4", null)]   // none lies around another
    [InlineData("local hide = pcall(function(hide) return hide end) ship.hide = function(self) return { hide = hide } end", null)]   // not there yet
    public void What_Lua_takes_though_it_does_nothing_is_told(string script, string? expected) {
        File.WriteAllText(TemporaryFolder + "/one.lua", script);
        // Updates() is a real call and clears the case that defines it. The update in the comment,
        // the table key and the field call must not pass for calls of a global update.
        File.WriteAllText(TemporaryFolder + "/other.lua", "Updates() -- update()\nlocal parts = { update = 1 }\nparts.update()");
        // Here update is a local, so its call doesn't count for the global one either.
        File.WriteAllText(TemporaryFolder + "/local.lua", "local update, other = 1\nupdate()");
        // The name ends in .lua but the link points to nothing, so a search of the folder can meet
        // an entry that won't open.
        File.CreateSymbolicLink(TemporaryFolder + "/.#one.lua", "nobody");              // the lock of an editor
        var doubts = ScriptDoubts.In(script, TemporaryFolder);
        if (expected == null) Assert.Empty(doubts);
        else Assert.Equal((script.Split('\n').Length, true), (Assert.Single(doubts).Line, doubts[0].Text.Contains(expected)));
    }
}
