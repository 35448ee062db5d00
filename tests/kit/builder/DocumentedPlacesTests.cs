using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Kit.Tests;

/// <summary>Whoever asks docs/where.md finds what it names.</summary>
public sealed partial class DocumentedPlacesTests {
    readonly Dictionary<string, (string Path, string Text)[]> read = [];

    [Fact]
    public void Each_place_is_there_and_has_the_names_behind_it() {
        string[] page = File.ReadAllLines(Path.Combine(DocumentedExamplesTests.Project, "docs/where.md"));
        var faults = new List<string>();
        int places = 0;
        for (int i = 0; i < page.Length; i++) {
            if (!page[i].StartsWith("- ", StringComparison.Ordinal)) continue;
            string? path = null, text = null;
            foreach (Match word in PathOrName().Matches(None().Replace(page[i], "none"))) {
                if (word.Groups["path"] is { Success: true } place) {
                    (path, places) = (place.Value, places + 1);
                    string file = Path.Combine(DocumentedExamplesTests.Project, path);
                    text = File.Exists(file) ? File.ReadAllText(file) : Directory.Exists(file) ? "" : null;
                    if (text == null) faults.Add($"docs/where.md:{i + 1}: there is no {path}");
                } else if (text != null && !IsIn(text, word.Groups["name"].Value))
                    faults.Add($"docs/where.md:{i + 1}: {path} doesn't have {word.Groups["name"].Value}");
            }
            if (path == null && !page[i].Contains("none", StringComparison.Ordinal)) faults.Add($"docs/where.md:{i + 1}: no place, and no \"none\"");
        }
        Assert.True(places > 300);
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    /// <summary>Behind each "none" stand words that the code would have if there were such a thing: "none (crouch in content/scripts/bay)".</summary>
    [Fact]
    public void What_is_said_not_to_be_there_is_not() {
        string[] page = File.ReadAllLines(Path.Combine(DocumentedExamplesTests.Project, "docs/where.md"));
        var faults = new List<string>();
        for (int i = 0; i < page.Length; i++) {
            if (!page[i].StartsWith("- ", StringComparison.Ordinal)) continue;
            if (BareNone().IsMatch(None().Replace(page[i], ""))) faults.Add($"docs/where.md:{i + 1}: a \"none\" without words: none (WORD, WORD in FOLDER)");
            foreach (Match none in None().Matches(page[i])) {
                var files = FilesOf(none.Groups["place"].Value);
                if (files.Length == 0) faults.Add($"docs/where.md:{i + 1}: there is no {none.Groups["place"]}");
                foreach (string word in none.Groups["words"].Value.Split(", ")) {
                    var there = new Regex($"(?<![A-Za-z]){Regex.Escape(word)}|{Regex.Escape(char.ToUpperInvariant(word[0]) + word[1..])}");
                    if (Array.Find(files, file => there.IsMatch(file.Text)).Path is { } found)
                        faults.Add($"docs/where.md:{i + 1}: is it true that there is none? {found} has \"{word}\"");
                }
            }
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    /// <summary>What is written in a folder, or in a single file.</summary>
    (string Path, string Text)[] FilesOf(string place) {
        if (read.TryGetValue(place, out var files)) return files;
        string path = Path.Combine(DocumentedExamplesTests.Project, place);
        IEnumerable<string> names = File.Exists(path) ? [path] : !Directory.Exists(path) ? []
            : Directory.EnumerateFiles(path, "*", SearchOption.AllDirectories)
                .Where(static file => Path.GetExtension(file) is ".cs" or ".lua" or ".json" or ".txt" or ".glsl");
        return read[place] = [.. names.Select(static file => (Path.GetRelativePath(DocumentedExamplesTests.Project, file), File.ReadAllText(file)))];
    }

    [Theory]
    [InlineData("jumping height", "bay/hero.lua `jump`")]                   // other endings, several words
    [InlineData("reconnect", "GameClientBuilder.cs `_backoffSeconds`")]     // its own word goes before those that only have it in them
    [InlineData("ripples", "splash.object.json `Ring`")]
    [InlineData("tone mapping", "lut.glsl `fit`")]                          // what a line says of its second place
    [InlineData("flipbook", "ParticleEmitter.cs `Sheet`")]                  // another name in the file before it
    [InlineData("run a single test", "docs/inside.md `--filter NAME`")]     // the command before it names a folder, too
    [InlineData("xyzzy", "Nothing has these words")]
    public void Everyday_words_lead_to_a_place(string words, string place) {
        if (OperatingSystem.IsWindows()) return;            // has no shell
        using var shell = Process.Start(new ProcessStartInfo("sh", ["docs/where", .. words.Split(' ')]) {
            WorkingDirectory = DocumentedExamplesTests.Project, RedirectStandardOutput = true
        })!;
        Assert.Contains(place, shell.StandardOutput.ReadToEnd().Split('\n')[0]);
    }

    // Not as a part of another name.
    static bool IsIn(string text, string name) => Regex.IsMatch(text, $@"(?:(?<!\w)|(?!\w)){Regex.Escape(name)}(?:(?!\w)|(?<!\w))");

    [GeneratedRegex(@"\bnone \((?<words>[^()]+) in (?<place>[^()]+)\)")]
    private static partial Regex None();

    [GeneratedRegex(@"\bnone\b")]
    private static partial Regex BareNone();

    // Commands may stand before the first path.
    [GeneratedRegex("`(?<name>[^`]+)`|(?<!\\S)(?<path>[^\\s`]*/[^\\s`;:,)]*)")]
    private static partial Regex PathOrName();
}
