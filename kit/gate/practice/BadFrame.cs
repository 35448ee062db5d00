namespace Gate;

/// <summary>A frame that no sound gate sends.</summary>
sealed record BadFrame(string Name, string What, int Length, int Method, byte[] Body) {
    public static readonly BadFrame[] All = [
        new("short", "a body of one byte, too short for a method", 1, 0, []),
        new("method", "a method that does not exist", 2, 999, []),
        new("message", "an entity message cut off in a field", 4, 2, [0x0A, 0x7F]),
        new("length", "a negative length, after which nothing can be understood", -1, 0, []),
    ];

    /// <summary>One that a sound client survives. Over KCP a message that cannot be read ends the connection, over TCP it doesn't.</summary>
    public static BadFrame Harmless(Link link) => All[Random.Shared.Next(link is KcpLink ? 2 : 3)];
}
