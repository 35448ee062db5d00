using System.Net;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Gate;
using Zk;
using WebRequest = Engine.Net.WebRequest;

namespace Client.Tests.Sdk;

/// <summary>Requests of the platform's services, and those that go to an address which the platform has looked up.</summary>
public sealed class RequestTests : EngineTest {
    static readonly string shipped = Directory.CreateTempSubdirectory("shipped").FullName;
    readonly List<TestServer.Question> asked = [];

    public RequestTests() : base(new AppOptions { Mode = AppMode.Headless, ShippedFolder = shipped }) => NetworkService.Init(new SceneObject("Services"));

    public override void Dispose() {
        ZkSDKHttpDns.IsHttpDnsOpened = false;
        base.Dispose();
    }

    TestServer Server(Func<int, string> answer) => new(async (question, to) => {
        int number;
        lock (asked) { asked.Add(question); number = asked.Count; }
        await to.WriteAsync(System.Text.Encoding.UTF8.GetBytes(answer(number)));
    });

    static string Whole(string status, string body) => $"HTTP/1.1 {status}\r\nContent-Length: {body.Length}\r\nConnection: close\r\n\r\n{body}";

    // Every result, in case there are several.
    static List<AsyncResult> Ask(Action<Action<AsyncResult>> ask) {
        var results = new List<AsyncResult>();
        ask(results.Add);
        Assert.True(App.RunUntil(() => results.Count > 0));
        for (int i = 0; i < 50; i++) App.RunUntil(static () => true);
        App.RunFrames(3);
        return results;
    }

    [Theory]
    [InlineData("200 OK", """{"code":200}""", 0, 0)]
    [InlineData("200 OK", "[1]", 0, 1)]
    [InlineData("200 OK", "sorry", 0, 1)]
    [InlineData("200 OK", """{"code":200}""", 5, 1)]               // it breaks off
    [InlineData("500 Error", """{"code":200}""", 0, 1)]
    [InlineData("302 Found\r\nLocation: http://elsewhere.test/", "{}", 0, 1)]
    public void Only_a_whole_object_is_an_answer(string status, string body, int missing, long code) {
        using var server = Server(_ => Whole(status, body + new string(' ', missing))[..^missing]);
        var result = Assert.Single(Ask(done => ZkHttp.Get($"http://{server.Address}/a?b=1", new() { ["Region"] = "a\r\nb é" }, done)));
        Assert.Equal(code, result.Code);
        if (code == 0) Assert.Equal(body, result.Data);
        else Errors.RemoveAll(static error => error.Contains("JsonException"));
        var headers = Assert.Single(asked).Headers;
        Assert.Equal(CryptoUtil.GetMD5(headers["Time"] + SdkSettings.HeaderSignKey), headers["Sign"]);
        Assert.Equal("a%0D%0Ab %C3%A9", headers["Region"]);
    }

    [Theory]
    [InlineData("no address")]
    [InlineData("https:///sdk/login")]
    [InlineData("/etc/hostname")]
    public void What_is_no_address_fails_at_once(string url) {
        long code = 0;
        ZkHttp.Post(url, [], answer => code = answer.Code);
        Assert.Equal(ResultCode.ERROR, code);
    }

    [Fact]
    public void Forms_go_as_they_are_given() {
        using var server = Server(_ => Whole("400 Bad", "why"));
        var form = new Dictionary<string, string> { ["a"] = "1", ["b"] = "x%26y" };
        Assert.Equal(ResultCode.ERROR, Ask(done => ZkHttp.Post($"http://{server.Address}/", form, "other", done))[0].Code);
        var told = Ask(done => NetworkService.Instance!.PostWithoutHeader($"http://{server.Address}/", new() { ["b"] = "x&é" }, done))[0];
        Assert.Equal((400, "why"), (told.Code, told.Data));
        Assert.Equal(["a=1&b=x%26y", "b=%78%26%c3%a9"], asked.Select(static q => System.Text.Encoding.UTF8.GetString(q.Body)));
        Assert.Equal("other", asked[0].Headers["Token"]);
        Assert.False(asked[1].Headers.ContainsKey("Token"));
    }

    [Fact]
    public void After_a_failure_the_address_is_dialled_and_there_is_one_result() {
        Directory.CreateDirectory(shipped + "/ZkSDK");
        File.WriteAllText(shipped + "/ZkSDK/AndroidSDKSetting.json", """{ "enableHttpDns": "true" }""");
        ZkSDKImpl.InitSDK("nobody", "{}");
        ZkSDKHttpDns.Init("""{ "AccountId": "000000", "SecretKey": "s" }""");
        using var server = Server(static number => number == 1 ? Whole("500 Error", "") : Whole("200 OK", "{}"));
        string port = server.Address.Split(':')[1];
        Assert.Equal(0, Assert.Single(Ask(done => ZkHttp.Get($"http://localhost:{port}/sdk/user/info?token=secret", null, done))).Code);
        Assert.Equal(["localhost:" + port, "localhost"], asked.Select(static q => q.Headers["Host"]));

        var answer = ZkHttp.DoHttpDnsRequestFormGameTask($"http://localhost:{port}/file", true, httpRequestMessage: new());
        Assert.True(App.RunUntil(() => answer.IsCompleted));
        Assert.Equal(HttpStatusCode.OK, answer.Result!.StatusCode);
        ZkHttp.DoHttpDnsRequestFormGame($"http://localhost:{port}/file", static _ => throw new IOException("can't be read"), true);
        Assert.True(App.RunUntil(() => Errors.Count > 0));
        Assert.Contains("can't be read", TakeError());  // its own fault, which ends nobody else
    }

    [Fact]
    public void An_address_is_held_to_the_name_of_its_host() {
        using var web = new GateWeb(IPAddress.Loopback, 0, null, static _ => { });
        Assert.True(Client.Net.PracticeOrigins.Use($"127.0.0.1:{web.Port}", GateKey.PublicPem));
        string url = $"https://127.0.0.1:{web.Port}/client/config";
        Assert.Equal(200, Done(HttpDnsClient.GetWithIpAsync("api.bay.test", url, new() { ["host"] = "evil.test" })).Code);
        Assert.Equal(ResultCode.ERROR, Done(HttpDnsClient.GetWithIpAsync("evil.test", url)).Code);
        Assert.Contains(Errors, static error => error.Contains("Certificate validation failed for evil.test"));
        Errors.Clear();
    }

    static T Done<T>(Task<T> task) {
        Assert.True(App.RunUntil(() => task.IsCompleted));
        return task.Result;
    }

    [Theory]
    [InlineData("127.0.0.1:80", "127.0.0.1:80")]
    [InlineData("[::1]:80", "[::1]:80")]
    [InlineData("::1", "[::1]")]
    [InlineData("localhost:8080", "127.0.0.1:8080")]
    [InlineData("nobody.invalid:1", "nobody.invalid:1")]
    public void The_system_is_asked_last(string asked, string found) {
        Assert.Equal(found, ZkSDKHttpDns.FallbackToSystemDns(asked));
        if (asked == "nobody.invalid:1") Assert.Contains("DNS parse failed: nobody.invalid", TakeError());
    }
}
