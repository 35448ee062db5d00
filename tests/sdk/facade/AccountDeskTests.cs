using Client.Scripts;
using Client.Sdk;
using Engine;

namespace Client.Tests.Sdk;

/// <summary>Scripts sign players in by the platform's services.</summary>
public sealed class AccountDeskTests : AccountsTest {
    public AccountDeskTests() {
        ScriptTypes.Add(Client.Sdk.Exports.Types);
        LA_LuaManager.Instance.Init(true);
        AccountDesk.Start();
    }

    public override void Dispose() {
        QorvSDKUtil.Instance.Uninit();
        LA_LuaManager.Instance.UnInit(true);
        base.Dispose();
    }

    [Fact]
    public void They_hear_who_came_who_was_there_and_who_has_left_for_good() {
        var state = LA_LuaManager.Instance.GetLuaGlobalEnv()!;
        string Heard() => (string)state.DoString("return table.concat(heard, '|')")[0]!;
        void Until(string last) => Assert.True(App.RunUntil(() => Heard().EndsWith(last)), Heard());
        state.DoString("""
            heard = {}
            local platform = QorvSDKUtil.Instance
            local function note(text) heard[#heard + 1] = text end
            GameLogic = {
                LoginCallBack = function(info) note(("%s %d"):format(info.isSuccess and #platform:GetHistoryAccount(9), info.loginType)) end,
                BindAccountCallback = function(info)
                    platform:GetAccountBindChannel(function(told) note(("%s %d"):format(info.isSuccess, #told.bindedChannels)) end)
                end,
                LogoutCallBack = function(code)
                    note(("gone %d %d%s"):format(code, #platform:GetHistoryAccount(9), AccountDesk.PlayerName))
                    platform:StartLogin(3, false)
                end,
                AccountScreen = function() end
            }
            platform:StartLogin(3, true)
            """);
        Until("1 3");
        state.DoString("QorvSDKUtil.Instance:BindAccount(32)");
        SignInOnPage("Mira");
        Until("true 2");
        state.DoString("AccountDesk.CloseAccount()");
        Tell("logOffSuccess", "");
        Until("gone 1 0|1 3");
    }
}
