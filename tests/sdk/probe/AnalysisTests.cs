using System.Net;
using System.Net.Sockets;
using Engine;
using Engine.Tests;
using Zk;
using ZkNetProbe;

namespace Client.Tests.Sdk;

/// <summary>Diagnoses of connections by a component of the platform.</summary>
public sealed class AnalysisTests : EngineTest {
    static readonly string shipped = Directory.CreateTempSubdirectory("shipped").FullName;

    public AnalysisTests() : base(new AppOptions { Mode = AppMode.Headless, ShippedFolder = shipped }) {
        Directory.CreateDirectory(shipped + "/ZkSDK");
        File.WriteAllText(shipped + "/ZkSDK/AndroidSDKSetting.json", """{ "enableAliNetWorkAnalysis": "True" }""");
        ZkSDKImpl.InitSDK("nobody", "{}");
        AliNetworkAnalysis.Init();
    }

    public override void Dispose() {
        AliNetworkAnalysis._isInitialized = false;
        base.Dispose();
    }

    [Fact]
    public void What_is_found_reaches_the_caller_and_the_records() {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        int mean = -1;
        AliTcpPingData? ping = null;
        AliDnsData? names = null;
        AliHttpData? nobody = null;
        AliNetworkAnalysis.TcpPing("https://127.0.0.1/some/where", ((IPEndPoint)listener.LocalEndpoint).Port, average => mean = average, data => ping = data);
        AliNetworkAnalysis.Dns("localhost", data => names = data);
        AliNetworkAnalysis.Http("http://127.0.0.1:1", data => nobody = data);
        Assert.True(App.RunUntil(() => ping != null && names != null && nobody != null));
        Assert.Equal(("127.0.0.1", 10, 0d, (int)ping!.Avg), (ping.HostIp, ping.ResponseNum, ping.Loss, mean));
        Assert.Contains(names!.AnswerSection!, static record => record.Value == "127.0.0.1");
        Assert.False(nobody!.IsNetDetectionSuccess());
        AndroidAnalytics.OnDestroy();
        var events = new AnalyticsSqliteService(Folders.Persistent).QueryAll().Select(static e => e.EventName);
        Assert.Equal(["ali_net_probe_dns", "ali_net_probe_http", "ali_net_probe_tcp_ping"], events.Where(static name => name!.StartsWith("ali")).Order());
    }

    [Fact]
    public void Whoever_never_answers_is_the_farthest_and_not_the_nearest() {
        int mean = 0;
        AliNetworkAnalysis.TcpPing("127.0.0.1", 1, average => mean = average, null);
        Assert.True(App.RunUntil(() => mean != 0));
        Assert.Equal(int.MaxValue, mean);
    }

    [Fact]
    public void Servers_that_answer_badly_are_followed_but_not_for_ever() {
        var server = new NetWorkReporterData { Url = "127.0.0.1" };
        void Judge(double average, double loss) => NetWorkAutoReporter.Check(new AliTcpPingData { Avg = average, Loss = loss }, server);
        Judge(20, 0);
        for (int i = 0; i < 2; i++) Judge(201, 0);
        Assert.Equal((2, 0), (server.CurDelayCount, server.CurMtrCount));
        Judge(201, 0);
        Assert.Equal((0, 1), (server.CurDelayCount, server.CurMtrCount));
        for (int i = 0; i < 5; i++) Judge(20, 0.2);
        Assert.Equal(3, server.CurMtrCount);
    }
}
