using System.Text;

namespace Kestrix.Common;

/// <summary>Turns the names of called methods into texts, each into the same one every time: calls use few names, but often.</summary>
static class MethodNames {
    const int LongestName = 128, MostNames = 4096;

    static readonly HashSet<string> names = [];
    static readonly HashSet<string>.AlternateLookup<ReadOnlySpan<char>> s_lookup = names.GetAlternateLookup<ReadOnlySpan<char>>();

    /// <summary>On the main thread only.</summary>
    public static string Of(ReadOnlySpan<byte> utf8) {
        if (utf8.Length > LongestName) return Encoding.UTF8.GetString(utf8);
        Span<char> letters = stackalloc char[LongestName];
        letters = letters[..Encoding.UTF8.GetChars(utf8, letters)];
        if (s_lookup.TryGetValue(letters, out string? known)) return known;
        var name = new string(letters);
        if (names.Count < MostNames) names.Add(name); // whoever invents names doesn't fill the memory
        return name;
    }
}
