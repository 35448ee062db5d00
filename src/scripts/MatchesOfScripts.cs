using System.Text.RegularExpressions;
using Vexmoor;

namespace Client.Scripts;

/// <summary>What an expression finds as a list, so that scripts can go through it. What a group has found: <c>match:Result "$1"</c>.</summary>
static class MatchesOfScripts {
    public static List<Match>? RegMatches(string? text, string pattern, RegexOptions options = RegexOptions.None) =>
        text.RegMatches(pattern, options)?.ToList();
}
