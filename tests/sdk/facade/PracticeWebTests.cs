using System.Net;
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
public sealed class PracticeWebTests : EngineTest {
    readonly List<string> traffic = [];
    readonly PracticeWeb web;

    public PracticeWebTests() {
        Guard.Forget();
        web = new(IPAddress.Loopback, 0, null, line => { lock (traffic) traffic.Add(line); });
        Assert.False(PracticeOrigins.Use($"127.0.0.1:{web.Port}", System.Security.Cryptography.RSA.Create().ExportRSAPublicKeyPem()));
        Assert.True(PracticeOrigins.Use($"127.0.0.1:{web.Port}", PracticeKey.PublicPem));
        SdkStart.Join(new AreaSteps());
        LA_LuaManager.Instance.Init(true);
        GMTManager.Instance.Init();
        MappingServerManager.Instance.Init("", LauncherConfig.ZoneName, LauncherConfig.ChannelName);
        VersionNoticeUtil.Init(GMTManager.Instance.GetGMTResource, GMTManager.Instance.Get);
        MappingServerManager.Instance.ReqMappingData();
        Assert.True(App.RunUntil(static () => MappingServerManager.Instance.GetServerMappingData() != null));
        App.RunFrames(1);
    }

    public override void Dispose() {
        GMTManager.Instance.Uninit();
        LA_LuaManager.Instance.UnInit(true);
        web.Dispose();
        Guard.Forget();
        MappingServerManager.Instance.Dispose();
        base.Dispose();
    }

    static LuaEnv State => LA_LuaManager.Instance.GetLuaGlobalEnv()!;

    string Run(string script, string result) {
        State.Global.Set("done", false);
        State.DoString(script);
        Assert.True(App.RunUntil(() => {
            VersionNoticeUtil.OnUpdate();
            return State.Global.Get<bool>("done");
        }));
        return (string)State.DoString("return " + result)[0]!;
    }

    [Theory]
    [InlineData("ann & ben", "se=cret", "true ann & ben 15 true")]
    [InlineData("ann", PracticeWeb.WrongPassword, "false 0 -1 false")]
    [InlineData("", "secret", "false 0 -1 false")]
    public void Scripts_sign_in(string account, string password, string heard) {
        State.Global.Set("account", account);
        State.Global.Set("password", password);
        Assert.Equal(heard, Run("""
            GameLogic = { LoginCallBack = function(info) who, done = info, true end }
            QorvSDKUtil.Instance:StartAccountLogin(account, password)
            """, "string.format('%s %s %d %s', who.isSuccess, who.uid, who.loginType, #who.token > 9)"));
        lock (traffic) Assert.DoesNotContain(traffic, line => line.Contains("cret") || line.Contains("wrong"));
    }

    [Fact]
    public void Notices_come_with_text_and_picture() {
        Assert.Equal("The night of a thousand lanterns|true|true|no picture", Run("""
            VersionNoticeUtil.ShowNoticeList("en", "1", function(list)
                local left = #list
                for i, notice in ipairs(list) do
                    VersionNoticeUtil.ShowNoticeContent(notice, nil, nil, function() left = left - 1; done = left == 0 end)
                end
                first, second = list[1], list[2]
            end)
            """, """
            table.concat({ first:GetTitle(), tostring(first:GetContent():find("<b>Tonight</b>\n", 1, true) ~= nil), tostring((VersionNoticeUtil.TryParseSprite(select(2, first:GetResContent(10001))))),
                second:CheckResEmpty(10001) and "no picture" or "a picture" }, "|")
            """));
    }

    [Fact]
    public void Nothing_else_is_asked_for() {
        int answers = 0;
        foreach (string path in (string[])["/client/Config", "https://web1.bay.test/client/config", "https://web1.bay.test/sdk/login", "https://evil.test/notice-list"])
            GMTManager.Instance.Get(path, (isOk, text) => { if (!isOk && text == null) answers++; });
        GMTManager.Instance.GetGMTResource("https://evil.test/a.png", (isOk, _) => { if (!isOk) answers++; });
        GMTManager.Instance.Get("/client/config", (isOk, text) => { if (isOk && text!.Contains("show_tip")) answers++; });
        Assert.Equal(6, answers);
    }
}
