using System.Text;

namespace Gate;

/// <summary>What somebody sees of a name who reads it among others: whoever looks like Mira is taken for her.</summary>
static class Faces {
    static readonly Dictionary<Rune, string> letters = Read();

    static Dictionary<Rune, string> Read() {
        using var text = new StreamReader(typeof(Faces).Assembly.GetManifestResourceStream("lookalikes.txt")!);
        var all = new Dictionary<Rune, string>();
        while (text.ReadLine() is { } line) if (line[0] != '#') foreach (Rune one in line[2..].EnumerateRunes()) all[one] = line[..1];
        return all;
    }

    /// <summary>The name in plain letters, where it has others that look like them.</summary>
    public static string Plain(string name) => string.Concat(name.EnumerateRunes().Select(static one => letters.GetValueOrDefault(one) ?? one.ToString()));

    /// <summary>Two names that share one of these are taken for each other: by their letters, or by how these look side by side.</summary>
    public static string[] Of(string name) {
        string plain = string.Concat(Plain(name).EnumerateRunes().Where(Rune.IsLetterOrDigit));
        return plain == "" ? [name] : [Large(plain), Large(plain.Replace('l', 'I').Replace("rn", "m").Replace("vv", "w"))];
    }

    /// <summary>Whether letters of several alphabets stand in it, as nobody writes who doesn't want to look like somebody else.</summary>
    public static bool IsMixed(string name) => name.Where(char.IsLetter).Select(static letter => letter switch {
        <= '\u024F' or (>= '\u1E00' and <= '\u1EFF') => "Latin",
        >= '\u0370' and <= '\u03FF' => "Greek",
        >= '\u0400' and <= '\u052F' => "Cyrillic",
        _ => ""
    }).Where(static alphabet => alphabet != "").Distinct().Count() > 1;

    static string Large(string text) => text.ToUpperInvariant().Replace('1', 'I').Replace('0', 'O');
}
