using System.Diagnostics;
using System.Net;
using Kestrix.GameHost;
using Kit;

namespace Gate;

/// <summary>
/// Whom the town remembers: there is only so much room for guests, for new ones of each household, and for those with an account. The others play all the
/// same, and only their own games know what they have. Of the game's thread.
/// </summary>
sealed class KeptGuests {
    const long MostOfGuests = 50 << 20, ShareOfHome = 1 << 17;              // bytes of all that is kept of them
    const long MostOfAccounts = 200 << 20;              // an evening takes some thousand: enough for all, and the town still runs on a machine with 1 GB
    const long RoomForNew = MostOfGuests / 4;           // else nobody new could be remembered once that is full
    const long Evening = 1 << 13;                       // bytes: more than one evening takes
    static readonly TimeSpan betweenCounts = TimeSpan.FromSeconds(10), trial = TimeSpan.FromDays(7);

    readonly Shares newcomers = new(most: 600, inASecond: 0.5);
    readonly Dictionary<string, IPAddress> unkept = []; // there was no room for them: they are forgotten when they leave
    long lastCount;

    /// <summary>See <see cref="AccountBook.WhoIsGuest"/>. Without it nobody is forgotten when they take too much room.</summary>
    public Func<Func<string, bool>>? WhoIsGuest { get; set; }

    /// <summary>Whether a new one from there would be kept.</summary>
    public bool HasRoom(IPAddress from) => newcomers.Has(from);

    /// <summary>A new one has come in.</summary>
    public void Add(string player, IPAddress from) {
        if (!newcomers.Take(from)) unkept[player] = from;
    }

    public void LookRound(LocalWorld world, Places places, long now) {
        if (unkept.Count > 0) KeepSome(world, places);
        if (WhoIsGuest == null || Stopwatch.GetElapsedTime(lastCount, now) <= betweenCounts) return;
        lastCount = now;
        ForgetSome(world, WhoIsGuest());
    }

    /// <summary>Those who have come without room for them are kept once there is some. Their games know what those had who leave before that.</summary>
    void KeepSome(LocalWorld world, Places places) {
        Func<string, bool>? isGuest = null;
        foreach ((string player, IPAddress from) in unkept) {
            bool hasRoom = newcomers.Take(from);
            if (!hasRoom && places.Has(player)) continue;
            unkept.Remove(player);
            if (!hasRoom && (isGuest ??= WhoIsGuest.Ask(static _ => true))(player)) world.Forget(player);       // some have taken a name meanwhile
        }
    }

    /// <summary>Who has an account, too, counts as a guest for a week: accounts cost nothing, and with many of them somebody could write without end.</summary>
    static void ForgetSome(LocalWorld world, Func<string, bool> isGuest) {
        bool IsOnTrial(KeptPlayer one) => isGuest(one.Player) || one.Known < trial;
        world.ForgetSome(IsOnTrial, MostOfGuests, InOrder);
        world.ForgetSome(one => !IsOnTrial(one), MostOfAccounts, ByTime);
    }

    /// <summary>Whoever has played least for what she takes comes last.</summary>
    internal static IEnumerable<KeptPlayer> ByTime(IEnumerable<KeptPlayer> all) => all.OrderByDescending(static one => (double)one.Saves / one.Size);

    /// <summary>
    /// Those who are new go first, but for the little room that they always have. Then it is whoever takes most, those whose home has more than its share, late
    /// as they were here, and whoever has been away for longest.
    /// </summary>
    internal static IEnumerable<KeptPlayer> InOrder(IEnumerable<KeptPlayer> all) {
        List<KeptPlayer> first = [], last = [];
        long ofNew = 0;
        foreach (KeptPlayer one in Networks.InTurns(all, static one => one.Home?.Split(' ') ?? [one.Player], static one => one.Size, ShareOfHome)
            .OrderBy(static one => one.Size / Evening)) (one.IsNew && (ofNew += one.Size) > RoomForNew ? last : first).Add(one);
        return first.Concat(last);
    }
}
