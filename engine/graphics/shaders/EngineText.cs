using System.Text;
using System.Text.RegularExpressions;

namespace Engine.Graphics;

/// <summary>
/// What every shader can use, in pieces. A program gets only the functions that it calls: drivers read, and some keep, all that they are given,
/// and few programs need a tenth of it.
/// </summary>
internal sealed partial class EngineText {
    /// <summary>A function with all its forms has a number; what stands between functions has none.</summary>
    readonly record struct Piece(string Text, int Line, int Function);

    static EngineText? last;                            // every file has the same

    readonly string whole;
    readonly List<Piece> pieces = [];
    readonly Dictionary<string, int> numbers = [];
    readonly List<HashSet<int>> calls = [];             // of each function
    readonly HashSet<int> always = [];

    /// <summary>All of it.</summary>
    public string Whole => whole;

    /// <summary>Takes it off the text of a file, before which it stands.</summary>
    public static EngineText TakeFrom(ref string text) {
        int end = text.IndexOf("\n#line ", StringComparison.Ordinal) + 1;
        if (end == 0) end = text.Length;
        var found = Volatile.Read(ref last);
        if (found == null || !text.AsSpan(0, end).SequenceEqual(found.whole)) last = found = new(text[..end]);
        text = text[end..];
        return found;
    }

    EngineText(string text) {
        whole = text;
        var lines = text.Split('\n');                   // the first says which file it is, the last is empty
        int between = 1;
        for (int l = 1; l < lines.Length; l++) {
            if (FunctionHead.Match(lines[l]) is not { Success: true } head) continue;
            int first = l;
            for (int depth = Depth(lines[l]); depth > 0;) depth += Depth(lines[++l]);
            Add(lines, between, first, -1);
            if (!numbers.TryGetValue(head.Groups[1].Value, out int number)) numbers.Add(head.Groups[1].Value, number = numbers.Count);
            Add(lines, first, l + 1, number);
            between = l + 1;
        }
        Add(lines, between, lines.Length, -1);
        for (int i = 0; i < numbers.Count; i++) calls.Add([]);
        foreach (var piece in pieces) FindCalls(piece.Text, piece.Function < 0 ? always : calls[piece.Function]);
    }

    void Add(string[] lines, int first, int end, int function) {
        if (lines.AsSpan(first, end - first).ContainsAnyExcept("")) pieces.Add(new(string.Join('\n', lines, first, end - first) + "\n", first, function));
    }

    // "vec3 toWorld(vec3 point) {", also without a body: what comes later may be called.
    [GeneratedRegex(@"^\w+ (\w+)\(")]
    private static partial Regex FunctionHead { get; }

    static int Depth(string line) => line.AsSpan().Count('{') - line.AsSpan().Count('}');

    void FindCalls(ReadOnlySpan<char> text, HashSet<int> found) {
        var known = numbers.GetAlternateLookup<ReadOnlySpan<char>>();
        for (int i = 0; i < text.Length; i++) {
            if (!IsWord(text[i])) continue;
            int first = i;
            while (i < text.Length && IsWord(text[i])) i++;
            if (known.TryGetValue(text[first..i], out int number)) found.Add(number);
        }
    }

    static bool IsWord(char c) => char.IsAsciiLetterOrDigit(c) || c == '_';

    /// <summary>Adds what a program needs, whose own text follows. Every line keeps its number.</summary>
    public void AppendFor(string program, StringBuilder to) {
        var needed = new HashSet<int>(always);
        FindCalls(program, needed);
        var open = new Stack<int>(needed);
        while (open.TryPop(out int function)) foreach (int called in calls[function]) if (needed.Add(called)) open.Push(called);

        bool all = program.Contains("##");              // puts names together that can't be found
        int next = 0;
        foreach (var piece in pieces) {
            if (piece.Function >= 0 && !all && !needed.Contains(piece.Function)) continue;
            if (piece.Line != next) to.Append($"#line {piece.Line} 1\n");
            to.Append(piece.Text);
            next = piece.Line + piece.Text.AsSpan().Count('\n');
        }
    }
}
