using Kit;

namespace Gate;

/// <summary>
/// The lines of players: one ticket opens no more of them than a game can need, and they count among those at the door until their player is in. Of the gate's
/// loop.
/// </summary>
sealed class PlayerLines(Crowd<Session> doorstep) {
    /// <summary>So many has a game: to play, for services and for the chat.</summary>
    public const int OfGame = 3;

    const int Most = 2 * OfGame;                        // those that broke may still look open when she is back

    readonly Dictionary<string, List<Session>> players = [];
    readonly HashSet<string> inside = [];

    /// <summary>The line belongs to its player from now on, and no more to whoever had it before. With one too many her oldest goes.</summary>
    public void Add(Session session, string? before) {
        if (!players.TryGetValue(session.Player!, out List<Session>? its)) players[session.Player!] = its = [];
        its.Add(session);
        if (inside.Contains(session.Player!)) doorstep.Remove(session, session.Address);
        else if (before != null && inside.Contains(before)) doorstep.Add(session, session.Address)?.Vanish();
        if (its.Count > Most) its[0].Close();
    }

    public void Leave(Session session) {
        if (session.Player == null || !players.TryGetValue(session.Player, out List<Session>? its)) return;
        its.Remove(session);
        if (its.Count == 0) players.Remove(session.Player);
    }

    Session[] Of(string player) => [.. players.GetValueOrDefault(player, [])];

    /// <summary>She has a place in the game.</summary>
    public void Admit(string player) {
        if (inside.Add(player)) foreach (Session session in Of(player)) doorstep.Remove(session, session.Address);
    }

    /// <summary>She has none any more, but perhaps lines.</summary>
    public void Dismiss(string player) {
        if (inside.Remove(player)) foreach (Session session in Of(player)) doorstep.Add(session, session.Address)?.Vanish();
    }

    /// <summary>Her game may come back with something that holds.</summary>
    public void Close(string player) {
        foreach (Session session in Of(player)) session.Close();
    }
}
