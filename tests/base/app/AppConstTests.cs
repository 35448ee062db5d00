using Engine;
using Vexmoor;

namespace Base.Tests;

public sealed class AppConstTests : IDisposable {
    readonly FileWorld world = new();

    public AppConstTests() => AppConst.DefaultLanguage = "";
    public void Dispose() => world.Dispose();

    [Theory]
    [InlineData("Korean", "English", null, "korean"), InlineData("french", "Thai", null, "thai"), InlineData("", "Chinese", null, "chinesesimplified")]
    [InlineData("", "French", null, "english"), InlineData("", "French", "Vietnamese", "vietnamese")]
    public void StartsInTheFirstSupportedLanguage(string stored, string system, string? lastResort, string expected) {
        Settings.SetText(AppConst.CONFIG_CURRENTLANGUAGE, stored);
        App.Device = App.Device with { Language = system };
        AppConst.SetRecoveryDefaultLanguage(lastResort ?? "");
        Assert.Equal(expected, AppConst.DefaultLanguage);
        Settings.SetText(AppConst.CONFIG_CURRENTLANGUAGE, "thai");
        Assert.Equal(expected, AppConst.DefaultLanguage);               // chosen once
    }

    [Fact]
    public void TheManifestIsNamedByThePackagesVersion() {
        (AppConst.StreamAssetsPath, AppConst.ResVersion) = (world.Shipped, "");
        Assert.EndsWith("\n读取version失败", Assert.ThrowsAny<Exception>(() => AppConst.ManifestName).Message);
        Assert.Equal("", AppConst.ResVersion);
        File.WriteAllText(world.Shipped + "/version.txt", "1.2.3");
        Assert.Equal("1.2.3abfiles", AppConst.ManifestName);
        File.Delete(world.Shipped + "/version.txt");
        Assert.Equal("1.2.3abfiles.tmp", AppConst.ManifestTmp);
    }

    [Fact]
    public void TheProjectFolderEndsBeforeAssets() => Assert.Equal("/game/", AppConst.WithoutAssets("/game/Assets"));
}
