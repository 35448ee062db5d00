namespace Gate;

/// <summary>Frames that a sound client survives, and one that must end its connection.</summary>
sealed record BadFrame(string Name, string What, int Length, int Method, byte[] Body) {
    public static readonly BadFrame[] Recoverable = [
        new("short", "a body of one byte, too short for a method", 1, 0, []),
        new("method", "a method that does not exist", 2, 999, []),
        new("message", "an entity message cut off in a field", 4, 2, [0x0A, 0x7F]),
    ];

    public static readonly BadFrame[] All = [.. Recoverable, new("length", "a negative length, after which nothing can be understood", -1, 0, [])];
}
