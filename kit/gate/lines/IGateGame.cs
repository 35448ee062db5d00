using Kestrix.Protocol;

namespace Gate;

/// <summary>The game behind a gate. Called on the gate's loop.</summary>
interface IGateGame {
    /// <summary>False for calls that are not the game's business.</summary>
    bool Answer(Session session, IMessage call);

    /// <summary>The client is gone.</summary>
    void Leave(Session session);
}
