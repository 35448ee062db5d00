/*
 * Checks how a town divides what is scarce, such as places, turns, slow work and stored data, so
 * that one network can't take it from others. A test typically fills a limiter or a list from one
 * place, lets somebody come from elsewhere, and looks at who gets in and who goes. The tests share
 * only two addresses, which nobody changes. Within a test the order of calls matters, as answers
 * depend on who came before.
 */
using System.Net;
using Gate;
using Kestrix.GameHost;
using Kit;

namespace Kestrix.Tests.Gate;

/// <summary>Whoever wants everything keeps nobody out who comes from elsewhere.</summary>
public sealed class SharingTests {
    /// <summary>
    /// modest is an IPv4 address written inside IPv6, the form in which a dual-mode socket reports
    /// IPv4 callers.
    /// </summary>
    static readonly IPAddress greedy = IPAddress.Parse("203.0.113.7"), modest = IPAddress.Parse("::ffff:198.51.100.1");

    [Fact]
    public void A_full_place_makes_room_where_it_is_crowded() {
        var crowd = new Crowd<string>(3);
        // Add gives whoever had to go, or null while there is room. c pushes out a, the oldest
        // from greedy; when n comes, greedy has two against one from modest, so b goes.
        foreach ((string one, IPAddress from, string? gone) in ((string, IPAddress, string?)[])[
            ("a", greedy, null), ("m", modest, null), ("b", greedy, null), ("c", greedy, "a"), ("n", modest, "b")
        ]) Assert.Equal(gone, crowd.Add(one, from));
        crowd.Remove("a", greedy);                      // has gone already
        // c goes first though m came earlier: networks take turns. Null means that nobody is left.
        foreach (string? next in (string?[])["c", "m", "n", null]) Assert.Equal(next, crowd.Next());
        Assert.Null(crowd.Add("d", greedy));
        Assert.Null(crowd.Add("e", IPAddress.Parse("2001:db8::1")));
        Assert.Null(crowd.Add("f", IPAddress.Parse("2001:db8::2")));
        // d, e and f fill the three places. e and f differ only in their last group, so they count
        // together and the older one goes.
        Assert.Equal("e", crowd.Add("g", modest));      // one household has many such addresses
    }

    [Fact]
    public void Nobody_has_to_go_from_a_place_that_is_full_of_households() {
        var crowd = new Crowd<string>(64) { Household = 2 };
        IPAddress From(int network) => new([10, 0, (byte)network, 0]);
        for (int i = 0; i < 64; i++) Assert.Null(crowd.Add("p" + i, From(i / 2)));
        // 32 networks with two each fill the 64 places, and none has more than its Household. So
        // Add gives back the newcomer herself.
        Assert.Equal("late", crowd.Add("late", modest));
        crowd.Remove("p0", From(0));
        Assert.Null(crowd.Add("p64", From(1)));
        // Network 1 now has p2, p3 and p64, one more than a household, so its oldest makes room.
        Assert.Equal("p2", crowd.Add("late", modest));
    }

    /// <summary>Homes and rented machines have as many small networks as they like, and others a piece of a provider.</summary>
    [Theory]
    [InlineData("2001:db8:7:{0}::1")]
    [InlineData("2001:db8:{0}::1")]
    [InlineData("203.0.113.{0}")]
    public void Many_small_networks_are_one_large_one(string addresses) {
        // The number changes the fourth group, the third group or the last byte, so the addresses
        // are neighbours in one larger network.
        IPAddress From(int number) => IPAddress.Parse(string.Format(addresses, number));
        var crowd = new Crowd<string>(60);
        for (int i = 0; i < 60; i++) Assert.Null(crowd.Add("greedy", From(i)));
        for (int i = 0; i < 5; i++) Assert.Equal("greedy", crowd.Add("modest " + i, IPAddress.Parse($"198.51.{i}.1")));
        // 55 greedy entries wait beside five modest ones, yet get only one of six turns.
        Assert.Equal(5, Enumerable.Range(0, 6).Count(_ => crowd.Next()!.StartsWith("modest", StringComparison.Ordinal)));
        var shares = new Shares(100, 0.001);
        Assert.InRange(Enumerable.Range(0, 1000).Count(i => shares.Take(From(i % 200))), 1, 99);
        Assert.True(shares.Take(modest));
    }

    [Fact]
    public void Where_there_is_too_much_it_goes_from_whom_has_most() {
        string Last(double share, params (string What, string From, double Size)[] all) =>
            Networks.InTurns(all, one => Networks.Of(IPAddress.Parse(one.From)), one => one.Size, share).Last().What;
        Assert.Equal("many 3", Last(1, ("many 1", "192.0.2.1", 2), ("many 2", "192.0.2.1", 2), ("large", "198.51.100.1", 5), ("many 3", "192.0.2.1", 2)));
        Assert.Equal("large", Last(1, ("many 1", "192.0.2.1", 2), ("large", "198.51.100.1", 5), ("many 2", "192.0.2.1", 2)));
        Assert.Equal("old", Last(10, ("large", "198.51.100.1", 5), ("old", "192.0.2.1", 2)));          // neither has a whole share
        // Forty neighbours with 1 each count as 40 together, so modest isn't last although she is
        // listed last.
        Assert.Equal("region", Last(1, [.. Enumerable.Range(0, 40).Select(static i => ("region", $"192.0.2.{i}", 1.0)), ("modest", "198.51.100.1", 1)]));
    }

    /// <summary>However many come from one place, they don't go before others because each of them has had little.</summary>
    [Fact]
    public void Where_time_is_short_those_come_last_who_have_had_most_of_it_together() {
        (string From, double Had)[] all = [.. Enumerable.Repeat(("192.0.2.1", 1.0), 50), ("198.51.100.1", 5), ("198.51.100.1", 3)];
        // One network has had 50 in all, the other 5 + 3 = 8, so the other goes first, with its 3
        // before its 5. Compared singly, a 1 would lead.
        var order = Networks.LeastFirst(all, static one => Networks.Of(IPAddress.Parse(one.From)), static one => one.Had);
        Assert.Equal([3, 5, 1], order.Take(3).Select(static one => one.Had));
    }

    [Fact]
    public void A_place_in_a_full_town_belongs_to_a_player() {
        // Take tells whether the player has a place afterwards, and gone names whoever lost one
        // for her. Its third argument is true for those who are new today.
        var places = new Places(40);
        for (int i = 0; i < 40; i++) Assert.True(places.Take("Guest " + i, greedy, true, out _));
        Assert.True(places.Take("Guest 0", greedy, true, out string? gone));             // she has one, over whichever line she comes
        Assert.Null(gone);
        Assert.False(places.Take("Guest 40", greedy, true, out _));                      // nobody goes for her neighbours
        Assert.True(places.Take("Mira", modest, true, out gone));
        Assert.Equal("Guest 0", gone);
        // Mira left greedy with 39 places. These 29 bring that down to 10 of 40, where it stops.
        for (int i = 0; i < 29; i++) Assert.True(places.Take("Mira " + i, new([10, 0, (byte)i, 0]), true, out gone));
        Assert.False(places.Take("Jonas", new([10, 1, 0, 0]), true, out _));             // by now those from there are no more than a family
    }

    [Fact]
    public void Whoever_has_ten_addresses_leaves_most_of_a_town_to_others() {
        var places = new Places(300);
        // 34 to an address makes nine addresses. Once 200 others are in, these nine keep 100 of
        // the 300 places.
        for (int i = 0; i < 300; i++) Assert.True(places.Take("Guest " + i, new([192, 0, (byte)(i / 34), 1]), true, out _));
        Assert.Equal(200, Enumerable.Range(0, 200).Count(i => places.Take("Mira " + i, new([10, 1, (byte)i, 1]), true, out _)));
    }

    [Fact]
    public void Whoever_has_been_here_before_goes_before_all_who_are_new_today() {
        var places = new Places(300);
        // Twice 37 and 23 times 10 make 304 guests for 300 places, so the town is surely full and
        // the answers don't matter.
        for (int i = 0; i < 25; i++)
            for (int guest = 0; guest < (i < 2 ? 37 : 10); guest++) places.Take($"{i} {guest}", new([192, 0, (byte)i, 1]), true, out _);
        Assert.False(places.Take("Jonas", new([10, 1, 0, 0]), true, out _));
        Assert.True(places.Take("Mira", modest, false, out string? gone));
        Assert.Equal("0 0", gone);                      // from where most of them come
        for (int i = 0; i < 30; i++) places.Take($"late {i}", new([192, 1, (byte)i, 1]), true, out _);
        Assert.True(places.Take("Mira", modest, false, out gone));
        Assert.Null(gone);                              // she still has it
        // With Mira these make 300 who aren't new, so the last of the new ones has gone and nobody
        // is left to give way.
        for (int i = 0; i < 299; i++) Assert.True(places.Take($"known {i}", new([10, (byte)(i / 200), (byte)(i % 200), 1]), false, out _));
        Assert.False(places.Take("known 299", new([10, 9, 0, 1]), false, out _));           // all are like her by now
    }

    /// <summary>
    /// Both times in the record are the same moment, so many days ago. With 500 saves a guest of
    /// three days ago isn't new; with 10 she is.
    /// </summary>
    static KeptPlayer Guest(string home, int number, int days, int size = 32 << 10, int saves = 500) {
        long then = DateTimeOffset.UtcNow.ToUnixTimeSeconds() - days * 86400;
        return new($"{home} {number}", "", home, size, then, then, saves);
    }

    /// <summary>Else three guests from each of some hundred addresses would make the town forget all who are away.</summary>
    [Fact]
    public void What_is_kept_of_those_who_are_new_goes_first_but_for_a_little() {
        const int size = 32 << 10;
        IEnumerable<KeptPlayer> many = Enumerable.Range(0, 1770).Select(i => Guest($"greedy{i / 3}", i, 0)),
            before = Enumerable.Range(0, 600).Select(i => Guest($"home{i}", i, 3));
        KeptPlayer[] order = [.. KeptGuests.InOrder(many.Concat(before))];
        // What is kept longest comes first. 50 MiB hold 1600 records of this size, and the 600
        // older guests must all be among them.
        Assert.DoesNotContain(order.Skip((50 << 20) / size), static one => !one.IsNew);
        Assert.Contains(order.Take(600), static one => one.IsNew);
        Assert.True(Guest("home", 1, 3, saves: 10).IsNew);          // a short visit days ago is none
    }

    /// <summary>Who fills the town on several days, with guests who take all that they can, makes it forget none who have played there.</summary>
    [Fact]
    public void Whoever_takes_most_is_forgotten_first() {
        // Each of 450 homes has four guests with 128 KiB together, here 1 to 4 days ago. The small
        // ones were here 30 days ago and still come first.
        IEnumerable<KeptPlayer> large = Enumerable.Range(0, 1800).Select(i => Guest($"greedy{i / 4}", i, 1 + i % 4)),
            small = Enumerable.Range(0, 60).Select(i => Guest($"home{i}", i, 30, 3000));
        Assert.All(KeptGuests.InOrder(large.Concat(small)).Take(60), static one => Assert.Equal(3000, one.Size));
    }

    [Fact]
    public void Of_those_with_an_account_whoever_has_played_least_for_what_she_takes_is_forgotten_first() {
        // Saves per byte are about 1.5 for year, 0.1 for evening and 0.002 for filler. The order
        // fits that and not age, as filler is the most recent.
        KeptPlayer evening = Guest("a", 1, 30, 3000, saves: 300), year = Guest("b", 2, 400, saves: 50_000), filler = Guest("c", 3, 8, saves: 60);
        Assert.Equal([year, evening, filler], KeptGuests.ByTime([filler, evening, year]));
    }

    [Fact]
    public async Task Slow_work_has_turns_and_an_end() {
        var work = new Rounds(20);
        var done = new List<int>();
        // Holds the jobs back until the whole rush has been handed in, else the first would be
        // done before there is anything to choose from.
        using var begins = new ManualResetEventSlim();
        Task<bool> Do(int what, IPAddress from) => work.Do(from, () => {
            begins.Comes();
            done.Add(what);
            return true;
        });
        Task<bool>[] much = [.. Enumerable.Range(0, 50).Select(i => Do(i, greedy))];
        Task<bool> one = Do(99, modest);
        begins.Set();
        Assert.True(await one);
        // Not all of these jobs succeed, and awaiting WhenAll alone would throw for that. The
        // empty continuation only waits.
        await Task.WhenAll(much).ContinueWith(static _ => { });
        // IndexOf gives -1 for a job that never ran, so the lower bound matters too.
        Assert.InRange(done.IndexOf(99), 0, 2);
        Assert.InRange(much.Count(static task => task.IsCompletedSuccessfully), 19, 21);
        Assert.True(await Do(100, greedy));
    }

    /// <summary>Of a rush of passwords, that of whoever has had fewest is looked at first, and those go who have had most.</summary>
    [Fact]
    public async Task Slow_work_begins_with_whoever_has_had_least() {
        static IPAddress Greedy(int number) => new([10, 0, (byte)number, 1]);
        // The second network of each greedy address is noted, and had reports 5 for those and 0
        // for others. As each address asks just once, the rush itself wouldn't tell them from
        // modest.
        string[] had = [.. Enumerable.Range(0, 60).Select(static i => Networks.Of(Greedy(i))[1])];
        var work = new Rounds(20, had: network => had.Contains(network) ? 5 : 0);
        var done = new List<int>();
        using var begins = new ManualResetEventSlim();
        Task<bool> Do(int what, IPAddress from) => work.Do(from, () => {
            begins.Comes();
            done.Add(what);
            return true;
        });
        Task<bool>[] much = [.. Enumerable.Range(0, 30).Select(static i => Greedy(i)).Select((from, i) => Do(i, from))];
        Task<bool> one = Do(99, modest);
        much = [.. much, .. Enumerable.Range(30, 30).Select(i => Do(i, Greedy(i)))];
        begins.Set();
        Assert.True(await one);
        await Task.WhenAll(much).ContinueWith(static _ => { });
        Assert.InRange(done.IndexOf(99), 0, 1);
    }

    [Fact]
    public void Something_is_always_left_for_others() {
        var shares = new Shares(600, 0.001);
        // Sixty addresses ask a thousand times each, one after another. The first gets 20 of 600,
        // and the last still gets something.
        int[] had = [.. Enumerable.Range(0, 60).Select(i => Enumerable.Range(0, 1000).Count(_ => shares.Take(new([10, 0, (byte)i, 1]))))];
        Assert.Equal((20, true), (had[0], had[59] > 0));
        Assert.True(shares.Take(modest));
        var large = new Shares(100, 0.001, part: 1);    // where a single one may need much of it
        // With this part a single caller gets half of the 100. So 51 is more than is left, while 5
        // can be had.
        Assert.Equal(50, Enumerable.Range(0, 1000).Count(_ => large.Take(greedy)));
        Assert.False(large.Take(modest, 51));
        Assert.True(large.Take(modest, 5));
    }
}
