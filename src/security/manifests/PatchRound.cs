namespace Tq5.Security;

/// <summary>
/// Patches that are made together, one for each game that players have, are equally new: whoever goes from one of these games to another one takes its patch,
/// too. Their numbers differ in the last two digits. Lower numbers are from before that, and each is a round of its own.
/// </summary>
public static class PatchRound {
    const uint First = 100_000_000, Size = 100;

    /// <summary>The least number of the round that a patch belongs to.</summary>
    public static long Of(long patch) => patch < First ? patch : patch - patch % Size;

    /// <summary>The first number of the next round.</summary>
    public static uint After(uint patch) => patch < First ? patch + 1 : patch - patch % Size + Size;

    /// <summary>The first number of the round of a minute.</summary>
    public static uint At(uint minute) => First + minute * Size;
}
