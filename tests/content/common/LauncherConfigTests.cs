/*
 * Checks how build settings are read from a JSON file in the shipped folder and how settings from
 * the network are taken over. The folder is static because the base constructor needs its path
 * before this object exists. xUnit makes a new object for each case, and Dispose deletes the
 * folder, so the constructor creates it again.
 */
using Client.Content;
using Engine;
using Engine.Tests;

namespace Client.Tests;

/// <summary>The settings of a build, as people write them beside the content.</summary>
public sealed class LauncherConfigTests : EngineTest {
    static readonly string shipped = Directory.CreateTempSubdirectory("settings").FullName;

    public LauncherConfigTests() : base(new AppOptions { Mode = AppMode.Headless, ShippedFolder = shipped }) => Directory.CreateDirectory(shipped);

    public override void Dispose() {
        base.Dispose();
        Directory.Delete(shipped, true);
    }

    [Theory]
    [InlineData("\uFEFF{ // for the harbour\n\"ZoneCode\": \"harbour\",\n}", "harbour", null)]
    [InlineData("{\n\"ZoneCode\" \"harbour\" }", "ResPipTest_PC", "Tq5BuildSetting.json(2): ")]
    public void Settings_are_read_with_comments_and_a_mistake_is_named(string text, string zone, string? fault) {
        File.WriteAllText(Path.Combine(shipped, "Tq5BuildSetting.json"), text);
        Assert.Equal(zone, LauncherConfig.ZoneName);
        if (fault != null) Assert.Contains(fault, TakeError());
    }

    [Fact]
    public void What_the_network_sends_counts_as_a_whole_or_not_at_all() {
        Assert.False(LauncherConfig.SetBuildConfig("""{ "data": { "client_config": { "ZoneCode": "pier", "Channel": "\ud800" } } }"""));
        Assert.Contains("Json解析失败", TakeError());
        Assert.Equal("ResPipTest_PC", LauncherConfig.ZoneName);
    }
}
