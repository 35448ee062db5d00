using System.Net;
using Client.Net;
using Client.Scripts;
using Client.Sdk;
using Engine;
using Gate;
using Zk;

namespace Client.Tests.Sdk;

public sealed class PlatformVisitTests : AccountsTest {
    public PlatformVisitTests() {
        ScriptTypes.Add(Client.Sdk.Exports.Types);
        LA_LuaManager.Instance.Init(true);
        AccountDesk.Start();
    }

    public override void Dispose() {
        QorvSDKUtil.Instance.Uninit();
        LA_LuaManager.Instance.UnInit(true);
        base.Dispose();
    }

    string SignIn(string name) {
        QorvSDKUtil.Instance.StartAccountLogin(name, "lantern");
        Assert.True(Result().IsSuccess());
        return ZkSDKLogin.Token;
    }

    static string[] Known() => [.. QorvSDKUtil.Instance.GetHistoryAccount(9).Select(static account => account.name!)];

    [Fact]
    public void Who_signs_in_elsewhere_for_a_while_changes_nothing_here() {
        string token = SignIn("Mira"), device = DeviceTools.GetDeviceId();
        for (int time = 0; time < 2; time++) {
            using (var other = new GateWeb(IPAddress.Loopback, 0, null, static _ => { }))
            using (PlatformVisit.Begin($"127.0.0.1:{other.Port}", GateKey.PublicPem)) {
                Assert.False(AccountDesk.IsOpen);
                AccountDesk.Start();
                Assert.Equal(("", 0), (AccountDesk.PlayerName, Known().Length));
                Preference.Save("agreePrivacy", "true");
                SignIn("Jonas");
                Assert.Equal(("Jonas", device), (AccountDesk.PlayerName, DeviceTools.GetDeviceId()));
            }
            Assert.Equal(("Mira", token), (AccountDesk.PlayerName, AccountDesk.Ticket()?.Text));
            Assert.Equal(["Mira"], Known());
        }
        QorvSDKUtil.Instance.StartLogin((int)LoginChannel.Guest, true);         // the first gate knows her ticket
        Assert.True(Result().IsSuccess());
        Assert.Equal("Mira", AccountDesk.PlayerName);
    }
}
