/*
 * Starts a practice gate's web server on this machine and lets the game's own managers and Lua
 * scripts talk to it. The constructor makes the server known as an origin, starts the managers and
 * waits for the server mapping; after that a test can run scripts through Run, ask web.Pages
 * directly, or open raw connections. Run drives the frames until the script sets the global done.
 * The managers, the guard and the language are static, so Dispose takes them down, and the test
 * that changes the language sets it back.
 */
using System.Net;
using System.Net.Security;
using Client.Base;
using Client.Content;
using Client.Net;
using Client.Scripts;
using Client.Sdk;
using Engine;
using Engine.Tests;
using Gate;
using TQ5.EdgeGuard;
using Version;

namespace Client.Tests.Sdk;

/// <summary>The game's scripts and a practice gate's web services, as a player meets them.</summary>
public sealed class GateWebTests : EngineTest {
    /// <summary>
    /// Filled by the server's log callback, which can run on other threads, so reads and writes
    /// take the list's lock.
    /// </summary>
    readonly List<string> traffic = [];
    readonly GateWeb web;

    public GateWebTests() {
        // Forgets what an earlier test left in the guard, before this server's own key and port
        // are made known.
        Guard.Forget();
        // Port 0 lets the system choose a free one; web.Port tells which it was.
        web = new(IPAddress.Loopback, 0, null, line => { lock (traffic) traffic.Add(line); });
        // A key that isn't the gate's is refused, and that refusal doesn't spoil the next call for
        // the same address with the right key.
        Assert.False(PracticeOrigins.Use($"127.0.0.1:{web.Port}", System.Security.Cryptography.RSA.Create().ExportRSAPublicKeyPem()));
        Assert.True(PracticeOrigins.Use($"127.0.0.1:{web.Port}", GateKey.PublicPem));
        SdkStart.Join(new AreaSteps());
        LA_LuaManager.Instance.Init(true);
        GMTManager.Instance.Init();
        MappingServerManager.Instance.Init("", LauncherConfig.ZoneName, LauncherConfig.ChannelName);
        // Notices are fetched through the GMT manager's methods, so that manager is started first.
        VersionNoticeUtil.Init(GMTManager.Instance.GetGMTResource, GMTManager.Instance.Get);
        MappingServerManager.Instance.ReqMappingData();
        // The mapping comes over the network. Without this wait a script could begin before the
        // servers are known.
        Assert.True(App.RunUntil(static () => MappingServerManager.Instance.GetServerMappingData() != null));
        App.RunFrames(1);
    }

    public override void Dispose() {
        // The managers and scripts stop while the server still runs, and the guard forgets its key
        // after the server is gone.
        GMTManager.Instance.Uninit();
        LA_LuaManager.Instance.UnInit(true);
        web.Dispose();
        Guard.Forget();
        MappingServerManager.Instance.Dispose();
        base.Dispose();
    }

    static LuaEnv State => LA_LuaManager.Instance.GetLuaGlobalEnv()!;

    /// <summary>
    /// The script must set done to true, at once or in a later callback, or the wait runs out. The
    /// result is a Lua expression evaluated afterwards, and it has to give a string because of the
    /// cast.
    /// </summary>
    string Run(string script, string result) {
        State.Global.Set("done", false);
        State.DoString(script);
        Assert.True(App.RunUntil(() => {
            // Notices make progress in this update, so it is called at each check of the
            // condition.
            VersionNoticeUtil.OnUpdate();
            return State.Global.Get<bool>("done");
        }));
        return (string)State.DoString("return " + result)[0]!;
    }

    /// <summary>
    /// The &amp; and = would split a form if they were sent unescaped, so the first row also tests
    /// the encoding. A failed sign-in has uid 0, type -1 and no token of useful length.
    /// </summary>
    [Theory]
    [InlineData("ann & ben", "se=cret", "true ann & ben 15 true")]
    [InlineData("ann", AccountBook.WrongPassword, "false 0 -1 false")]
    [InlineData("", "secret", "false 0 -1 false")]
    public void Scripts_sign_in(string account, string password, string heard) {
        State.Global.Set("account", account);
        State.Global.Set("password", password);
        Assert.Equal(heard, Run("""
            GameLogic = { LoginCallBack = function(info) who, done = info, true end }
            QorvSDKUtil.Instance:StartAccountLogin(account, password)
            """, "string.format('%s %s %d %s', who.isSuccess, who.uid, who.loginType, #who.token > 9)"));
        // Looks for "cret" and not for the whole password, so that "se=cret" is found in the log
        // even if the = was escaped.
        lock (traffic) Assert.DoesNotContain(traffic, line => line.Contains("cret") || line.Contains("wrong"));
    }

    [Fact]
    public void Notices_come_with_text_and_picture() {
        // The script counts down from the length of the list and is done when the content of the
        // last notice has come, in whatever order they arrive. The search for the bold text is a
        // plain one, so its signs aren't read as a pattern. The extra brackets around
        // TryParseSprite keep the first of its results.
        Assert.Equal("The night of a thousand lanterns|true|true|no picture", Run("""
            VersionNoticeUtil.ShowNoticeList("en", "1", function(list)
                local left = #list
                for i, notice in ipairs(list) do
                    VersionNoticeUtil.ShowNoticeContent(notice, nil, nil, function() left = left - 1; done = left == 0 end)
                end
                first, second = list[1], list[2]
            end)
            """, """
            table.concat({ first:GetTitle(), tostring(first:GetContent():find("<b>Tonight</b>\n", 1, true) ~= nil),
                tostring((VersionNoticeUtil.TryParseSprite(select(2, first:GetResContent(10001))))),
                second:CheckResEmpty(10001) and "no picture" or "a picture" }, "|")
            """));
    }

    [Theory]
    [InlineData("http://127.0.0.1:5/take", true)]
    [InlineData("http://127.0.0.1:5@evil.example/take", false)]
    [InlineData("http://127.0.0.1:5:6@evil.example/take", false)]
    [InlineData("http://127.0.0.1.evil.example/take", false)]
    [InlineData("https://evil.example/http://127.0.0.1:5", false)]
    public void Who_signs_in_on_the_page_goes_back_to_a_game_on_this_machine(string answer, bool isGame) {
        string info = Convert.ToHexString(Sealed($"{{\"token\":\"{LoginTickets.TicketOf("ann")}\"}}"));
        string page = Task.Run(() =>
            web.Pages.Answer("/log-off", new() { ["answer"] = answer, ["info"] = info }, new() { ["sure"] = "yes" }, IPAddress.Loopback)).Result!;
        // A refused address is replaced by an empty page, so the ticket doesn't travel to it.
        Assert.Contains(isGame ? "url=" + answer : "url=about:blank", page);
    }

    /// <summary>
    /// A language given by the game goes before the browser's, even when the page has no words in
    /// it: thai gets English although the browser asks for zh. Without one, the browser's list is
    /// read in order; it has no words, so zh-Hant is next.
    /// </summary>
    [Theory]
    [InlineData("chinesesimplified", "en", "密码不对")]
    [InlineData("chinesetraditional", "", "密碼不對")]
    [InlineData("thai", "zh", "the name can&#39;t be had")]                     // it has no words for this
    [InlineData("", "it,zh-Hant;q=0.9,en;q=0.8", "密碼不對")]
    public void Pages_speak_the_language_of_the_game_or_else_of_the_browser(string game, string browser, string refusal) {
        // Has to come before info is built, as the code sealed into it is read from Env.LangCode.
        if (game != "") LanguageMain.SetLanguage(game);
        string info = Convert.ToHexString(Sealed($$"""{ "lang": "{{(game == "" ? "" : Zk.Env.LangCode)}}" }"""));
        // The wrong password is there to bring about the refusal, whose words show the language of
        // the page.
        var form = new Dictionary<string, string> { ["user"] = "ann", ["password"] = AccountBook.WrongPassword };
        string page = Task.Run(() => web.Pages.Answer("/game-login", new() { ["requestAuth"] = info }, form, IPAddress.Loopback, browser)).Result!;
        Assert.Contains(refusal, page);
        LanguageMain.SetLanguage("english");
    }

    /// <summary>
    /// Seals text as the game does for its pages: UTF-8, AES in ECB mode with PKCS7 padding, and a
    /// key of 32 bytes. The pages must hold the same key, or they couldn't read the token or the
    /// language.
    /// </summary>
    static byte[] Sealed(string text) {
        using var aes = System.Security.Cryptography.Aes.Create();
        aes.Key = "00000000000000000000000000000003"u8.ToArray();
        return aes.EncryptEcb(System.Text.Encoding.UTF8.GetBytes(text), System.Security.Cryptography.PaddingMode.PKCS7);
    }

    [Fact]
    public void Silent_lines_keep_nobody_out() {
        // Opens 20 more connections than the server keeps at once and sends nothing on them. The
        // sign-in that follows succeeds only if silent ones make room.
        var silent = Enumerable.Range(0, Kit.WebServer.MostConnections + 20).Select(_ => new System.Net.Sockets.TcpClient("127.0.0.1", web.Port)).ToArray();
        Scripts_sign_in("ann", "secret", "true ann 15 true");
        Array.ForEach(silent, static line => line.Dispose());
    }

    /// <summary>
    /// A length that is merely announced is enough for a refusal: the second row sends no body. The
    /// path matters too, as 20,000 bytes are too many for a sign-in. The last two lack a readable
    /// info: one has none, and the other has a single byte, which is no whole AES block.
    /// </summary>
    [Theory]
    [InlineData("GET / HTTP/1.1\r\nX: ", 70_000, "431 ")]
    [InlineData("POST /analytics HTTP/1.1\r\nHost: x\r\nContent-Length: 2000000000\r\n\r\n", 0, "413 ")]     // what came after the refusal could take the answer away
    [InlineData("POST /sdk/login HTTP/1.1\r\nHost: x\r\nContent-Length: 20000\r\n\r\n", 20_000, "413 ")]         // players sign in with a hundredth of that
    [InlineData("GET /game-login HTTP/1.1\r\nHost: x\r\n\r\n", 0, "400 ")]
    [InlineData("GET /log-off?info=00 HTTP/1.1\r\nHost: x\r\n\r\n", 0, "400 ")]
    public void What_no_game_asks_is_refused(string head, int more, string answer) {
        using var client = new System.Net.Sockets.TcpClient("127.0.0.1", web.Port);
        using var stream = new SslStream(client.GetStream(), false, static (_, _, _, _) => true);
        stream.AuthenticateAsClient(new SslClientAuthenticationOptions {
            TargetHost = "web1.bay.test", ApplicationProtocols = [SslApplicationProtocol.Http2, SslApplicationProtocol.Http11]
        });
        Assert.Equal(SslApplicationProtocol.Http11, stream.NegotiatedApplicationProtocol);          // the other one has many requests at once
        // The extra letters continue whatever the head left open: the unfinished X header in the
        // first row, the body in the third.
        stream.Write(System.Text.Encoding.ASCII.GetBytes(head + new string('a', more)));
        using var reader = new StreamReader(stream);
        Assert.Contains(answer, reader.ReadLine());
    }

    [Fact]
    public void Nothing_else_is_asked_for() {
        // Counts the outcomes that are right: four refused paths without text, one refused picture
        // and one answer that holds the setting, six in all. No frame runs, so they must be there
        // when the calls return.
        int answers = 0;
        string[] paths = [
            "/client/Config", "https://web1.bay.test/client/config", "https://web1.bay.test/sdk/login", "https://evil.test/notice-list"
        ];
        foreach (string path in paths) GMTManager.Instance.Get(path, (isOk, text) => { if (!isOk && text == null) answers++; });
        GMTManager.Instance.GetGMTResource("https://evil.test/a.png", (isOk, _) => { if (!isOk) answers++; });
        // Differs from the first refused path in one capital letter, so paths are compared
        // exactly.
        GMTManager.Instance.Get("/client/config", (isOk, text) => { if (isOk && text!.Contains("show_tip")) answers++; });
        Assert.Equal(6, answers);
    }
}
