/*
 * Signs in young players with an account, waits until a real name is asked for, and sends a name
 * and number through RealNameManager. The sign-in result comes only after that answer, and a
 * refused number leaves nobody signed in. The events are static, so each test takes its handlers
 * off again and logs out at the end.
 */
using Engine;
using Zk;

namespace Client.Tests.Sdk;

/// <summary>How old players are, before they come in.</summary>
public sealed class RealNameTests : AccountsTest {
    /// <summary>A form that tries again by itself.</summary>
    [Fact]
    public void Whoever_hears_of_a_refusal_may_tell_another_name_at_once() {
        bool asked = false;
        var heard = new List<long>();
        // The second handler calls Verify from inside the event that told of the refusal, so the
        // manager must be ready for a new question before it tells its listeners.
        OnZkSDKRetEventHandler<ZkSDKBaseRet> ask = _ => asked = true, again = told => {
            heard.Add(told.code);
            if (told.code != ResultCode.SUCCESS) RealNameManager.Verify("Finn", "110101199001011234");
        };
        RealNameManager.ShowRealNameEvent += ask;
        RealNameManager.VerifyRetEvent += again;
        ZkSDKLogin.DoLogin(LoginChannel.Account, false, new() { ["username"] = "young Finn", ["password"] = "lantern" });
        Assert.True(App.RunUntil(() => asked));
        RealNameManager.Verify("Finn", "1");
        Assert.Equal(ResultCode.SUCCESS, Result().code);
        RealNameManager.ShowRealNameEvent -= ask;
        RealNameManager.VerifyRetEvent -= again;
        // The number "1" gives 0 and then ERROR; the handler's new try, begun on that ERROR, gives
        // the last two.
        Assert.Equal([0, ResultCode.ERROR, 0, 0], heard);                 // each time the first one only says that there is an answer
        RealNameManager.LogOut();
    }

    /// <summary>
    /// Only the second number brings a message about remaining time. The third holds a blank, &amp;
    /// and =, which would split a form into further fields if it were sent as it is.
    /// </summary>
    [Theory]
    [InlineData("110101199001011234", ResultCode.SUCCESS, "")]
    [InlineData("11010120200101123X", ResultCode.SUCCESS, "You can play for 60 minutes today")]
    [InlineData("1 & name=Jonas", ResultCode.ERROR, "")]
    public void Who_may_be_too_young_tells_a_name_first(string number, long code, string left) {
        Env.LangCode = "en";
        var (heard, asked) = (new List<string?>(), false);
        OnZkSDKRetEventHandler<ZkSDKBaseRet> ask = _ => asked = true, remain = told => heard.Add(told.msg);
        RealNameManager.ShowRealNameEvent += ask;
        RealNameManager.ShowRemainTimeEvent += remain;
        ZkSDKLogin.DoLogin(LoginChannel.Account, false, new() { ["username"] = "young Finn", ["password"] = "lantern" });
        Assert.True(App.RunUntil(() => asked));
        // The name is asked for while the sign-in is still open, so there must be no result yet.
        Assert.Empty(Results);
        RealNameManager.Verify("Finn", number);
        Assert.Equal(code, Result().code);
        Assert.Equal(code == ResultCode.SUCCESS, ZkSDKLogin.IsLogin());
        Assert.Equal(code == ResultCode.SUCCESS, ZkSDKAnalytics.GetUserInfo()["user_id"] != "");         // events name nobody who was refused
        if (left != "") {
            Assert.True(App.RunUntil(() => heard.Count > 0));
            asked = false;                              // the next one is told as well
            ZkSDKLogin.DoLogin(LoginChannel.Account, false, new() { ["username"] = "young Lily", ["password"] = "lantern" });
            Assert.True(App.RunUntil(() => asked));
            RealNameManager.Verify("Lily", number);
            Assert.Equal(code, Result().code);
            Assert.True(App.RunUntil(() => heard.Count > 1));
        }
        // With the second number both players sign in and each brings the message once, hence two
        // equal entries; the other rows bring none.
        Assert.Equal(left == "" ? [] : [left, left], heard);
        RealNameManager.ShowRealNameEvent -= ask;
        RealNameManager.ShowRemainTimeEvent -= remain;
        RealNameManager.LogOut();
    }
}
