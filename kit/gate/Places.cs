using System.Diagnostics;
using System.Net;
using Kestrix.GameHost;
using Kit;

namespace Gate;

/// <summary>
/// The places in a game. Each belongs to a player, over however many lines she comes: from when she is let in until her figure has ended. Of the game's thread.
/// </summary>
sealed class Places(int most) {
    const int Family = 10, School = 8;                  // so many needn't go from one address when all is full, or such a part of everybody
    const int MostVisits = 5;                           // at once
    const double BetweenVisits = 5;                     // seconds, of whoever goes on so
    static readonly TimeSpan grace = TimeSpan.FromSeconds(5);

    readonly Crowd<Place> all = new(most) { Household = Math.Max(Family, most / School), Family = Family, NeighboursWait = true };
    readonly Dictionary<string, Place> players = [];
    readonly Dictionary<string, Turns> visits = [];     // also of those who have gone

    /// <summary>Hears whose place is free again.</summary>
    public Action<string>? Left { get; set; }

    /// <summary>Gives her one, or leaves her the one that she has. Somebody else may have to go for her, who isn't told by this.</summary>
    public bool Take(string player, IPAddress from, out string? gone) {
        gone = null;
        if (players.ContainsKey(player)) return true;
        if (players.Count >= most && players.Values.Where(static one => one.IsAway).MinBy(static one => one.Left) is { } away) Free(gone = away.Player);
        var place = new Place(player, from);
        Place? crowded = all.Add(place, from);
        if (crowded == place) return false;
        players.Add(player, place);
        if (crowded != null) {
            players.Remove(gone = crowded.Player);
            Left.Tell(gone);
        }
        return true;
    }

    /// <summary>False for whoever comes again and again: all around see each time that she goes and is there.</summary>
    public bool MayCome(string player) {
        if (!this.visits.TryGetValue(player, out Turns? visits)) this.visits[player] = visits = new(MostVisits, 1 / BetweenVisits);
        return visits.Take();
    }

    public void Free(string player) {
        if (!players.Remove(player, out Place? place)) return;
        all.Remove(place, place.From);
        Left.Tell(player);
    }

    /// <summary>Looks who is still there.</summary>
    public void LookRound(GameServer server) {
        var there = new Dictionary<string, bool>();     // and whether a client plays her
        foreach (var entity in server.GetEntitys()) {
            if (entity is BaseCustomAccount account) there[account.GetUsername()] = true;               // she is on her way in
            else if (entity is BaseAvatar figure) there.TryAdd(figure.GetUsername(), figure.HasClient);
        }
        foreach ((string player, Turns turns) in visits) if (turns.Left == MostVisits) visits.Remove(player);
        foreach (Place place in players.Values.ToArray()) {
            if (!there.TryGetValue(place.Player, out bool isPlayed)) Free(place.Player);
            else if (isPlayed) place.Left = 0;
            else if (place.Left == 0) place.Left = Stopwatch.GetTimestamp();
        }
    }

    sealed class Place(string player, IPAddress from) {
        public string Player => player;
        public IPAddress From => from;

        /// <summary>When her line was lost; 0 while she is there.</summary>
        public long Left;

        /// <summary>For longer than it takes to come back.</summary>
        public bool IsAway => Left != 0 && Stopwatch.GetElapsedTime(Left) > grace;
    }
}
