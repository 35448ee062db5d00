/*
 * Checks how AppConst chooses the default language and how it names the manifest. Both the
 * language and the version stay in static members once found, so the constructor clears the first
 * and the manifest test the second. Each test gets its own FileWorld.
 */
using Engine;
using Vexmoor;

namespace Base.Tests;

public sealed class AppConstTests : IDisposable {
    readonly FileWorld world = new();

    public AppConstTests() => AppConst.DefaultLanguage = "";
    public void Dispose() => world.Dispose();

    /// <summary>
    /// The stored language goes first, then the device's, then the last resort, then English. An
    /// unsupported one is passed over, as "french" is for Thai, and the result is in lower case.
    /// </summary>
    [Theory]
    [InlineData("Korean", "English", null, "korean"), InlineData("french", "Thai", null, "thai"), InlineData("", "Chinese", null, "chinesesimplified")]
    [InlineData("", "French", null, "english"), InlineData("", "French", "Vietnamese", "vietnamese")]
    public void Starts_in_the_first_supported_language(string stored, string system, string? lastResort, string expected) {
        Settings.SetText(AppConst.CONFIG_CURRENTLANGUAGE, stored);
        App.Device = App.Device with { Language = system };
        AppConst.SetRecoveryDefaultLanguage(lastResort ?? "");
        Assert.Equal(expected, AppConst.DefaultLanguage);
        Settings.SetText(AppConst.CONFIG_CURRENTLANGUAGE, "thai");
        Assert.Equal(expected, AppConst.DefaultLanguage);               // chosen once
    }

    [Fact]
    public void The_manifest_is_named_by_the_packages_version() {
        (AppConst.StreamAssetsPath, AppConst.ResVersion) = (world.Shipped, "");
        Assert.EndsWith("\n读取version失败", Assert.ThrowsAny<Exception>(() => AppConst.ManifestName).Message);
        // A failed read must leave the version empty, so that the next request tries the file
        // again.
        Assert.Equal("", AppConst.ResVersion);
        File.WriteAllText(world.Shipped + "/version.txt", "1.2.3");
        Assert.Equal("1.2.3abfiles", AppConst.ManifestName);
        File.Delete(world.Shipped + "/version.txt");
        // The file is gone, so the version now comes from what was kept.
        Assert.Equal("1.2.3abfiles.tmp", AppConst.ManifestTmp);
    }

    [Fact]
    public void The_project_folder_ends_before_assets() => Assert.Equal("/game/", AppConst.WithoutAssets("/game/Assets"));
}
