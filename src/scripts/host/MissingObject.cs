using System.Text;
using System.Text.RegularExpressions;
using Engine;
using Engine.Scenes;

namespace Client.Scripts;

/// <summary>Most of what is nil in a script was looked for in its scene, by a name that nothing there has. The error only knows the line.</summary>
static partial class MissingObject {
    /// <summary>The rest of an error's text: what was looked for in vain, and what may be meant. Empty when it is something else.</summary>
    public static string Hint(string error) {
        if (Fault().Match(error) is not { Success: true } fault || ScriptSource.LoadLuaBytesFromFile(fault.Groups[1].Value) is not { } code) return "";
        string[] lines = Encoding.UTF8.GetString(code).Split('\n');
        string variable = fault.Groups[3].Value;
        // A variable was given its value there or further up.
        for (int at = Math.Min(int.Parse(fault.Groups[2].Value), lines.Length) - 1; at >= 0; at--) {
            if (variable.Length > 0 && !Regex.IsMatch(lines[at], $@"(?<!\.)\b{variable}(\s*,\s*\w+)*\s*=(?!=)")) continue;
            var asked = Search().Matches(lines[at]).Select(static s => s.Groups[1].Value);
            return asked.FirstOrDefault(static name => Scene.FindObject(name) == null) is { } lost ? Told(lost) : "";
        }
        return "";
    }

    static string Told(string name) {
        if (Scene.FindObject(name, includeInactive: true) != null) return $"; \"{name}\" is hidden: write findObject(\"{name}\", true)";
        var names = Scene.All.SelectMany(static s => Enumerable.Range(0, s.RootCount).SelectMany(i => Names(s.Root(i).Transform))).ToHashSet();
        return names.Contains(name) ? $"; \"{name}\" was destroyed in this frame" : $"; the scene has no object \"{name}\"{Spelling.Hint(name, names)}";
    }

    static IEnumerable<string> Names(Transform from) => Enumerable.Range(0, from.ChildCount).SelectMany(i => Names(from.Child(i))).Prepend(from.Name);

    [GeneratedRegex(@"^([\w.]+):(\d+): attempt to index a nil value(?: \((?:local|upvalue|global) '(\w+)'\))?$")]
    private static partial Regex Fault();

    [GeneratedRegex("""findObject\s*\(?\s*["']([^"']+)["']""")]
    private static partial Regex Search();
}
