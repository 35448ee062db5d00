/*
 * Follows analytics events from the call that reports them, through a store on disk, to a practice
 * gate that collects them. Events reported while nobody can take them must outlast a restart and
 * arrive later. The tests also check how a server's answer is read, what the collecting page
 * refuses, and that the store empties itself when it grows too large. Addresses and the launcher
 * setting are static, so they are put back after use.
 */
using System.Net;
using System.Text;
using Client.Base;
using Client.Content;
using Client.Net;
using Client.Sdk;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Gate;
using Zk;

namespace Client.Tests.Sdk;

/// <summary>What happens in a game, on its way to those who make it.</summary>
public sealed class EventTests : EngineTest {
    const string Setting = "sdk_analytics_url";

    /// <summary>
    /// Cleared before each test as well as after it, so that an address left by other code cannot
    /// lead the events elsewhere.
    /// </summary>
    public EventTests() => LauncherConfig.UpdateBuildConfig(Setting, "");

    public override void Dispose() {
        LauncherConfig.UpdateBuildConfig(Setting, "");
        base.Dispose();
    }

    static void Collect(GateWeb web) {
        Assert.True(PracticeOrigins.Use($"127.0.0.1:{web.Port}", GateKey.PublicPem));
        NetworkService.Init(new SceneObject("Services"));
        ZkSDKAnalytics.Init();
    }

    /// <summary>
    /// Two kinds of events are left out so that the rest can be compared exactly, and sorting makes
    /// the order of arrival irrelevant.
    /// </summary>
    static string[] Arrived(GateWeb web) =>
        [.. web.Events.Select(static e => (string)e["event_name"]!).Where(static name => name is not ("int_active" or "heart_beat_online")).Order()];

    /// <summary>
    /// Starts again on the same persistent folder, so what was stored but not sent is still there.
    /// </summary>
    void Restart() {
        App.Stop();
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = TemporaryFolder });
    }

    [Fact]
    public void Nothing_is_lost_and_nothing_comes_twice() {
        ZkSDKAnalytics.SetUserInfo("s1", null, "r1", "Ann", 3);
        ZkSDKAnalytics.ReportCustomizeEvent("place_reached", new() { ["place"] = "pier", ["token"] = "secret" });
        // The player is cleared after the event was reported. It must still carry r1 and level 3,
        // so those are taken when it is reported and not when it is sent.
        ZkSDKAnalytics.SetUserInfo("", "", "", "", 0);
        ZkSDKAnalytics.ReportEnterGameEvent(null);      // nobody is there who could take it at once
        Restart();
        using var web = new GateWeb(IPAddress.Loopback, 0, null, static _ => { });
        Collect(web);
        App.ReportPause(true);                          // also for players without accounts
        App.ReportPause(false);
        Assert.True(App.RunUntil(() => Arrived(web).Length == 5));
        Assert.Equal(["int_client_start", "int_package_install", "place_reached", "switch_app_resume", "switch_app_stop"], Arrived(web));
        var pier = web.Events.Single(static e => (string)e["event_name"]! == "place_reached");
        Assert.Equal("""{"place":"pier","token":"secret"}""", pier["event_value"]!.ToJsonString());
        // The server name was given as null and arrives as an empty text.
        Assert.Equal(("r1", 3, ""), ((string)pier["ids"]!["role_id"]!, (int)pier["ids"]!["role_level"]!, (string)pier["ids"]!["server_name"]!));

        string[] before = Arrived(web);
        LauncherConfig.UpdateBuildConfig(Setting, "http://127.0.0.1:1/");       // an hour without network
        ZkSDKAnalytics.ReportRegisterEvent("guest", true);
        ZkSDKAnalytics.ReportUpdateLevelEvent(2);
        QorvSDKUtil.ReportHotUpdateData("game_hotupdate_done", new() { ["duration"] = 3 });
        App.RunFrames(10);
        Restart();
        Collect(web);
        // Five events came before and three were reported without network, which makes eight.
        Assert.True(App.RunUntil(() => Arrived(web).Length >= 8));
        // Except compares names and drops each one that was there before, so only the three new
        // names remain.
        Assert.Equal(["game_hotupdate_done", "gameplay_role_level_up", "reg"], Arrived(web).Except(before));
    }

    [Fact]
    public void Whatever_happens_while_the_town_is_away_arrives_when_it_answers() {
        // The gate is expected one port above the town: if the free port is 5001, the address says
        // 5000 and the gate later opens on 5001.
        WorldServer.Address = $"127.0.0.1:{FreePort.Find() - 1}";
        try {
            var steps = new AreaSteps();
            SdkStart.Join(steps);
            steps.Place("ZkSDKAnalytics.Init")[0]();
            QorvSDKUtil.ReportCustomEventData(1, "bell_rung", 0, "where", "pier");
            App.RunFrames(10);
            using var web = new GateWeb(IPAddress.Loopback, int.Parse(WorldServer.Address.Split(':')[1]) + 1, null, static _ => { });
            Assert.True(PracticeOrigins.Use($"127.0.0.1:{web.Port}", GateKey.PublicPem));
            Assert.True(App.RunUntil(() => Arrived(web).Contains("bell_rung"), 60));
            Assert.Contains("int_client_start", Arrived(web));
        } finally { (WorldServer.Address, QorvSDKUtil.ReportSink) = (null, null); }
    }

    /// <summary>
    /// Success needs code 200 and an object as data. Another code is passed on, such as 500, and an
    /// answer that is malformed or lacks its data becomes 1.
    /// </summary>
    [Theory]
    [InlineData("""{"code":200,"message":"","data":{}}""", 0)]
    [InlineData("""{"code":500,"message":"full","data":"x"}""", 500)]
    [InlineData("""{"code":200,"message":"","data":null}""", 1)]
    [InlineData("""["code"]""", 1)]
    [InlineData("thanks", 1)]
    public void Only_a_clear_answer_counts(string answer, long result) {
        using var server = new TestServer((_, to) => TestServer.Write(to, "200 OK", answer));
        LauncherConfig.UpdateBuildConfig(Setting, $"http://{server.Address}/");
        NetworkService.Init(new SceneObject("Services"));
        var told = new List<long>();
        // The second record is broken JSON, yet the batch as a whole still gets exactly one
        // result.
        ZkSDKAnalytics.SendAnalytics([new() { EntityString = "{\"event_id\":1}" }, new() { EntityString = "{broken" }], args => told.Add(args.Result));
        Assert.True(App.RunUntil(() => told.Count > 0));
        Assert.Equal([result], told);
    }

    [Fact]
    public void What_is_no_event_leaves_nothing_behind_with_those_who_collect_them() {
        var events = new EventPage();
        static byte[] Batch(string text) => Encoding.UTF8.GetBytes($$"""{"data":"{{Convert.ToBase64String(Encoding.UTF8.GetBytes(text))}}"}""");
        Assert.ThrowsAny<Exception>(() => events.Take(Batch("""[{"event_name":"odd"}]""")));
        // A million and one empty objects, none of them an event, make a small text that would be
        // costly if each became a record.
        byte[] many = Batch($"[{string.Concat(Enumerable.Repeat("{},", 1_000_000))}{{}}]");
        long before = GC.GetAllocatedBytesForCurrentThread();
        Assert.ThrowsAny<Exception>(() => events.Take(many));
        // The counter covers this thread only, which is enough because Take runs on it. The limit,
        // 100 << 20, is 104,857,600 bytes.
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 100 << 20);      // a record for each would take several times as much
        Assert.Empty(events.All);
        Assert.Contains("<table>", events.Page());
    }

    [Fact]
    public void The_store_forgets_itself_before_it_fills_the_disk() {
        var store = new AnalyticsSqliteService(Folders.Persistent);
        // Fills the store directly with 20,000 events, so that a single reported one is enough to
        // make it clear everything, itself included.
        store.InsertModels([.. Enumerable.Range(0, 20_000).Select(static i => new TrackEventInfo { EventName = "old", RecordTimeStamp = i })]);
        ZkSDKAnalytics.ReportCustomizeEvent("one too many", []);
        Waiting.Until(() => store.TotalCount() == 0);
    }
}
