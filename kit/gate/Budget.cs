namespace Gate;

/// <summary>
/// What all clients together make the gate keep for them: answers that they haven't taken, and frames that they haven't finished. Whoever has not logged in
/// gets hardly anything. When it is too much in all, those go who hold the most. For any thread.
/// </summary>
sealed class Budget {
    /// <summary>Bytes: the longest frame of a client before its login, and after it.</summary>
    public const int StrangersFrame = 16 << 10, PlayersFrame = 5 << 20;

    const long StrangersMost = 64 << 10, PlayersMost = 3 * PlayersFrame, FairShare = 256 << 10, Most = 64 << 20;

    long held;

    public void Add(long bytes) => Interlocked.Add(ref held, bytes);

    /// <summary>Whether a client may hold so many bytes now.</summary>
    public bool Allows(long bytes, bool isPlayer) =>
        bytes <= (isPlayer ? PlayersMost : StrangersMost) && (bytes <= FairShare || Interlocked.Read(ref held) <= Most);
}
