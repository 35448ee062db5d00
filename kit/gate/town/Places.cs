using System.Diagnostics;
using System.Net;
using Kestrix.Core;
using Kestrix.GameHost;
using Kit;

namespace Gate;

/// <summary>
/// The places in a game. Each belongs to a player, over however many lines she comes: from when she is let in until her figure has ended. When all is full
/// whoever has played here on an earlier day goes before those who are new. Of the game's thread.
/// </summary>
sealed class Places(int most) {
    const int Family = 10, School = 8;                  // so many needn't go from one address when all is full, or such a part of everybody
    const int MostVisits = 5;                           // at once
    const double BetweenVisits = 5;                     // seconds, of whoever goes on so
    static readonly TimeSpan grace = TimeSpan.FromSeconds(5);

    readonly Crowd<Place> all = new(most) {
        Household = Math.Max(Family, most / School), Family = Family, NeighboursWait = true, GoesFirst = static one => one.IsNew
    };
    readonly Crowd<Place> newcomers = new(most);        // who of them is new
    readonly Dictionary<string, Place> players = [];
    readonly Dictionary<string, TokenBucket> visits = []; // also of those who have gone

    /// <summary>Hears whose place is free again.</summary>
    public Action<string>? Freed { get; set; }

    /// <summary>Gives her one, or leaves her the one that she has. Somebody else may have to go for her, who isn't told by this.</summary>
    public bool Take(string player, IPAddress from, bool isNew, out string? gone) {
        gone = null;
        if (players.ContainsKey(player)) return true;
        if (players.Count >= most && players.Values.Where(static one => one.IsAway).MinBy(static one => one.LostAt) is { } away) Free(gone = away.Player);
        var place = new Place(player, from, isNew);
        Place? crowded = all.Add(place, from);
        if (crowded == place) {
            if (isNew || newcomers.TakeCrowded() is not { } newcomer) return false;
            Free(gone = newcomer.Player);
            crowded = all.Add(place, from);
        }
        players.Add(player, place);
        if (isNew) newcomers.Add(place, from);
        if (crowded != null) Free(gone = crowded.Player);
        return true;
    }

    public bool Has(string player) => players.ContainsKey(player);

    /// <summary>False for whoever comes again and again, a player or a household: all around see each time that somebody goes and is there.</summary>
    public bool MayCome(string who) {
        if (!visits.TryGetValue(who, out TokenBucket? hers)) visits[who] = hers = new(MostVisits, 1 / BetweenVisits);
        return hers.Take(Loop.Seconds);
    }

    public void Free(string player) {
        if (!players.Remove(player, out Place? place)) return;
        all.Remove(place, place.From);
        newcomers.Remove(place, place.From);
        Freed.Tell(player);
    }

    /// <summary>Looks who is still there.</summary>
    public void LookRound(GameServer server) {
        var there = new Dictionary<string, bool>();     // and whether a client plays her
        foreach (var entity in server.GetEntitys()) {
            if (entity is BaseCustomAccount account) there[account.GetUsername()] = true;               // she is on her way in
            else if (entity is BaseAvatar figure) there.TryAdd(figure.GetUsername(), figure.HasClient);
        }
        foreach ((string player, TokenBucket turns) in visits) if (turns.Left(Loop.Seconds) == MostVisits) visits.Remove(player);
        foreach (Place place in players.Values.ToArray()) {
            if (!there.TryGetValue(place.Player, out bool isPlayed)) Free(place.Player);
            else if (isPlayed) place.LostAt = 0;
            else if (place.LostAt == 0) place.LostAt = Stopwatch.GetTimestamp();
        }
    }

    sealed class Place(string player, IPAddress from, bool isNew) {
        public string Player => player;
        public IPAddress From => from;
        public bool IsNew => isNew;

        /// <summary>When her line was lost; 0 while she is there.</summary>
        public long LostAt;

        /// <summary>For longer than it takes to come back. Others keep their place as long as their figure stands there.</summary>
        public bool IsAway => isNew && LostAt != 0 && Stopwatch.GetElapsedTime(LostAt) > grace;
    }
}
