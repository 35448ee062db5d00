/*
 * Runs the singletons for CDN choice, version comparison and mapping data through scripted
 * failures and answers, and compares what they return or report. These managers and LauncherConfig
 * are shared by the whole process, so the tests detach their handlers and set changed values again
 * before they end. The last test also runs a small HTTP server on another thread, which talks to
 * the test through two captured variables.
 */
using System.Net;
using System.Text;
using System.Text.Json;
using Client.Content;
using Engine;
using Engine.Tests;
using Version;
using Vexmoor;

namespace Client.Tests;

public sealed class VersionTests : EngineTest {
    [Fact]
    public void Servers_are_tried_four_times_each() {
        // The three arguments end up in addresses: "Z" follows the server in "A/Z/android", and
        // "CH" becomes a folder of the mapping path in the last test.
        MappingServerManager.Instance.Init("", "Z", "CH");
        var network = CdnNetManager.Instance;
        network.SetConnectCdnUrl(["A", "B"]);
        Assert.Equal("A/Z/android", network.GetPlatformCdnUrl());
        // Calls one to four use up A and five to eight use up B. Only the eighth finds no server
        // left, so it alone returns true, logs the error and makes A current again.
        bool[] answers = [.. Enumerable.Range(0, 8).Select(_ => network.OnNetUnReachable())];
        Assert.Equal([false, false, false, false, false, false, false, true], answers);
        Assert.Contains("On all cdn change", TakeError());
        Assert.Equal("A/Z", network.GetReachableCdnUrl());              // there is nowhere else to go
        // A configured internal server takes precedence over the list, and "seaTest" then stands
        // where "Z" stood.
        LauncherConfig.UpdateBuildConfig("internal_cdn", "C");
        Assert.Equal("C/seaTest", network.GetReachableCdnUrl());
        LauncherConfig.UpdateBuildConfig("internal_cdn", "");
        // With the setting empty the list counts again. One failure is far from four, so A stays
        // current.
        Assert.False(network.OnNetUnReachable());
        Assert.Equal("A/Z/android", network.GetPlatformCdnUrl());
    }

    [Fact]
    public void Downloads_are_reported_in_tenths() {
        var manager = VersionManager.Instance;
        var percents = new List<long>();
        manager.ReportCustomEvent = (name, id, json) => {
            Assert.Equal(("client_resource_download_percent", 100204), (name, id));
            using var record = JsonDocument.Parse(json);
            Assert.Equal(["package", "duration", "percent", "download_speed"], record.RootElement.EnumerateObject().Select(static p => p.Name));
            percents.Add(record.RootElement.GetProperty("percent").GetInt64());
        };
        // A name without a start must report nothing, else 50 would be in the list.
        manager.UpdateResDownloadPercentEvent("never begun", 50, 1);
        manager.StartResDownloadPercentEvent("base");
        // Only a new tenth is reported: 5 and 9 both belong to 0, 10 opens the next, 19 still
        // belongs to 10, and 20 opens another.
        foreach (int percent in new[] { 5, 9, 10, 19, 20 }) manager.UpdateResDownloadPercentEvent("base", percent, percent * 1000);
        manager.ReportCustomEvent = null;
        Assert.Equal([0, 10, 20], percents);
    }

    [Fact]
    public void A_servers_version_says_what_to_update() {
        var manager = VersionManager.Instance;
        bool usual = AppConst.UseResources;
        AppConst.UseResources = false;
        // The first four numbers are the resource version. The fifth counts only for the name of
        // the update pack.
        manager.SavaCurrentVersion("1.2.3.4.5");
        Assert.Equal("1.2.3.4", manager.GetResVersion());
        // A higher third number (4 over 3) asks for a new app. 1.2.3.9.9 is higher only behind
        // that, so it doesn't, while a fourth number of 5 over 4 asks for new resources.
        Assert.Equal((true, false, true),
            (manager.NeedUpdateApp(new("1.2.4.0.0")), manager.NeedUpdateApp(new("1.2.3.9.9")), manager.NeedUpdateRes(new("1.2.3.5.0"))));
        // The wanted fifth number comes first and the present one second: from 5 to 7 gives "7_5".
        Assert.Equal("7_5", manager.GetUpdateResPackName(new("1.2.3.4.7")));
        AppConst.UseResources = usual;

        manager.ParseServerVersion(JsonElement.Parse("""{ "FullVersion": "1.2.3.4.5", "AppUrl": "https://example.org" }"""));
        Assert.Equal((1, 5, "https://example.org"), (manager.newAVersion, manager.newFVersion, manager.appUrl));
        // Five numbers are required, so four are a format error, whereas a missing version or
        // missing JSON is an argument error with its own message.
        Assert.Throws<FormatException>(() => manager.ParseServerVersion(JsonElement.Parse("""{ "FullVersion": "1.2.3.4" }""")));
        Assert.Equal("version is null", Assert.Throws<ArgumentException>(() => manager.ParseServerVersion(JsonElement.Parse("{}"))).Message);
        Assert.Equal("versionJson is null", Assert.Throws<ArgumentException>(() => manager.ParseServerVersion(null)).Message);
    }

    [Fact]
    public void Addresses_come_from_a_server_or_in_another_way() {
        string root = $"http://127.0.0.1:{FreePort.Find()}";
        using var server = new HttpListener();
        server.Prefixes.Add(root + "/");
        server.Start();
        var asked = new List<string>();
        string answer = "";
        // Answers until the listener is closed, which makes the pending wait throw and so ends the
        // task. An empty answer is sent as status 500, so the test switches from failure to
        // success by setting one variable.
        _ = Task.Run(async () => {
            while (server.IsListening)
                try {
                    var context = await server.GetContextAsync();
                    lock (asked) asked.Add(context.Request.RawUrl!);
                    context.Response.StatusCode = answer.Length == 0 ? 500 : 200;
                    context.Response.Close(Encoding.ASCII.GetBytes(answer), false);
                } catch (Exception e) when (e is HttpListenerException or ObjectDisposedException) { return; }
        });

        LauncherConfig.UpdateBuildConfig("mapping_servers", root);
        var manager = MappingServerManager.Instance;
        manager.Init("", "ZA", "CH");
        var notices = new List<string?>();
        MappingServerManager.MappingDataHandler hear = data => {
            Assert.True(MainThread.IsCurrent);
            notices.Add(data.notice_url);
        };
        manager.OnMappingData += hear;

        // Each server three times, then whoever else can fetch it. That may be tried again later.
        string body = Convert.ToBase64String("""{ "notice_url": "n", "unknown": 1 }"""u8);
        // The handler reads this variable when it is called, so a later assignment changes its
        // answer. An empty reply counts as a failure too.
        string? reply = "";
        MappingServerManager.BindMappingDataError fetch = (url, done) => done(reply);
        manager.OnBindMappingDataErrorEvent += fetch;
        manager.ReqMappingData();
        // Waits for the end of processing as well as for the error code, since a new request
        // follows right after.
        Assert.True(App.RunUntil(() => manager.errcode == 1 && !manager.InProcessing
            && Errors.Exists(static e => e.StartsWith("HttpDNS", StringComparison.Ordinal))));
        string path = $"/{manager.GetCdnMapPath()}/CH/clientconfig.json?inline=true";
        Assert.Equal([path, path, path], asked);
        reply = body;
        // The server still fails here, so this notice can only come from the handler's reply.
        manager.ReqMappingData();
        Assert.True(App.RunUntil(() => notices.Count == 1));

        // Now the server itself delivers the same body, and both ways must lead to the same
        // notice.
        answer = body;
        Errors.Clear();
        manager.ReqMappingData();
        Assert.True(App.RunUntil(() => notices.Count == 2));
        Assert.Equal(["n", "n"], notices);
        manager.OnMappingData -= hear;
        manager.OnBindMappingDataErrorEvent -= fetch;
        LauncherConfig.UpdateBuildConfig("mapping_servers", "");
        manager.Dispose();
    }
}
