/*
 * Gives LuaErrorPanel.LineOf an error with a Lua traceback and compares the one line it makes of
 * them. A showcase frame goes before the bay line that raised the error; without one, the error's
 * own place leads and its callers follow.
 */
using Client.Scripts;

namespace Scripts.Tests;

/// <summary>
/// Places may be spelt showcase.mill:12 or showcase/mill.lua:12, and both come out in the second
/// form.
/// </summary>
public sealed class ErrorLineTests {
    /// <summary>The line that the maker can mend comes first.</summary>
    [Theory]
    [InlineData("bay.ui:33: no such colour", "\tbay.ui:33: in function 'plate'\n\tshowcase.mill:12: in function 'Update'", "showcase/mill.lua:12: no such colour  (in bay/ui.lua:33)")]
    [InlineData("bay/ui.lua:33: no such colour", "\tbay/ui.lua:33: in function 'plate'\n\tbay/menu.lua:5: in function 'open'\n\tlaunch.lua:50: in function 'Update'", "bay/ui.lua:33: no such colour  (called at bay/menu.lua:5, launch.lua:50)")]
    [InlineData("showcase.mill:12: no such colour", "\tshowcase/mill.lua:12: in function 'Update'", "showcase/mill.lua:12: no such colour")]
    [InlineData("[LA_BriskUpdate.Update]:: ERROR!!! test.lua:1: every frame", "\t[C]: in ?", "test.lua:1: every frame")]
    public void The_panel_names_the_makers_own_line(string text, string calls, string shown) =>
        Assert.Equal(shown, LuaErrorPanel.LineOf($"{text}\nstack traceback:\n{calls}", ""));
}
