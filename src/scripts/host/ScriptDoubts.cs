using System.Text.RegularExpressions;
using Client.Scripts;
using Engine;

namespace Client.Scripts;

/// <summary>Finds what Lua takes without a word though it does nothing, so that nobody looks for the mistake in the picture.</summary>
public static partial class ScriptDoubts {
    /// <summary>The lines of a script where something was meant otherwise. Another script of the folder may use what this one defines.</summary>
    public static List<(int Line, string Text)> In(string script, string folder) {
        string code = CodeOf(script);
        var found = new List<(int, string)>();
        foreach (Match function in Function().Matches(code))
            if (Missed(function.Groups["name"].Value, function.Groups["local"].Success, code, folder) is { } meant)
                found.Add((LineOf(function.Groups["name"]), meant));
        foreach (Match part in Part().Matches(code))
            if (IsOfProgram(part.Groups["of"].Value, code))
                found.Add(
                    (LineOf(part), $"nothing changes here: {part.Groups["member"]} gives a copy. Change that, and then set {part.Groups["member"]} to it"));
        found.AddRange(HiddenNames.In(script));
        return found;

        int LineOf(Capture at) => code.AsSpan(0, at.Index).Count('\n') + 1;
    }

    /// <summary>Without what comments and texts say, which keep their places.</summary>
    internal static string CodeOf(string script) => Ignored().Replace(script, static m => Any().Replace(m.Value, m.Value[0] == '-' ? " " : "_"));

    // A function that nobody calls, though it is named like one that the program calls.
    static string? Missed(string name, bool isLocal, string code, string folder) {
        bool isCalled = SceneScripts.Called.Contains(name);
        if (isCalled && !isLocal) return null;
        string hint = isCalled ? ": leave out \"local\"" : Spelling.Hint(name, SceneScripts.Called);
        var mention = new Regex($@"(?<![.:\w]){name}\b(?!\s*=[^=])");         // no part of a table
        return hint.StartsWith(':') && mention.Count(code) == 1 && (isLocal || !IsUsedElsewhere(name, mention, folder))
            ? $"nobody calls the function \"{name}\"{hint}" : null;
    }

    // The script itself is among them. An editor's lock beside them begins with a dot, and is no file that one could read.
    static bool IsUsedElsewhere(string name, Regex mention, string folder) =>
        Directory.Exists(folder) && Directory.EnumerateFiles(folder, "*.lua", SearchOption.AllDirectories)
            .Where(static file => Path.GetFileName(file)[0] != '.').Select(static file => Ignored().Replace(File.ReadAllText(file), " "))
            .Count(code => mention.IsMatch(code) && !Regex.IsMatch(code, $@"\blocal\b[^\n=]*\b{name}\b")) > 1;

    // Tables of scripts have parts that can be set. What the program has gives copies of its places and colours.
    static bool IsOfProgram(string of, string code) =>
        OfProgram().IsMatch(of)
            || Regex.IsMatch(of, @"^\w+$") && Regex.Matches(code, $@"(?<![.:\w]){of}[ \t]*=(?!=)[ \t]*([^\n;]*)") is { Count: > 0 } values
            && values.All(static v => OfProgram().IsMatch(v.Groups[1].Value.TrimEnd()));

    internal const string Texts = @"--\[(=*)\[.*?\]\1\]|--[^\n]*|\[(=*)\[.*?\]\2\]|""(?:\\.|[^""\\\n])*""|'(?:\\.|[^'\\\n])*'";

    [GeneratedRegex(Texts, RegexOptions.Singleline)]
    private static partial Regex Ignored();

    [GeneratedRegex(@"[^\n]")]
    private static partial Regex Any();

    [GeneratedRegex(@"(?<local>\blocal\s+)?\bfunction\s+(?<name>\w+)\s*\(")]
    private static partial Regex Function();

    [GeneratedRegex(@"(?<of>[\w.:()\[\]]*[\w)\]])\.(?<member>\w+)\.[xyzwrgba]\s*=(?!=)")]
    private static partial Regex Part();

    [GeneratedRegex(@"(?:^|[.\s(])transform(?:\.\w+)*$|:(?:get|add|instantiate)\s*\([^()]*\)$|\bfindObject\s*\([^()]*\)$")]
    private static partial Regex OfProgram();
}
