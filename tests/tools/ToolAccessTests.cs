/*
 * Checks who gets the developer tools: a project folder is enough by itself, otherwise the setting
 * must be the text "true".
 */
using Client.Content;
using Client.Scripts;
using Engine.Tests;

namespace Client.Tests;

public sealed class ToolAccessTests : EngineTest {
    [Theory]
    [InlineData(null, "", false)]
    [InlineData(null, "false", false)]
    [InlineData(null, "yes, please", false)]
    [InlineData(null, "true", true)]
    [InlineData("/home/maker/game", "", true)]
    public void Only_makers_have_the_tools(string? project, string setting, bool isOn) => Assert.Equal(isOn, ToolAccess.Allows(project, setting));

    [Fact]
    public void The_network_can_t_switch_them_on() {
        // The downloaded value does arrive, as the next line shows, but GetOwnBuildConfig leaves
        // it out, so the tools stay off.
        Assert.True(LauncherConfig.SetBuildConfig("""{ "data": { "client_config": { "use_gm": true } } }"""));
        Assert.True(LauncherConfig.GetBuildConfig("use_gm", false));
        Assert.False(ToolAccess.Allows(null, LauncherConfig.GetOwnBuildConfig("use_gm")));
    }
}
