using System.Diagnostics.CodeAnalysis;
using Kestrix.Protocol;
using Kit;

namespace Gate;

/// <summary>Who wants to come into the game, and what she has shown for it: by which name she is known, or nothing when the game itself has to look.</summary>
sealed class Arrival(Session session, string? player, ConnectServerReq request) {
    public Session Session => session;
    public string? Player => player;
    public ConnectServerReq Request => request;
}

/// <summary>
/// All who wait to come into the game. The networks have their turns, a player stands there once, and whoever has gone stands there no more: so those who come
/// and go without end keep nobody waiting. For any thread.
/// </summary>
sealed class Arrivals(int most) {
    readonly Lock access = new();
    readonly Crowd<Arrival> all = new(most);
    readonly Dictionary<string, Arrival> players = [];
    readonly Dictionary<Session, Arrival> sessions = [];

    /// <summary>Gives those who have to go for that one.</summary>
    public IEnumerable<Session> Add(Arrival one) {
        lock (access) {
            Session? earlier = null, gone = null;
            if (one.Player != null && players.TryGetValue(one.Player, out Arrival? before)) {
                if (before.Session != one.Session) earlier = before.Session;
                Remove(before);
            }
            if (sessions.TryGetValue(one.Session, out before)) Remove(before);
            if (all.Add(one, one.Session.Address) is { } crowded) {
                gone = crowded.Session;
                Forget(crowded);
            }
            sessions.Add(one.Session, one);
            if (one.Player != null) players.Add(one.Player, one);
            return [.. new[] { earlier, gone }.OfType<Session>()];
        }
    }

    public bool TryTake([NotNullWhen(true)] out Arrival? next) {
        lock (access) {
            next = all.Next();
            if (next != null) Forget(next);
            return next != null;
        }
    }

    /// <summary>The line of that client has ended.</summary>
    public void Leave(Session session) {
        lock (access) if (sessions.TryGetValue(session, out Arrival? one)) Remove(one);
    }

    /// <summary>The client that was about to bring that player in, if there was one.</summary>
    public Session? TurnBack(string player) {
        lock (access) {
            if (!players.TryGetValue(player, out Arrival? one)) return null;
            Remove(one);
            return one.Session;
        }
    }

    void Remove(Arrival one) {
        all.Remove(one, one.Session.Address);
        Forget(one);
    }

    void Forget(Arrival one) {
        sessions.Remove(one.Session);
        if (one.Player != null) players.Remove(one.Player);
    }
}
