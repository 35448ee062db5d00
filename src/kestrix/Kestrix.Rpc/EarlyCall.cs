namespace Kestrix.Rpc;

/// <summary>What a peer may say before it has shown that it shares the session key.</summary>
public enum EarlyCall {
    /// <summary>Ends the connection.</summary>
    Refused,

    /// <summary>Means nothing here; the exchange goes on.</summary>
    Ignored,

    /// <summary>Needs no trust, and is the last that is heard.</summary>
    Last,
}
