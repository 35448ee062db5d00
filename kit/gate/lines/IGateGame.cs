using Kestrix.Protocol;

namespace Gate;

/// <summary>The game behind a gate. Called on the gate's loop.</summary>
interface IGateGame {
    /// <summary>Bytes: what is longer it doesn't hear.</summary>
    int LongestCall => Link.PlayersFrame;

    /// <summary>Whether it has only so many places, and tells by <see cref="Session.Admit"/> who has one. Otherwise whoever has logged in is in.</summary>
    bool SaysWhoIsIn => false;

    /// <summary>False for calls that are not the game's business.</summary>
    bool Answer(Session session, IMessage call);

    /// <summary>The client is gone.</summary>
    void Leave(Session session);
}
