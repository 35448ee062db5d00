using System.Text.RegularExpressions;

namespace Kit.Tests;

/// <summary>Many scripts read what the camera and the player's figure know. Only their own set it: the others say what they want, by their functions.</summary>
public sealed class OwnFieldsTests {
    [Theory]
    [InlineData("eye")]
    [InlineData("hero")]
    public void No_other_script_sets_fields_of(string module) {
        const string start = @"(?:^|\bthen|\bdo|\belse|\bend|;|\))[ \t]*";        // of a statement: a table may have "x = eye.yaw, y = 0"
        var assignment = new Regex($@"{start}(?:[\w.]+\s*,\s*)*{module}\.\w+\s*(?:,\s*[\w.]+\s*)*=(?!=)", RegexOptions.Multiline);
        string own = Path.Combine("bay", module + ".lua");
        var scripts = Directory.GetFiles(Path.Combine(DocumentedExamplesTests.Project, "content/scripts"), "*.lua", SearchOption.AllDirectories);
        Assert.Matches(assignment, File.ReadAllText(scripts.Single(file => file.EndsWith(own, StringComparison.Ordinal))));
        Assert.Empty(
            from file in scripts
            where !file.EndsWith(own, StringComparison.Ordinal)
            let text = File.ReadAllText(file)
            where text.Contains($"\"bay.{module}\"", StringComparison.Ordinal)          // elsewhere the word means something else
            from Match found in assignment.Matches(text)
            select $"{Path.GetFileName(file)}: {found.Value.Trim()}");
    }
}
