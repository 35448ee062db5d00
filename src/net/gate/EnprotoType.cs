namespace Client.Net;

/// <summary>Messages that the connection itself knows.</summary>
public static class EnprotoType {
    /// <summary>A heartbeat.</summary>
    public const ulong Ping = 1;

    /// <summary>Many messages in one.</summary>
    public const ulong MulitMessage = 2;
}
