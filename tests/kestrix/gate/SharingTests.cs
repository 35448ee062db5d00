using System.Net;
using Gate;
using Kit;

namespace Kestrix.Tests.Gate;

/// <summary>Whoever wants everything keeps nobody out who comes from elsewhere.</summary>
public sealed class SharingTests {
    static readonly IPAddress greedy = IPAddress.Parse("203.0.113.7"), modest = IPAddress.Parse("::ffff:198.51.100.1");

    [Fact]
    public void A_full_place_makes_room_where_it_is_crowded() {
        var crowd = new Crowd<string>(3);
        foreach ((string one, IPAddress from, string? gone) in ((string, IPAddress, string?)[])[
            ("a", greedy, null), ("m", modest, null), ("b", greedy, null), ("c", greedy, "a"), ("n", modest, "b")
        ]) Assert.Equal(gone, crowd.Add(one, from));
        crowd.Remove("a", greedy);                      // has gone already
        foreach (string? next in (string?[])["c", "m", "n", null]) Assert.Equal(next, crowd.Next());
        Assert.Null(crowd.Add("d", greedy));
        Assert.Null(crowd.Add("e", IPAddress.Parse("2001:db8::1")));
        Assert.Null(crowd.Add("f", IPAddress.Parse("2001:db8::2")));
        Assert.Equal("e", crowd.Add("g", modest));      // one household has many such addresses
    }

    [Fact]
    public void Nobody_has_to_go_from_a_place_that_is_full_of_households() {
        var crowd = new Crowd<string>(64) { Household = 2 };
        IPAddress From(int network) => new([10, 0, 0, (byte)network]);
        for (int i = 0; i < 64; i++) Assert.Null(crowd.Add("p" + i, From(i / 2)));
        Assert.Equal("late", crowd.Add("late", modest));
        crowd.Remove("p0", From(0));
        Assert.Null(crowd.Add("p64", From(1)));
        Assert.Equal("p2", crowd.Add("late", modest));
    }

    [Fact]
    public async Task Slow_work_has_turns_and_an_end() {
        var work = new SlowWork(20);
        var done = new List<int>();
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
        await Task.WhenAll(much).ContinueWith(static _ => { });
        Assert.InRange(done.IndexOf(99), 0, 2);
        Assert.InRange(much.Count(static task => task.IsCompletedSuccessfully), 19, 21);
        Assert.True(await Do(100, greedy));
    }

    [Fact]
    public void Something_is_always_left_for_others() {
        var shares = new Shares(100, 0.001);
        Assert.Equal(50, Enumerable.Range(0, 1000).Count(_ => shares.Take(greedy)));
        Assert.Equal(25, Enumerable.Range(0, 1000).Count(_ => shares.Take(modest)));
        Assert.False(shares.Take(IPAddress.Loopback, 26));
        Assert.True(shares.Take(IPAddress.Loopback, 5));
    }
}
