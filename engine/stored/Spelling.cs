using System.Text.RegularExpressions;

namespace Engine;

/// <summary>Finds what somebody meant who wrote a name wrong.</summary>
public static partial class Spelling {
    const int Few = 4;

    /// <summary>
    /// The rest of a message about an unknown name: the nearest known one, or a few that share a word with it, or nothing. Folder and ending may be missing
    /// or wrong.
    /// </summary>
    public static string Hint(string wrong, IEnumerable<string> known) {
        string bare = Bare(wrong);
        var all = known.Distinct().Select(name => (Name: name, Bare: Bare(name))).ToList();
        int most = Math.Max(1, bare.Length / 4);
        var near = all.FindAll(one => Math.Abs(one.Bare.Length - bare.Length) <= most && Steps(bare, one.Bare) <= most);
        if (near.Count > 0) return $": write \"{near.MinBy(one => (Steps(bare, one.Bare), -Alike(bare, one.Bare), Steps(wrong, one.Name))).Name}\"";
        var words = Word().Matches(bare).Select(static w => w.Value).ToList();
        int begins = Math.Max(2, (bare.Length + 1) / 2);            // so many letters are no chance
        var like = all.FindAll(one => Alike(bare, one.Bare) >= begins || words.Exists(w => one.Bare.Contains(w, StringComparison.OrdinalIgnoreCase)))
            .OrderBy(one => (Alike(bare, one.Bare) < begins, Steps(bare, one.Bare))).Take(Few).Select(static one => one.Name).ToList();
        return like.Count == 0 ? "" : $"; like it {(like.Count == 1 ? "is" : "are")} {string.Join(", ", like)}";
    }

    /// <summary>The part of "ui/leaf.png#Left" or "town/house.mesh.json" that is a name.</summary>
    static string Bare(string path) => path[(path.LastIndexOfAny(['/', '#']) + 1)..].Split('.')[0];

    [GeneratedRegex("[A-Z]?[a-z]{3,}")]
    private static partial Regex Word();

    // Among those that are equally near, the one that begins likewise was meant: a letter is forgotten more often than mistaken.
    static int Alike(string a, string b) {
        int same = 0;
        while (same < a.Length && same < b.Length && char.ToUpperInvariant(a[same]) == char.ToUpperInvariant(b[same])) same++;
        return same;
    }

    // Letters to put in, take out, exchange or swap with the next one. Upper and lower case are the same.
    static int Steps(string from, string to) {
        var rows = new int[from.Length + 1, to.Length + 1];
        for (int i = 0; i <= from.Length; i++) rows[i, 0] = i;
        for (int j = 0; j <= to.Length; j++) rows[0, j] = j;
        for (int i = 1; i <= from.Length; i++)
            for (int j = 1; j <= to.Length; j++) {
                bool Same(int a, int b) => char.ToUpperInvariant(from[a]) == char.ToUpperInvariant(to[b]);
                int steps = Math.Min(Math.Min(rows[i - 1, j], rows[i, j - 1]) + 1, rows[i - 1, j - 1] + (Same(i - 1, j - 1) ? 0 : 1));
                if (i > 1 && j > 1 && Same(i - 1, j - 2) && Same(i - 2, j - 1)) steps = Math.Min(steps, rows[i - 2, j - 2] + 1);
                rows[i, j] = steps;
            }
        return rows[from.Length, to.Length];
    }
}
