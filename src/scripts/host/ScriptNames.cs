using System.Reflection;
using System.Text.RegularExpressions;

namespace Client.Scripts;

/// <summary>
/// The names by which scripts reach the program: "Label" for a class, "Label.text" for a member, and ".text" for it where nobody says whose it is.
/// A list of them goes with built content: a line for each class with its members, then one for each script with those that it says.
/// </summary>
public static partial class ScriptNames {
    const string Key = "Client.Scripts.Names";          // the generator of the exports writes them there

    /// <summary>The lines for all classes that scripts can have of the loaded program.</summary>
    public static IEnumerable<string> Offered => AppDomain.CurrentDomain.GetAssemblies()
        .SelectMany(static assembly => assembly.GetCustomAttributes<AssemblyMetadataAttribute>()).Where(static one => one.Key == Key)
        .SelectMany(static one => one.Value!.Split('\n')).Order(StringComparer.Ordinal);

    /// <summary>The lines for classes in a list; none without a list.</summary>
    public static IEnumerable<string> OfferedIn(string list) => File.Exists(list) ? File.ReadLines(list).Where(static line => line[0] != '\t') : [];

    /// <summary>What the scripts say, by their paths.</summary>
    public static Dictionary<string, string[]> SaidIn(string list) =>
        File.ReadLines(list).Where(static line => line[0] == '\t').Select(static line => line[1..].Split('\t'))
            .ToDictionary(static line => line[0], static line => line[1].Split(' '), StringComparer.Ordinal);

    /// <summary>The names in the lines for classes.</summary>
    public static HashSet<string> Read(IEnumerable<string> offered) => [.. offered.Select(static line => line.Split(' '))
        .SelectMany(static words => words.Skip(1).SelectMany(member => (string[])[$"{words[0]}.{member}", "." + member]).Prepend(words[0]))];

    /// <summary>Makes the list. What scripts give to things of their own isn't the program's, though that may have the same name.</summary>
    public static void Write(string list, string scripts, IEnumerable<string> offered) {
        string[] classes = [.. offered], files = Directory.Exists(scripts) ? Directory.GetFiles(scripts, "*.lua", SearchOption.AllDirectories) : [];
        var codes = files.Where(static file => Path.GetFileName(file)[0] != '.').Order(StringComparer.Ordinal)
            .Select(file => (Path: Path.GetRelativePath(scripts, file).Replace('\\', '/'), Text: ScriptDoubts.CodeOf(File.ReadAllText(file)))).ToList();
        var known = Read(classes);
        foreach (var (_, text) in codes)
            foreach (Match made in Made().Matches(text)) {
                known.Remove(made.Groups["name"].Value);
                known.Remove("." + made.Groups["name"].Value);
            }
        File.WriteAllLines(list, classes.Concat(codes.Select(one => $"\t{one.Path}\t{string.Join(' ', NamesIn(one.Text).Where(known.Contains).Distinct())}")));
    }

    static IEnumerable<string> NamesIn(string code) =>
        Names().Matches(code).Concat(Members().Matches(code)).Select(static name => name.Value.Replace(':', '.'));

    [GeneratedRegex(@"(?:(?<!\.)[.:])?\b[A-Za-z_]\w*")]
    private static partial Regex Names();

    [GeneratedRegex(@"(?<![.:\w])[A-Za-z_]\w*[.:][A-Za-z_]\w*")]
    private static partial Regex Members();

    [GeneratedRegex(@"\bfunction\s+(?:\w+[.:])*(?<name>\w+)|(?<![.:\w])(?<name>[A-Za-z_]\w*)\s*=(?!=)")]
    private static partial Regex Made();
}
