using System.Globalization;
using System.Text.RegularExpressions;
using Engine;

namespace Client.Base;

/// <summary>
/// A text with a row in each line, and above them the forms that rows may have. Whoever writes one sees there what goes where:
/// <code>
/// # What the stall sells.
/// #= &lt;thing:ui/things&gt; &lt;price:count&gt;
/// Lantern 12
/// </code>
/// Between a name and its value's kind stands a colon: "count", "number", "text" with blanks, "places" as x y z with &gt; or | between them, or the
/// path of another table, one of whose rows must begin with it; without a kind it is a word. What stands outside of &lt;&gt; stands so in the row. A name
/// that comes several times has a list, such as a text in each language. Indented rows belong to the one above them, and have forms of their own.
/// A row that fits none is a fault; the others count.
/// </summary>
public sealed partial class TextTable {
    const string FormMark = "#=";

    /// <summary>A row: what stands under each name, as text, number, whole number, or a list of these.</summary>
    public sealed record Row(int Line, Dictionary<string, object> Values, List<Row> Below);

    public sealed record Fault(int Line, string Text);

    public List<Row> Rows { get; } = [];
    public List<Fault> Faults { get; } = [];

    readonly List<Form> forms = [];
    bool hasBrokenForm;                                 // it may be that of rows which fit no other
    Row? above;                                         // none while that is a fault
    readonly Func<string, string?> open;
    readonly Dictionary<string, HashSet<string>?> others = [];

    /// <summary>Reads a table. The function gives the text of another one; none when it is missing.</summary>
    public TextTable(string text, Func<string, string?> open) {
        this.open = open;
        int number = 0;
        foreach (string line in text.TrimStart('\uFEFF').Split('\n')) {
            number++;
            string row = line.TrimEnd();
            if (row.StartsWith(FormMark, StringComparison.Ordinal)) {
                try { forms.Add(new(row[FormMark.Length..])); } catch (FormatException e) {
                    Faults.Add(new(number, e.Message));
                    hasBrokenForm = true;
                }
            } else if (row.Length > 0 && row.TrimStart() is var said && said[0] != '#' && !said.StartsWith("//", StringComparison.Ordinal)) Read(row, number);
        }
    }

    /// <summary>Whether a text says which forms its rows have.</summary>
    public static bool IsTable(string text) => text.StartsWith(FormMark, StringComparison.Ordinal) || text.Contains("\n" + FormMark, StringComparison.Ordinal);

    void Read(string line, int number) {
        bool isBelow = char.IsWhiteSpace(line[0]);
        var fitting = forms.FindAll(f => f.IsBelow == isBelow);
        if (fitting.Count == 0 && hasBrokenForm) return;
        // What went wrong last was meant.
        (int Part, string Text) worst = (-1, fitting.Count == 0 ? "no form above allows a row here" : "");
        foreach (var form in fitting) {
            var attempt = new Attempt(this, form, line);
            if (attempt.Run() is not { } values) {
                if (attempt.Part > worst.Part) worst = (attempt.Part, attempt.Fault);
                continue;
            }
            var row = new Row(number, values, []);
            if (isBelow) above?.Below.Add(row); else Rows.Add(above = row);
            return;
        }
        var words = fitting.FindAll(static f => f.Parts[0].IsWord);
        string first = line.Split((char[]?)null, 2, StringSplitOptions.RemoveEmptyEntries)[0];
        if (worst.Part == 0 && words.Count == fitting.Count && words.Count > 1)
            worst.Text = $"nobody knows \"{first}\"{Spelling.Hint(first, words.Select(static f => f.Parts[0].Text))}";
        Faults.Add(new(number, worst.Text));
        if (!isBelow) above = null;
    }

    /// <summary>What the rows of another table begin with; none when there is no such table.</summary>
    HashSet<string>? FirstOf(string path) {
        if (others.TryGetValue(path, out var first)) return first;
        var rows = open(path)?.Split('\n').Where(static l => l.Length > 0 && char.IsLetter(l[0]));
        return others[path] = rows?.Select(static l => l.Split((char[]?)null, 2)[0]).ToHashSet();
    }

    /// <summary>A value, or something that stands in each row as it is.</summary>
    readonly record struct Part(string Text, string? Kind) {
        public bool IsWord => Kind == null && char.IsLetter(Text[0]);
    }

    sealed class Form {
        static readonly string[] Kinds = ["word", "count", "number", "text", "places"];

        public readonly string Text;
        public readonly bool IsBelow;
        public readonly List<Part> Parts = [];
        public readonly HashSet<string> Lists;

        public Form(string text) {
            // One blank stands between the mark and the form.
            IsBelow = text.StartsWith("  ", StringComparison.Ordinal) || text.Contains('\t');
            Text = text.Trim();
            foreach (Match part in PartOfForm().Matches(Text)) {
                string kind = part.Groups["kind"] is { Success: true, Value: var given } ? given : "word";
                Parts.Add(part.Groups["name"] is { Success: true, Value: var name } ? new(name, kind) : new(part.Value, null));
            }
            if (Parts.Find(static p => p.Kind is { } kind && !Kinds.Contains(kind) && !kind.Contains('/')) is { Kind: { } odd })
                throw new FormatException($"\"{odd}\" is no kind of value{Spelling.Hint(odd, ["count", "number", "text", "places"])}");
            foreach (var (part, next) in Parts.Zip(Parts.Skip(1))) {
                if (part.Kind is not ("text" or "places") || next.Kind == null) continue;
                throw new FormatException($"\"{part.Text}\" goes on to the end of the row, and leaves nothing for \"{next.Text}\": "
                    + "write a | between them, in the rows, too");
            }
            if (Parts.Count == 0) throw new FormatException("expected the form of a row, such as \"#= <thing> <price:count>\"");
            Lists = [.. Parts.Where(static p => p.Kind != null).GroupBy(static p => p.Text).Where(static g => g.Count() > 1).Select(static g => g.Key)];
        }
    }

    /// <summary>One row, read by one form.</summary>
    ref struct Attempt(TextTable table, Form form, string line) {
        public int Part { get; private set; }
        public string Fault { get; private set; } = "";
        int at;

        public Dictionary<string, object>? Run() {
            var values = new Dictionary<string, object>();
            for (; Part < form.Parts.Count; Part++) {
                while (at < line.Length && char.IsWhiteSpace(line[at])) at++;
                var part = form.Parts[Part];
                if (part.Kind == null) {
                    if (!Skip(part)) return Fail($"\"{part.Text}\"");
                    continue;
                }
                string found = Take(part);
                if (Value(part, found) is not { } value) return null;
                if (!form.Lists.Contains(part.Text)) values[part.Text] = value;
                else if (values.TryGetValue(part.Text, out object? list)) ((List<object>)list).Add(value);
                else values[part.Text] = new List<object> { value };
            }
            return line.AsSpan(at).IsWhiteSpace() ? values : Fail("its end");
        }

        bool Skip(Part part) {
            int end = at + part.Text.Length;
            if (!line.AsSpan(at).StartsWith(part.Text, StringComparison.Ordinal)) return false;
            if (part.IsWord && end < line.Length && !char.IsWhiteSpace(line[end])) return false;
            at = end;
            return true;
        }

        // Texts go on to what stands behind them in the form, words also to a blank.
        string Take(Part part) {
            string? next = Part + 1 < form.Parts.Count && form.Parts[Part + 1] is { Kind: null } mark ? mark.IsWord ? $" {mark.Text} " : mark.Text : null;
            int end = next == null ? line.Length : line.IndexOf(next, at, StringComparison.Ordinal) is >= 0 and var found ? found : line.Length;
            if (part.Kind is not ("text" or "places")) {
                int blank = at;
                while (blank < end && !char.IsWhiteSpace(line[blank])) blank++;
                end = blank;
            }
            string taken = line[at..end].Trim();
            (start, at) = (at, end);
            return taken;
        }
        int start;

        object? Value(Part part, string found) {
            bool isNumber = double.TryParse(found, NumberStyles.Float, CultureInfo.InvariantCulture, out double number) && double.IsFinite(number);
            switch (part.Kind) {
                case "count":
                    bool isCount = isNumber && number >= 0 && number <= int.MaxValue && number == Math.Floor(number);
                    return isCount ? (int)number : Expected(part, "a whole number");
                case "number": return isNumber ? number : Expected(part, "a number");
                case "places": return PlacesOnly().IsMatch(found) ? found : Expected(part, "x y z, with > or | between several,");
            }
            if (found.Length == 0 || found == "|") return Expected(part, part.Kind == "text" ? "a text" : "a word");
            if (part.Kind == "text" && Part == form.Parts.Count - 1 && form.Parts.Contains(new("|", null)) && found.IndexOf('|') is >= 0 and var more) {
                at = start + line.AsSpan(start).IndexOf(found) + more;
                return Fail("its end");
            }
            if (part.Kind is "text" or "word") return found;
            var known = table.FirstOf(part.Kind!);
            if (known == null) return Fail($"a \"{part.Text}\" out of {part.Kind}.txt, which isn't there,");
            if (known.Contains(found)) return found;
            at = start;
            Fault = $"{part.Kind}.txt has no \"{found}\"{Near(found, known)}";
            return null;
        }

        // Things of one kind often differ only behind a "#".
        static string Near(string found, HashSet<string> known) {
            static string Kind(string name) => name.Split('#')[0];
            const string write = ": write \"";
            string hint = Spelling.Hint(Kind(found), known.Select(Kind));
            if (!hint.StartsWith(write, StringComparison.Ordinal)) return hint;
            var all = known.Where(k => Kind(k) == hint[write.Length..^1]).Order(StringComparer.Ordinal).ToList();
            return all.Count == 1 ? $"{write}{all[0]}\"" : $"; there are {string.Join(", ", all)}";
        }

        object? Expected(Part part, string kind) {
            at = start;
            return Fail($"{kind} as \"{part.Text}\"");
        }

        Dictionary<string, object>? Fail(string expected) {
            string rest = line[at..].Trim();
            Fault = $"expected {expected} {(rest.Length == 0 ? "at the end" : $"at \"{(rest.Length > 40 ? rest[..40] + "…" : rest)}\"")}: a row is {form.Text}";
            return null;
        }
    }

    [GeneratedRegex("<(?<name>[A-Za-z]+)(:(?<kind>[^>]+))?>|[A-Za-z]+|[^\\sA-Za-z<]")]
    private static partial Regex PartOfForm();

    [GeneratedRegex(@"^-?[\d.]+(\s+-?[\d.]+){2}(\s*[>|]\s*-?[\d.]+(\s+-?[\d.]+){2})*$")]
    private static partial Regex PlacesOnly();
}
