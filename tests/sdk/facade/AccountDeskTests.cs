/*
 * Signs players in, binds, verifies and closes accounts as the game's Lua scripts do, and reads
 * back what those scripts were told. Each test defines a GameLogic table whose functions append
 * words to the Lua list heard, starts something through QorvSDKUtil or AccountDesk, and runs
 * frames until the joined words match. The inherited helpers play the other side: SignInOnPage and
 * Tell stand for the web page, Page holds the address last opened, and Idle gives late answers
 * time to show up.
 */
using Client.Scripts;
using Client.Sdk;
using Engine;

namespace Client.Tests.Sdk;

/// <summary>Scripts sign players in by the platform's services.</summary>
public sealed class AccountDeskTests : AccountsTest {
    public AccountDeskTests() {
        // The exported types are registered before the Lua state starts, so that scripts find
        // names such as QorvSDKUtil and AccountDesk from their first line on.
        ScriptTypes.Add(Client.Sdk.Exports.Types);
        LA_LuaManager.Instance.Init(true);
        AccountDesk.Start();
    }

    public override void Dispose() {
        // Takes things down in the opposite order of the constructor, and the base class last.
        QorvSDKUtil.Instance.Uninit();
        LA_LuaManager.Instance.UnInit(true);
        base.Dispose();
    }

    [Fact]
    public void They_hear_who_came_who_was_there_and_who_has_left_for_good() {
        var state = LA_LuaManager.Instance.GetLuaGlobalEnv()!;
        string Heard() => (string)state.DoString("return table.concat(heard, '|')")[0]!;
        // The message is evaluated after the wait, so a failure shows all that was heard by then.
        void Until(string last) => Assert.True(App.RunUntil(() => Heard().EndsWith(last)), Heard());
        // A sign-in is noted as the number of remembered accounts and the login type, or as false
        // if the record's uid isn't the current user. The bind callback asks for the channels
        // twice and notes one line when both answers are in, so a lost answer would leave the test
        // waiting. The logout callback signs in again from within itself.
        state.DoString("""
            heard = {}
            local platform = QorvSDKUtil.Instance
            local function note(text) heard[#heard + 1] = text end
            GameLogic = {
                LoginCallBack = function(info)
                    note(("%s %d"):format(info.uid == platform:GetUserId() and #platform:GetHistoryAccount(9), info.loginType))
                end,
                BindAccountCallback = function(info)
                    local ways = {}                     -- two ask at once
                    for i = 1, 2 do platform:GetAccountBindChannel(function(told)
                        ways[i] = #told.bindedChannels
                        if ways[1] and ways[2] then note(("%s %d"):format(info.isSuccess, ways[1])) end
                    end) end
                end,
                LogoutCallBack = function(code)
                    note(("gone %d %d%s"):format(code, #platform:GetHistoryAccount(9), AccountDesk.PlayerName))
                    platform:StartLogin(3, false)
                end,
                AccountScreen = function() end
            }
            platform:StartLogin(3, true)
            """);
        // One account is remembered and the login type is 3, the one that was asked for.
        Until("1 3");
        state.DoString("QorvSDKUtil.Instance:BindAccount(32)");
        // Binding waits for the page, so nothing is told until Mira has signed in there.
        SignInOnPage("Mira");
        Until("true 2");
        state.DoString("AccountDesk.CloseAccount()");
        // The account counts as closed when the page says so, not when CloseAccount is called.
        Tell("logOffSuccess", "");
        // After closing, the history is empty and so is the player's name, which is why nothing
        // follows the 0. The sign-in started by the callback then begins a new history of one.
        Until("gone 1 0|1 3");
    }

    // Everything that scripts hear, in a word each.
    Func<string> Listen() {
        var state = LA_LuaManager.Instance.GetLuaGlobalEnv()!;
        // Replaces the whole GameLogic table and begins a new list. Success adds "in", failure
        // "out" with its code, and a screen adds the name it was asked to show.
        state.DoString("""
            heard = {}
            GameLogic = {
                LoginCallBack = function(info) heard[#heard + 1] = info.isSuccess and "in" or "out " .. info.code end,
                AccountScreen = function(what) heard[#heard + 1] = what end
            }
            """);
        return () => (string)state.DoString("return table.concat(heard, ' ')")[0]!;
    }

    [Fact]
    public void Help_is_a_page_of_its_own() {
        var heard = Listen();
        QorvSDKUtil.Instance.StartLogin(32, true);
        string signIn = Page;
        AccountDesk.OpenService();
        Assert.NotEqual(signIn, Page);
        // The page that closes is the one for help. If this were taken for the sign-in page, the
        // script would hear of a sign-in that was given up.
        Tell("pageClosed", "");
        Idle();
        Assert.Equal("", heard());
        // SignInOnPage answers the page in Page, and that is the help page by now, so the first
        // address is put back.
        Page = signIn;
        SignInOnPage("Mira");
        Assert.True(App.RunUntil(() => heard() == "in"), heard());
        Assert.Equal("Mira", AccountDesk.PlayerName);
    }

    [Fact]
    public void Whoever_has_no_browser_is_told() {
        var heard = Listen();
        HasBrowser = false;
        QorvSDKUtil.Instance.StartLogin(32, true);
        // Two things are heard: the sign-in fails with code 1, and a screen is asked to say why.
        Assert.True(App.RunUntil(() => heard() == "out 1 noBrowser"), heard());
        AccountDesk.CloseAccount();
        // Closing an account adds the message alone, as no sign-in was under way that could fail.
        Assert.True(App.RunUntil(() => heard() == "out 1 noBrowser noBrowser"), heard());
    }

    [Theory]
    [InlineData("110101199001011234", "realName in verified")]
    [InlineData("1", "realName out 1 refused")]
    public void Whoever_types_a_name_may_have_to_say_more_and_hears_once_what_came_of_it(string number, string expected) {
        var heard = Listen();
        QorvSDKUtil.Instance.StartAccountLogin("young Finn", "lantern");
        // The password was right, but the sign-in isn't told yet: it waits until Verify has an
        // answer.
        Assert.True(App.RunUntil(() => heard() == "realName"), heard());
        AccountDesk.Verify("Finn", number);
        // The result isn't asserted here because the comparison below shows the text that did
        // come. Idle in between lets a second, unwanted answer arrive.
        App.RunUntil(() => heard() == expected);
        Idle();
        Assert.Equal(expected, heard());
        // The manager is static, so its player has to go before the next test.
        Zk.RealNameManager.LogOut();
    }

    [Fact]
    public void A_minor_who_plays_is_no_less_there_while_somebody_else_is_asked_for_a_name() {
        var heard = Listen();
        QorvSDKUtil.Instance.StartAccountLogin("young Finn", "lantern");
        Assert.True(App.RunUntil(() => heard() == "realName"), heard());
        AccountDesk.Verify("Finn", "11010120200101123X");
        Assert.True(App.RunUntil(() => heard() == "realName in verified remaining"), heard());
        QorvSDKUtil.Instance.StartAccountLogin("young Lily", "lantern");
        // The second sign-in stops at the question for a name, so it has replaced nobody yet.
        Assert.True(App.RunUntil(() => heard().EndsWith("remaining realName")), heard());
        // Name and ticket both still belong to the first player, whose time goes on being counted.
        Assert.Equal(("young Finn", "young Finn"), (AccountDesk.PlayerName, AccountDesk.Ticket()?.Name));
        Zk.RealNameManager.StartReportOnline();         // the next report is due
        Idle();
        // A report sent now has to be for the first player. Were it mixed up with the unfinished
        // sign-in, an exit would be asked for.
        Assert.DoesNotContain("exit", heard());
        Zk.RealNameManager.LogOut();
    }

    /// <summary>Scripts that know of sign-ins only, and one that shows nothing for a fault of its own.</summary>
    [Theory]
    [InlineData("Mira", false, "nil")]
    [InlineData("Mira", false, "function() error 'as told' end")]
    [InlineData("young Finn", true, "nil")]
    [InlineData("young Finn", true, "function() error 'as told' end")]
    public void A_sign_in_ends_when_nobody_asks_the_player(string name, bool hasAgreed, string screen) {
        // Decides which question comes up: without consent it is the one about privacy, with it
        // the one for the real name of young Finn. Either way the sign-in depends on a screen that
        // doesn't appear.
        Zk.Preference.Save("agreePrivacy", hasAgreed ? "true" : "false");
        var heard = Listen();
        LA_LuaManager.Instance.GetLuaGlobalEnv()!.DoString("GameLogic.AccountScreen = " + screen);
        QorvSDKUtil.Instance.StartAccountLogin(name, "lantern");
        // With nobody to answer the question, the sign-in must fail with code 1 and not stay open.
        Assert.True(App.RunUntil(() => heard() == "out 1"), heard());
        // Takes the error that a throwing screen leaves in the log. Its text isn't compared, as
        // two of the rows have no screen that could throw.
        TakeError();
    }

    [Fact]
    public void Work_on_files_is_refused_at_once() {
        var answers = new List<bool>();
        QorvSDKUtil.ReqDownFile("https://n.test/a", "a", "", null, answers.Add);
        QorvSDKUtil.StartVerifyZipFile("a", "", answers.Add);
        QorvSDKUtil.StartReqUnzipFile("a", "a", answers.Add);
        // No frame runs before this, so the callbacks were called inside the three methods.
        Assert.Equal([false, false, false], answers);
    }
}
