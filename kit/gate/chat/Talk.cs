using GateChat;

namespace Gate;

/// <summary>What was said in a group, or between two players.</summary>
sealed class Talk(string name) {
    const int Overhead = 300; // bytes that each message takes beside its text

    /// <summary>From the oldest to the newest.</summary>
    public List<Said> All { get; } = [];

    /// <summary>By players: the last message that each wants to forget.</summary>
    public Dictionary<string, string> Cleared { get; } = [];

    public string Name => name;

    public static string NameOf(string player, string target, bool isGroup) =>
        isGroup ? "#" + target : string.CompareOrdinal(player, target) < 0 ? $"{player}\n{target}" : $"{target}\n{player}";

    /// <summary>Bytes of memory, about.</summary>
    public static long Weight(Said said) => said.CalculateSize() + Overhead;
}
