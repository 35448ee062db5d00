namespace Kestrix.GameHost;

/// <summary>Somebody of whom a world keeps something.</summary>
/// <param name="Figure">The id of what she plays.</param>
/// <param name="Home">Where she came from the first time, as the gate has called it.</param>
/// <param name="Size">In bytes.</param>
/// <param name="First">When she came the first time, in seconds since 1970.</param>
/// <param name="Last">When she came the last time.</param>
/// <param name="Saves">How often she was saved, which happens again and again while she is there.</param>
public sealed record KeptPlayer(string Player, string Figure, string? Home, long Size, long First, long Last, long Saves) {
    const int FewSaves = 60;                            // of a figure that is saved every ten seconds
    static readonly TimeSpan halfADay = TimeSpan.FromHours(12);

    /// <summary>For how long she has been known here.</summary>
    public TimeSpan Known => DateTimeOffset.UtcNow - DateTimeOffset.FromUnixTimeSeconds(First);

    /// <summary>
    /// Whether she has come for the first time today, or was here only for some minutes: last evening was another day. Where there isn't enough for all, others
    /// go before her.
    /// </summary>
    public bool IsNew => Known < halfADay || Saves < FewSaves;
}
