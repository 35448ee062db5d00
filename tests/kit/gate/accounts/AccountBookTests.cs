/*
 * Checks how an AccountBook opens, renews, bans and closes accounts, partly through GateAccounts,
 * which answers the login paths as JSON. Each test builds its own book, and its own store where
 * accounts have to last. A restart is played by putting a second AccountBook on the same store, so
 * what that one knows must come from the store or the file of bans. Where a loop runs over the old
 * book and a new one, both have to give the same answers.
 */
using System.Net;
using System.Text.Json.Nodes;
using Gate;
using MongoDB.Bson;

namespace Kestrix.Tests.Gate;

/// <summary>Who somebody is, whatever others know of her.</summary>
public sealed class AccountBookTests {
    /// <summary>Where a town keeps it, between two runs.</summary>
    sealed class Store(params string[] players) : IPlayerStore {
        /// <summary>
        /// The key is the "_id" of the document, so keeping an account again replaces what was
        /// there.
        /// </summary>
        readonly Dictionary<string, BsonDocument> accounts = [];

        public IReadOnlyList<BsonDocument> Accounts => [.. accounts.Values];
        /// <summary>When that disk has what it gets.</summary>
        public TaskCompletionSource? Writing;

        /// <summary>
        /// The document is in the dictionary at once, but while Writing is set the caller's task
        /// ends only with it. Writing is looked at in each call, so setting it holds up later calls
        /// and not earlier ones.
        /// </summary>
        public Task Keep(BsonDocument account) {
            accounts[account["_id"].AsString] = account;
            return Writing?.Task ?? Task.CompletedTask;
        }

        /// <summary>
        /// The players come from the constructor and have nothing to do with the accounts: somebody
        /// can be known here without having one.
        /// </summary>
        public Task<bool> Knows(string player) => Task.FromResult(players.Contains(player));

        /// <summary>
        /// The parameter hides the field of the same name, hence this.accounts. An id that isn't
        /// there is passed over.
        /// </summary>
        public Task Forget(string player, IReadOnlyList<string> accounts) {
            foreach (string account in accounts) this.accounts.Remove(account);
            return Task.CompletedTask;
        }
    }

    [Fact]
    public async Task A_name_belongs_to_whoever_took_it_first() {
        var store = new Store();
        Assert.True(await new AccountBook(store).Open("Mira", "lantern"));
        var book = new AccountBook(store);              // after a restart
        Assert.True(await book.Open("Mira", "lantern"));
        Assert.False(await book.Open("Mira", "another"));
        Assert.DoesNotContain("lantern", store.Accounts[0].ToJson());
        IPAddress home = IPAddress.Parse("198.51.100.1");
        // This visit has to come before the guesses, as it is what makes the address one she is
        // known to come from.
        Assert.True(await book.Open("Mira", "lantern", address: home));
        for (int i = 0; i < 12; i++) await book.Open("Mira", "guess " + i);
        Assert.False(await book.Open("Mira", "lantern"));           // whoever guesses has to wait
        Assert.True(await book.Open("Mira", "lantern", address: home));          // and keeps her out only there
        book = new AccountBook(store);                  // also one that has just begun knows where she is at home
        for (int i = 1; i < 70; i++) for (int guess = 0; guess < 3; guess++) await book.Open("Mira", "guess", address: new([203, 0, (byte)i, 1]));
        for (int visit = 0; visit < 5; visit++)         // nor do they anywhere else
            foreach (IPAddress place in (IPAddress[])[home, IPAddress.Parse("198.51.101.1")]) Assert.True(await book.Open("Mira", "lantern", address: place));
        Assert.True(await book.Open("Mira", "lantern", address: home));
        book = new AccountBook(store);
        // The spread starts all twelve calls before any is awaited, and the right password is the
        // last. If a guess counted only once it had been found wrong, that one could slip through.
        Task<bool>[] guesses = [.. Enumerable.Range(0, 12).Select(i => book.Open("Mira", i == 11 ? "lantern" : "guess " + i))];
        Assert.DoesNotContain(true, await Task.WhenAll(guesses));   // also who guesses many at once
        Assert.True(await book.Open("Mira", "lantern", address: home));          // wherever she comes from
    }

    [Fact]
    public async Task Nobody_is_told_of_an_account_before_the_disk_has_it() {
        var store = new Store();
        var book = new AccountBook(store);
        Assert.True(await book.Open("Jonas", "lantern"));
        // Set after Jonas has his account, or opening that would wait for the disk as well.
        store.Writing = new();
        var form = new Dictionary<string, string> { ["identity"] = "Mira", ["credential"] = "lantern" };
        // One makes a new account, the other changes one that exists, and both must wait for Keep.
        Task[] told = [new GateAccounts(book).Answer("/sdk/login", form, "", "", IPAddress.Loopback), book.Renew("Jonas")];
        Waiting.Until(() => book.Has("Mira"));
        // Has is true while the disk still waits, so the book already knows her. This login must
        // not wait for Writing, which ends further down, or the test would stand still here.
        Assert.True(await book.Open("Mira", "lantern"));            // takes as long as the others
        Assert.DoesNotContain(told, static one => one.IsCompleted);
        store.Writing.SetResult();
        await Task.WhenAll(told);
    }

    [Theory]
    [InlineData("Mira")]
    [InlineData("Guest ABCDEFGHJK")]                    // who has bound the account to what she played before
    public async Task Whoever_has_lost_her_password_gets_another_one_from_the_operator(string player) {
        var store = new Store();
        var book = new AccountBook(store);
        await book.Open("Mira", "lantern");
        Assert.True(book.Bind("Mira", player, 1));
        // Taken before Renew, so it must be void afterwards. It is made for the bound player,
        // which in the second row is the guest and not Mira.
        string ticket = book.TicketOf(player);
        string other = (await book.Renew("Mira"))!;
        foreach (var one in (AccountBook[])[book, new(store)]) {
            Assert.Equal((false, true), (await one.Open("Mira", "lantern"), await one.Open("Mira", other)));
            Assert.Equal(player, one.PlayerOf("Mira"));
            Assert.Null(one.CheckTicket(ticket));       // that of whoever knew the old one
            Assert.Equal(player, one.CheckTicket(one.TicketOf(player)));
        }
        // A name without an account gets null and no password.
        Assert.Null(await book.Renew("Jonas"));
    }

    [Fact]
    public async Task Whoever_is_banned_is_so_after_a_restart_and_can_still_close_her_account() {
        string folder = Path.Combine(Path.GetTempPath(), Path.GetRandomFileName()), file = Path.Combine(folder, "banned");
        try {
            var store = new Store();
            var book = new AccountBook(store) { Bans = new(file) };
            await book.Open("Mira", "lantern");
            byte[] login = book.Issue("Mira");
            Assert.Equal("Mira", book.Check(login));
            Assert.Throws<DirectoryNotFoundException>(() => book.Bans.Set("Mira", true));
            Directory.CreateDirectory(folder);
            // The call that failed must not leave the book believing that the ban is already kept.
            // If this one then skipped the file, the second book below would know of no ban.
            book.Bans.Set("Mira", true);                // said once more, now that it can be written
            // The ban makes Check refuse the login, while PlayerWith still says whose ticket it
            // is.
            foreach (var one in (AccountBook[])[book, new(store) { Bans = new(file) }])
                Assert.Equal((null, "Mira"), (one.Check(login), one.PlayerWith(one.TicketOf("Mira"))));
            Assert.True(book.Bans.Set("Mira", false));
            // The login from before the ban is good again, so a ban holds it back and doesn't use
            // it up.
            Assert.Equal("Mira", new AccountBook(store) { Bans = new(file) }.Check(login));
        } finally { Directory.Delete(folder, true); }
    }

    [Fact]
    public async Task Whoever_has_proved_her_age_is_not_asked_again_after_a_restart() {
        var store = new Store();
        var book = new AccountBook(store);
        await book.Open("young Finn", "lantern");
        async Task<bool> MustLeave(AccountBook one) =>
            (bool)(await Ask(one, "/sdk/anti-addiction/report/online", []))["data"]!["force_logout"]!;
        // Each question gets a new GateAccounts, so the proof of age has to be in the book and not
        // in that object.
        static async Task<JsonObject> Ask(AccountBook one, string path, Dictionary<string, string> form) =>
            (await new GateAccounts(one).Answer(path, form, one.TicketOf("young Finn"), "en", IPAddress.Loopback))!;
        Assert.True(await MustLeave(book));
        // The number has 1 January of the year twelve years back in it, so he is twelve on
        // whatever day this runs. It is the proof that ends force_logout here, not being grown up.
        await Ask(book, "/sdk/idcard/check-with-token", new() { ["name"] = "Finn", ["id_num"] = $"110101{DateTime.Today.Year - 12}01011234" });
        foreach (var one in (AccountBook[])[book, new(store)]) Assert.False(await MustLeave(one));
    }

    /// <summary>She shall not think that the name is somebody else's.</summary>
    [Fact]
    public async Task Whoever_takes_one_name_after_the_other_leaves_some_for_others() {
        var book = new AccountBook();
        // These thirty come without an address, and the next is refused at loopback, so both must
        // count as the same place. From another address the same name opens.
        for (int i = 0; i < 30; i++) Assert.True(await book.Open($"Mira {i}", "lantern"));
        var form = new Dictionary<string, string> { ["identity"] = "Mira 30", ["credential"] = "lantern" };
        Assert.Equal(503, (int)(await new GateAccounts(book).Answer("/sdk/login", form, "", "en", IPAddress.Loopback))!["code"]!);
        Assert.True(await book.Open("Mira 30", "lantern", address: IPAddress.Parse("198.51.100.1")));
    }

    [Theory]
    [InlineData("Guest 84B50Q85K7")]
    [InlineData("guest of honour")]
    [InlineData(" Mira")]
    [InlineData("Mi\nra")]
    [InlineData("")]
    [InlineData("a name that is longer than what all others see")]
    [InlineData("Jonas")]                               // has played here before there were passwords
    [InlineData("Keeper")]                              // lives in the town
    [InlineData("ada")]                                 // looks like Ada, as do all that follow
    [InlineData("A\u200Bda")]
    [InlineData("\u0410d\u0430")]
    [InlineData("Ada.")]
    [InlineData("\u00C1d\u00E1")]
    [InlineData("\uFF21da")]
    [InlineData("\u1D00da")]
    [InlineData("lris")]
    [InlineData("Anton Ims")]                           // r and n stand for an m
    [InlineData("\u2F3Cda")]                            // a second copy of a Chinese letter
    [InlineData("Gu\u0435st 84B50Q85K7")]
    [InlineData("The harbour master")]                  // by whose name the operator speaks
    [InlineData("Harb0r-Master 2")]
    [InlineData("\u6E2F\u52A1\u957F")]
    [InlineData("Mi\u0433a")]                           // in two alphabets
    [InlineData("\u2800")]                              // seen by nobody
    [InlineData("Mi\uAB47a")]                           // with a letter of dictionaries
    [InlineData("Master")]
    [InlineData("Lantern Bay")]
    [InlineData("Gvest 0123456789")]
    public async Task Some_names_are_for_nobody(string name) {
        // Each row has its own book. Jonas is refused because the store knows him, others because
        // of Reserved: "lris" begins with a small L and is held against Iris.
        var book = new AccountBook(new Store("Jonas")) { Reserved = ["keeper", "Iris", "Anton Irns", .. ChatServer.Names] };
        // Shows that this book does open accounts, and gives the look-alikes of Ada something to
        // collide with.
        Assert.True(await book.Open("Ada", "lantern"));
        Assert.False(await book.Open(name, "lantern"));
    }

    [Fact]
    public async Task Whoever_played_by_a_name_before_there_were_passwords_keeps_it() {
        var book = new AccountBook(new Store("Jonas"));
        Assert.Equal("Jonas", book.CheckTicket(LoginTickets.TicketOf("Jonas")));
        // Somebody else may take a look-alike of Jonas, and he must still get his own name
        // afterwards. The third argument makes the difference: without it, "Jonas" is refused in
        // Some_names_are_for_nobody.
        Assert.True(await book.Open("JONAS.", "lantern"));
        Assert.True(await book.Open("Jonas", "lantern", "Jonas"));
    }

    [Fact]
    public void Nobody_reads_a_ticket_that_is_none() {
        // 1 << 22 is 4,194,304 characters, about 8 MB in memory. At most 1,048,576 bytes may be
        // allocated below, so a single copy of the middle part would already be too much.
        string endless = $"e30.{new string('A', 1 << 22)}.x";
        // Counts for this thread alone, so the string has to be finished before and no await may
        // come in between.
        long before = GC.GetAllocatedBytesForCurrentThread();
        Assert.Null(new AccountBook().CheckTicket(endless));
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 1 << 20);
    }

    [Fact]
    public void A_guests_name_says_nothing_of_her_secret() {
        const string secret = "84dc7910b497583320124f8ab318b262";
        string name = AccountBook.GuestOf(secret);
        Assert.Equal(name, AccountBook.GuestOf(secret));
        Assert.DoesNotContain(name.Split(' ')[1][..4], secret, StringComparison.OrdinalIgnoreCase);
        // Whoever uses the name, its second half or the first eight characters of the secret as a
        // secret must end up as another guest.
        foreach (string read in (string[])[name, name.Split(' ')[1], secret[..8]]) Assert.NotEqual(name, AccountBook.GuestOf(read));
    }

    [Fact]
    public async Task A_closed_account_leaves_nothing_that_opens_the_next_one_of_that_name() {
        var store = new Store();
        var book = new AccountBook(store);
        await book.Open("Mira", "lantern");
        (string ticket, byte[] login) = (book.TicketOf("Mira"), book.Issue("Mira"));
        // Both work before the account is closed; without this, the nulls at the end would prove
        // nothing.
        Assert.Equal(("Mira", "Mira"), (book.CheckTicket(ticket), book.Check(login)));
        await book.Close("Mira");
        Assert.Empty(store.Accounts);
        Assert.True(await book.Open("Mira", "another"));
        Assert.Equal((null, null), (book.CheckTicket(ticket), book.Check(login)));
    }
}
