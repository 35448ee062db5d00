/*
 * Drives ZkSDKLogin through guests, accounts, pages and modules that the tests play, against the
 * practice gate of the base class. A new sign-in replaces one that is still open, which then ends
 * with ERROR, and late answers to the old one must not touch the new one. Results arrive through
 * LoginRetEvent into the shared Results list; Result() takes the only one and empties the list,
 * while tests that expect several read it directly. Clerk stands for a native module that answers
 * only when the test says so.
 */
using System.Net;
using System.Text;
using Engine;
using Gate;
using Zk;

namespace Client.Tests.Sdk;

/// <summary>Players come in, go, and come back; and what must not happen to them on the way.</summary>
public sealed class SignInTests : AccountsTest {
    static string NameIn(ZkSDKBaseRet result) => SdkJson.ReadTexts(result.data!)["account_name"]!;

    [Fact]
    public void Whoever_was_there_is_known_the_next_time() {
        ZkSDKLogin.AutoLogin();
        string guest = NameIn(Result());
        Assert.StartsWith("Guest ", guest);
        ZkSDKLogin.DoLogin(LoginChannel.Fennix, false, null);
        SignInOnPage("Mira & Jo=nas");
        Assert.Equal("Mira & Jo=nas", NameIn(Result()));
        string token = ZkSDKLogin.Token;

        ZkSDKLogin.Init();                              // another run
        Assert.True(ZkSDKLogin.IsLogin());
        ZkSDKLogin.AutoLogin();
        Assert.Equal("Mira & Jo=nas", NameIn(Result()));
        // Sorting makes the order certain, since "Guest " comes before "Mira".
        Assert.Equal([guest, "Mira & Jo=nas"], ZkSDKLogin.LocalAccounts(9).Select(static a => a.name).Order());
        // The token that the list keeps for the guest is enough to switch back without a page or a
        // password.
        ZkSDKLogin.LoginWithToken(ZkSDKLogin.LocalAccounts(9).Single(a => a.name == guest).token!);
        Assert.Equal(guest, NameIn(Result()));
        ZkSDKLogin.Logout();
        Assert.False(ZkSDKLogin.IsLogin());
        // Signing out ends the session but leaves both accounts in the local list.
        Assert.Equal(2, ZkSDKLogin.LocalAccountCount());

        Assert.DoesNotContain(LogLines, line => line.Contains(token) || line.Contains("lantern"));
        // Latin1 turns each byte into one character, so a token in plain text is found even in a
        // binary file. Paths that contain "secrets" are left out.
        foreach (string file in Directory.GetFiles(TemporaryFolder, "*", SearchOption.AllDirectories).Where(static f => !f.Contains("secrets"))) {
            // A database that is closed at this moment takes its log away.
            try { Assert.DoesNotContain(token, Encoding.Latin1.GetString(File.ReadAllBytes(file))); } catch (FileNotFoundException) { }
        }
    }

    [Theory]
    [InlineData("a wrong password", 401)]
    [InlineData("no password", ResultCode.ERROR)]
    [InlineData("a closed page", ResultCode.CANCER)]
    [InlineData("an answer with another key", ResultCode.ERROR)]
    [InlineData("a proof of somebody else", 401)]
    [InlineData("a sign-out", ResultCode.ERROR)]
    [InlineData("a change of mind", ResultCode.CANCER)]
    [InlineData("no server", ResultCode.ERROR)]
    public void What_fails_has_one_result_and_leaves_the_player_as_she_was(string fault, long code) {
        // A guest is signed in first, so that there is a token which the failing attempt could
        // spoil.
        ZkSDKLogin.AutoLogin();
        Result();
        string before = ZkSDKLogin.Token;
        // These three faults are told through an open page, so they need the channel that opens
        // one; the others sign in with an account.
        var page = fault is "a closed page" or "an answer with another key" or "a proof of somebody else";
        string password = fault == "a wrong password" ? AccountBook.WrongPassword : "lantern";
        ZkSDKLogin.DoLogin(page ? LoginChannel.Fennix : LoginChannel.Account, false,
            fault == "no password" ? [] : new() { ["username"] = "Mira", ["password"] = password });
        if (fault == "a closed page") Tell("pageClosed", "");
        if (fault == "an answer with another key") Tell("fennixLogin", "00112233445566778899aabbccddeeff");
        if (fault == "a proof of somebody else") {
            // The proof is encrypted with Login.SignKey, so it can be read; what is refused is a
            // ticket for Jonas beside the user id Mira.
            var user = new { token = LoginTickets.TicketOf("Jonas"), user_id = "Mira", action = "login" };
            string proof = SdkJson.Write(new { success = true, data = user });
            Tell("fennixLogin", Convert.ToHexString(CryptoUtil.AesEncrypt(proof, Login.SignKey)));
        }
        // This fault and the next two strike after DoLogin has returned, while its outcome is
        // still to come.
        if (fault == "a sign-out") ZkSDKLogin.Logout();
        if (fault == "a change of mind") ZkSDKLogin.Cancel();
        if (fault == "no server") Web.Dispose();
        Assert.Equal(code, Result().code);
        // Only signing out may empty the token. After each other failure the guest's token is
        // still the one in use.
        Assert.Equal(fault == "a sign-out" ? "" : before, ZkSDKLogin.Token);
        Errors.Clear();
    }

    [Fact]
    public void Of_two_sign_ins_the_later_one_counts_and_pages_of_the_first_change_nothing() {
        ZkSDKLogin.DoLogin(LoginChannel.Fennix, false, null);
        string first = Page;
        ZkSDKLogin.DoLogin(LoginChannel.Fennix, false, null);
        // This is the end of the first sign-in, which the second one replaced; the second has no
        // result yet.
        Assert.Equal(ResultCode.ERROR, Result().code);
        string back = Uri.UnescapeDataString(new Uri(first).Query.Split("answer=")[1]);
        // Nobody listens at the first page's address any more, so the request itself fails, and
        // Result wraps that failure in an AggregateException.
        Assert.Throws<AggregateException>(() => Call(back + "?funcName=pageClosed"));
        // Another page that guesses.
        Assert.Equal(HttpStatusCode.NotFound, Call(Uri.UnescapeDataString(Page.Split("answer=")[1]) + "x?funcName=pageClosed"));
        SignInOnPage("Mira");
        Assert.Equal("Mira", NameIn(Result()));
    }

    [Fact]
    public void Whoever_has_signed_out_stays_out_whatever_a_listener_tries() {
        ZkSDKLogin.AutoLogin();
        Result();
        string old = ZkSDKLogin.Token;
        ZkSDKLogin.Logout();
        bool hasTried = false;
        // The handler tries the old token once only, because the result of its own attempt could
        // call it again.
        OnZkSDKRetEventHandler<ZkSDKBaseRet> again = _ => {
            if (hasTried) return;
            hasTried = true;
            ZkSDKLogin.LoginWithToken(old);
        };
        ZkSDKLogin.LoginRetEvent += again;
        // The second call replaces the first while that one is open, so the listener hears of a
        // failure and brings the old token in between.
        for (int i = 0; i < 2; i++) ZkSDKLogin.DoLogin(LoginChannel.Account, false, new() { ["username"] = "Mira", ["password"] = AccountBook.WrongPassword });
        Assert.True(App.RunUntil(() => Results.Count == 2));
        Idle();
        ZkSDKLogin.LoginRetEvent -= again;
        // Two results are all that may come, and neither a token nor an open sign-in may be left
        // over from the listener's attempt.
        Assert.Equal((2, "", null), (Results.Count, ZkSDKLogin.Token, ZkSDKLogin.Open));
        Errors.Clear();
    }

    /// <summary>
    /// Counts the questions it is asked and answers none by itself, so a test decides when an
    /// answer comes and how many are left open.
    /// </summary>
    sealed class Clerk(string id) : SDKModule(id) {
        public int Asked;
        public override void Call(string function, string parameters) => Asked++;
        public void Refuse() => Say(Login.FUN_NAME, ResultCode.CANCER);
        public void Say(string function, long code, string data = "") => Answer(function, data, code, "closed");
    }

    [Fact]
    public void A_module_that_leaves_a_question_open_keeps_no_later_sign_in_open() {
        var (clerk, page) = (new Clerk("Google"), new Clerk(OneKeyLogin.SDKID));
        DesktopSDKBridge.Add(clerk);
        DesktopSDKBridge.Add(page);
        ZkSDKLogin.DoLogin(LoginChannel.Google, false, null);
        ZkSDKLogin.Cancel();                            // it shows nothing more, and says nothing
        for (int i = 0; i < 3; i++) {
            ZkSDKLogin.DoLogin(LoginChannel.Google, false, null);
            clerk.Refuse();
            Idle();
        }
        // Cancel gives the first CANCER. Of the three later sign-ins the first ends with ERROR and
        // the other two with the module's own CANCER, so one unanswered question costs one later
        // sign-in at most.
        Assert.Equal([ResultCode.CANCER, ResultCode.ERROR, ResultCode.CANCER, ResultCode.CANCER], Results.Select(static result => result.code));
        Results.Clear();
        OneKeyLogin.DoLogin();
        // The player asks for another way to sign in, which ends nothing yet. The next DoLogin
        // replaces the open attempt with ERROR, and Refuse then ends the new one.
        page.Say(OneKeyLogin.SHOW_OTHER_LOGIN_TYPE, 0);
        Idle();
        OneKeyLogin.DoLogin();
        page.Refuse();
        Idle();
        Assert.Equal([ResultCode.ERROR, ResultCode.CANCER], Results.Select(static result => result.code));
        Errors.Clear();
    }

    [Fact]
    public void A_code_that_is_read_at_the_second_try_opens_its_page() {
        var scanner = new Clerk(BarCode.SDKID);
        DesktopSDKBridge.Add(scanner);
        var results = new List<long>();
        OnZkSDKRetEventHandler<ZkSDKBaseRet> note = result => results.Add(result.code);
        BarCodeLogin.BarCodeLoginResultEvent += note;
        // Asks twice, so the scanner owes two answers: the first is a refusal, and the second a
        // code whose auth=abc must turn up in the page as qrcodeToken=abc.
        for (int i = 0; i < 2; i++) BarCodeLogin.DoAuth();
        scanner.Say("showBarCode", ResultCode.CANCER);
        scanner.Say("showBarCode", ResultCode.SUCCESS, SdkJson.Write(new { result = "fennix://login?auth=abc" }));
        Assert.True(App.RunUntil(() => Page.Contains("qrcodeToken=abc")));
        Tell("barCodeAuthResult", "confirm");
        Assert.True(App.RunUntil(() => results.Count > 0));
        BarCodeLogin.BarCodeLoginResultEvent -= note;
        // The refusal of the first question is not told to the listener; only the confirmed code
        // is.
        Assert.Equal([ResultCode.SUCCESS], results);
    }

    [Fact]
    public void What_an_earlier_sign_in_comes_to_ends_no_later_one() {
        var clerk = new Clerk("Google");
        DesktopSDKBridge.Add(clerk);
        for (int i = 0; i < 2; i++) ZkSDKLogin.DoLogin(LoginChannel.Google, false, null);
        Assert.Equal((2, ResultCode.ERROR), (clerk.Asked, Result().code));             // the first one was replaced
        // The module answers its questions in order, so this refusal belongs to the replaced
        // sign-in and must give no result. The next refusal belongs to the second and ends it.
        clerk.Refuse();
        Idle();
        Assert.Empty(Results);
        clerk.Refuse();
        Assert.Equal(ResultCode.CANCER, Result().code);

        // Another way, begun when this one fails.
        OnZkSDKRetEventHandler<ZkSDKBaseRet> other = static _ =>
            ZkSDKLogin.DoLogin(LoginChannel.Account, false, new() { ["username"] = "Mira", ["password"] = "lantern" });
        // The handler starts an account sign-in while the failure of this one is still being told.
        // Both must be heard: ERROR for the old, then SUCCESS for the new.
        OneKeyLogin.AuthFailedEvent += other;
        OneKeyLogin.DoLogin();
        Assert.True(App.RunUntil(() => Results.Count == 2));
        OneKeyLogin.AuthFailedEvent -= other;
        Assert.Equal([ResultCode.ERROR, ResultCode.SUCCESS], Results.Select(static result => result.code));
        Results.Clear();

        // The number is typed after all, and the page for it closes only then.
        var page = new Clerk(OneKeyLogin.SDKID);
        DesktopSDKBridge.Add(page);
        for (int i = 0; i < 2; i++) OneKeyLogin.DoLogin();
        page.Refuse();
        Idle();
        // The module was asked twice. Its refusal answered the replaced attempt, so the only
        // result is that attempt's ERROR and the second is still open.
        Assert.Equal((2, ResultCode.ERROR), (page.Asked, Result().code));
        ZkSDKLogin.DoLogin(LoginChannel.PhoneNumber, false, new() { ["phoneNum"] = "5550100", ["code"] = "lantern" });
        // This late refusal belongs to the one-key page and must not end the phone sign-in that
        // has taken its place.
        page.Refuse();
        Assert.True(App.RunUntil(() => Results.Count == 2));
        Assert.Equal([ResultCode.ERROR, 401], Results.Select(static result => result.code));            // what the town says to that code
        Results.Clear();

        // Whoever tries again at once, and whoever does so while the player signs out.
        int tries = 0;
        OnZkSDKRetEventHandler<ZkSDKBaseRet> again = _ => { if (++tries < 9) ZkSDKLogin.DoLogin(LoginChannel.Account, false, null); };
        ZkSDKLogin.LoginRetEvent += again;
        ZkSDKLogin.DoLogin(LoginChannel.Account, false, null);
        // Only the first failure is told inside the call. The handler's new try is told later, or
        // the tries would nest in one another and the count would already be higher.
        Assert.Equal(1, tries);
        Assert.True(App.RunUntil(() => tries == 9));
        ZkSDKLogin.LoginRetEvent -= again;
        // The count stands at 9, so only the first result heard from here on starts another
        // AutoLogin.
        OnZkSDKRetEventHandler<ZkSDKBaseRet> back = _ => { if (tries++ == 9) ZkSDKLogin.AutoLogin(); };
        ZkSDKLogin.LoginRetEvent += back;
        ZkSDKLogin.AutoLogin();
        ZkSDKLogin.Logout();
        Idle();
        ZkSDKLogin.LoginRetEvent -= back;
        // Logout comes while a sign-in is open, and the one that the listener begins in answer
        // must not bring the player back.
        Assert.False(ZkSDKLogin.IsLogin());
        Errors.Clear();
    }

    [Fact]
    public void A_damaged_list_of_accounts_keeps_nobody_out() {
        // The file that should hold the accounts is overwritten with text that is no database.
        // Signing in must still work, with a new list of one account and the damaged file kept
        // beside it as .broken.
        string file = new AccountService().DBPath();
        File.WriteAllText(file, new string('x', 5000));
        ZkSDKLogin.AutoLogin();
        Assert.Equal(ResultCode.SUCCESS, Result().code);
        Assert.Single(ZkSDKLogin.LocalAccounts(9));
        Assert.True(File.Exists(file + ".broken"));
    }

    [Fact]
    public void An_account_gets_more_ways_to_sign_in() {
        ZkSDKLogin.AutoLogin();
        string guest = NameIn(Result());
        var bound = new List<long>();
        ZkSDKLogin.BindRetEvent += Note;
        ZkSDKLogin.DoBind(LoginChannel.Account, new() { ["username"] = "Mira", ["password"] = "lantern" });
        Assert.True(App.RunUntil(() => bound.Count == 1));
        ZkSDKLogin.BindRetEvent -= Note;
        Assert.Equal([ResultCode.SUCCESS], bound);
        AccountLoginChannels? ways = null;
        ZkSDKLogin.GetAccountLoginChannel(found => ways = found);
        Assert.True(App.RunUntil(() => ways != null));
        Assert.Equal([3, 15], ways!.BindedChannels!.Select(static way => way.ChannelId));
        // Signing in with the bound name leads to the guest's account, so binding added a way in
        // and made no second player.
        ZkSDKLogin.DoLogin(LoginChannel.Account, true, new() { ["username"] = "Mira", ["password"] = "lantern" });
        Assert.Equal(guest, NameIn(Result()));
        void Note(ZkSDKBaseRet result) => bound.Add(result.code);
    }

    /// <summary>
    /// The page reports that the account is closed only after the other player may have come in.
    /// That report concerns the account it was opened for, so it must not sign out whoever plays
    /// now.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_closed_account_is_signed_out_unless_somebody_else_plays_by_then(bool changes) {
        ZkSDKLogin.AutoLogin();
        Result();
        ZkSDKLogOff.ShowLogOff(null);
        Assert.Contains("/log-off?", Page);
        if (changes) {
            ZkSDKLogin.DoLogin(LoginChannel.Account, false, new() { ["username"] = "Mira", ["password"] = "lantern" });
            Result();
        }
        Tell("logOffSuccess", "");
        Idle();
        Assert.Equal(changes, ZkSDKLogin.IsLogin());
    }
}
