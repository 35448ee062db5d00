using System.Net;
using Client.Net;
using Engine;
using Engine.Tests;
using Gate;
using Zk;

namespace Client.Tests.Sdk;

/// <summary>A game whose services have started, and a practice gate that answers them. Pages are read by a browser that the test plays.</summary>
public abstract class AccountsTest : EngineTest {
    static readonly string shipped = Shipped();

    readonly List<string> traffic = [];
    private protected readonly GateWeb Web;
    protected readonly List<ZkSDKBaseRet> Results = [];
    protected readonly List<string> LogLines = [];
    /// <summary>The address of the page that is open.</summary>
    protected string Page = "";
    protected bool HasBrowser = true;

    protected AccountsTest(bool hasAgreed = true) : base(new AppOptions { Mode = AppMode.Headless, ShippedFolder = shipped }) {
        Web = new(IPAddress.Loopback, 0, null, line => { lock (traffic) traffic.Add(line); });
        Assert.True(PracticeOrigins.Use($"127.0.0.1:{Web.Port}", GateKey.PublicPem));
        Engine.Log.Written += (text, _, _) => LogLines.Add(text);
        DesktopSDKBridge.Browser = page => {
            Page = page;
            return HasBrowser;
        };
        ZkSDKLogin.LoginRetEvent += Results.Add;
        if (hasAgreed) Preference.Save("agreePrivacy", "true");
        ZkSDK.InitSDK();
    }

    public override void Dispose() {
        ZkSDKLogin.LoginRetEvent -= Results.Add;
        ZkSDKLogin.Cancel();
        DesktopSDKBridge.Browser = App.OpenAddress;
        Web.Dispose();
        base.Dispose();
        ZkSDK.Initialized = false;
    }

    static string Shipped() {
        string folder = Directory.CreateTempSubdirectory("shipped").FullName;
        Directory.CreateDirectory(folder + "/ZkSDK");
        File.WriteAllText(folder + "/ZkSDK/ZkSDKConfig.json", """
            { "gameCode": "bay", "apiHost": "api.bay.test", "webHost": "web.bay.test",
              "fennixLoginHost": "publisher.bay.test", "region": "practice", "env": "test", }       // as people write it
            """);
        File.WriteAllText(folder + "/ZkSDK/AndroidSDKSetting.json", """
            { "fennixClientId": "practice", "fennixClientSecret": "practice", "enableAliPhoneAuth": "true" }
            """);
        return folder;
    }

    /// <summary>The next result, which must be the only one.</summary>
    protected ZkSDKBaseRet Result() {
        Assert.True(App.RunUntil(() => Results.Count > 0));
        Idle();
        var result = Assert.Single(Results);
        Results.Clear();
        return result;
    }

    /// <summary>Long enough for whatever is on its way.</summary>
    protected static void Idle() => App.RunUntil(static () => false, 0.3f);

    /// <summary>Writes into the page that is open, and follows it back to the game.</summary>
    protected void SignInOnPage(string user, string password = "lantern") {
        string answer = Task.Run(() =>
            Web.Pages.Answer("/game-login", Query(Page), new() { ["user"] = user, ["password"] = password }, IPAddress.Loopback)).Result!;
        if (answer.Split("url=", 2) is [_, var rest]) Call(WebUtility.HtmlDecode(rest[..rest.IndexOf('"')]));
    }

    /// <summary>Says something to the game, as the open page would.</summary>
    protected HttpStatusCode Tell(string name, string data) => Call($"{Query(Page)["answer"]}?funcName={name}&data={data}");

    protected static HttpStatusCode Call(string address) {
        using var browser = new HttpClient();
        return browser.GetAsync(address).Result.StatusCode;
    }

    static Dictionary<string, string> Query(string page) =>
        new Uri(page).Query.TrimStart('?').Split('&').Select(static f => f.Split('=', 2))
            .ToDictionary(static f => f[0], static f => Uri.UnescapeDataString(f[1]));
}
