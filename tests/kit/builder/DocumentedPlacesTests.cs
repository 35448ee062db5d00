/*
 * Holds docs/where.md and the script docs/where to what they promise. The first test reads the
 * list lines of the page, looks up each path in the project and then looks for the names that
 * follow it in that file's text. The second runs the script in a shell with everyday words and
 * compares its first answer.
 */
using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Kit.Tests;

/// <summary>Whoever asks docs/where.md finds what it names.</summary>
public sealed partial class DocumentedPlacesTests {
    [Fact]
    public void Each_place_is_there_and_has_the_names_behind_it() {
        string[] page = File.ReadAllLines(Path.Combine(DocumentedExamplesTests.Project, "docs/where.md"));
        var faults = new List<string>();
        int places = 0;
        for (int i = 0; i < page.Length; i++) {
            if (!page[i].StartsWith("- ", StringComparison.Ordinal)) continue;
            string? path = null, text = null;
            // Words are taken from left to right, and a name belongs to the last path before it on
            // the line.
            foreach (Match word in PathOrName().Matches(page[i])) {
                if (word.Groups["path"] is { Success: true } place) {
                    (path, places) = (place.Value, places + 1);
                    string file = Path.Combine(DocumentedExamplesTests.Project, path);
                    // A folder counts as there but has no text, so a name behind it is reported. A
                    // missing path gives null, which keeps the names behind it from being reported
                    // as well.
                    text = File.Exists(file) ? File.ReadAllText(file) : Directory.Exists(file) ? "" : null;
                    if (text == null) faults.Add($"docs/where.md:{i + 1}: there is no {path}");
                } else if (text != null && !IsIn(text, word.Groups["name"].Value))
                    faults.Add($"docs/where.md:{i + 1}: {path} doesn't have {word.Groups["name"].Value}");
            }
            if (path == null) faults.Add($"docs/where.md:{i + 1}: no place");
        }
        Assert.True(places > 300);
        // Shows the collected faults together, so one run is enough to mend the page.
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    [Theory]
    [InlineData("jumping height", "bay/hero.lua")]                          // other endings, several words
    [InlineData("how many players fit in", "GateOptions.cs `most_players`")]
    [InlineData("ray cast", "Physics.cs `RayCast`")]                        // only the code has it
    [InlineData("new quest", "docs/making.md: add a new person")]             // for whoever writes no code
    [InlineData("xyzzy", "Nothing has these words")]
    public void Everyday_words_lead_to_a_place(string words, string place) {
        if (OperatingSystem.IsWindows()) return;            // has no shell
        using var shell = Process.Start(new ProcessStartInfo("sh", ["docs/where", .. words.Split(' ')]) {
            WorkingDirectory = DocumentedExamplesTests.Project, RedirectStandardOutput = true
        })!;
        // The first line alone counts: the place has to be the script's best answer, not just
        // among its answers.
        Assert.Contains(place, shell.StandardOutput.ReadToEnd().Split('\n')[0]);
    }

    // Not as a part of another name.
    static bool IsIn(string text, string name) => Regex.IsMatch(text, $@"(?:(?<!\w)|(?!\w)){Regex.Escape(name)}(?:(?!\w)|(?<!\w))");

    // Commands may stand before the first path.
    [GeneratedRegex("`(?<name>[^`]+)`|(?<!\\S)(?<path>[^\\s`]*/[^\\s`;:,)]*)")]
    private static partial Regex PathOrName();
}
