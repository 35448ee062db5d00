using GateChat;

namespace Gate;

/// <summary>What was said in a group, or between two players.</summary>
sealed class Talk(Talk.With with) {
    /// <summary>What kind of target something is said to, and of which kind each of its parts is.</summary>
    public const uint ToPlayer = 1, ToGroup = 2, Text = 0, Voice = 2;

    const int Overhead = 300; // bytes that each message takes beside its text

    /// <summary>From the oldest to the newest.</summary>
    public List<Said> All { get; } = [];

    /// <summary>By players: the last message that each wants to forget.</summary>
    public Dictionary<string, string> Cleared { get; } = [];

    public With Name => with;

    /// <summary>Two players, in the order of their names, or a group. Both may have the same name.</summary>
    public readonly record struct With(string? First, string Second) {
        public static With Of(string player, string target, bool isGroup) =>
            isGroup ? new(null, target) : string.CompareOrdinal(player, target) < 0 ? new(player, target) : new(target, player);

        /// <summary>Whether it is a talk of hers with another player.</summary>
        public bool IsPrivateOf(string player) => First != null && (First == player || Second == player);
    }

    /// <summary>Bytes of memory, about.</summary>
    public static long Weight(Said said) => said.CalculateSize() + Overhead;
}
