namespace Client.Net;

/// <summary>How things stand between a player and the server of her world.</summary>
public enum WorldLine {
    /// <summary>She is in.</summary>
    In,
    /// <summary>She hasn't been in yet. The game goes on trying.</summary>
    Seeking,
    /// <summary>She was in, and the line is lost. The game goes on trying.</summary>
    Lost,
    /// <summary>There are as many players as the server takes. The game goes on trying.</summary>
    Full,
    /// <summary>The server doesn't let her in: it doesn't know her, or not any more.</summary>
    Refused,
    /// <summary>Whoever runs the server doesn't let her in any more.</summary>
    Banned,
    /// <summary>She has come in from somewhere else, and plays there.</summary>
    Elsewhere,
    /// <summary>The server has ended her visit.</summary>
    SentAway
}
