/*
 * Checks the list of download servers and the moving from one to the next. The manager is a single
 * shared object, so Dispose empties its list for the tests that follow.
 */
using Client.Content;
using Engine.Tests;

namespace Client.Tests;

public sealed class CdnUrlManagerTests : EngineTest {
    readonly CdnUrlManager manager = CdnUrlManager.Instance;
    static string Zone => LauncherConfig.ZoneName;

    public override void Dispose() {
        manager.SetConnectCdnUrl([]);
        base.Dispose();
    }

    /// <summary>
    /// The higher weight comes first. The entry 7 is skipped, slashes at the end are cut off, and a
    /// single object counts as a list of one.
    /// </summary>
    [Theory]
    [InlineData("""[{ "cdn_url": "https://a/", "weight": 1 }, 7, { "cdn_url": "https://b//", "weight": 5 }]""", "https://b https://a")]
    [InlineData("""{ "cdn_url": "https://a" }""", "https://a")]
    [InlineData("[]", null)]
    [InlineData("no list", null)]
    public void Servers_come_in_the_order_of_their_weight(string list, string? servers) {
        Assert.Equal(servers != null, manager.SetConnectCdnUrl(list));
        if (servers == null) TakeError(); else Assert.Equal(servers.Split(' ').Select(static server => $"{server}/{Zone}"), manager.GetCdnUrls());
    }

    [Fact]
    public void Two_jobs_that_fail_on_one_server_move_on_by_one() {
        manager.SetConnectCdnUrl(["https://a", "https://b", "https://c"]);
        string url = manager.GetRemotePatchMetaUrl("p-1", 3, 4);
        Assert.Equal($"https://a/{Zone}/3/P4/Package/p-1", url);
        manager.SwitchToNextCdn(url);
        // The address belongs to the first server, but the manager has already moved to the
        // second, so this changes nothing.
        manager.SwitchToNextCdn(url);
        Assert.Equal($"https://b/{Zone}", manager.GetReachableCdnUrl());
        // Without an address each call moves on: from b to c, and then round to a.
        manager.SwitchToNextCdn();
        manager.SwitchToNextCdn();
        Assert.Equal($"https://a/{Zone}", manager.GetReachableCdnUrl());
    }
}
