using System.Text.RegularExpressions;

namespace Builder;

/// <summary>What is asked for by a name, as far as a call in a script tells. A file is no scene: few words are one.</summary>
enum Asked { Anything, File, Script, Scene, Rows }

/// <summary>A name in a script. When it goes on while the game runs, this is how it begins, and maybe how it ends.</summary>
readonly record struct AskedName(string Text, Asked For = Asked.Anything, bool GoesOn = false, string Ending = "");

/// <summary>A script word by word, to see what it asks for by name. Nothing is run: a variable may be whatever it gets anywhere.</summary>
sealed partial class ScriptWords {
    enum Kind { Text, Name, Keyword, Sign }

    /// <summary>A call that gets its name from a variable or another call, which are the words between.</summary>
    public readonly record struct Call(int Line, Asked For, int From, int To);

    /// <summary>These give back what they get. What others give comes from elsewhere.</summary>
    static readonly string[] passing = ["ipairs", "pairs", "rows", "format", "lower", "upper", "sub", "gsub", "tostring", "unpack"];

    static readonly string[] keywords = [
        "break", "do", "else", "elseif", "end", "for", "function", "goto", "if", "in", "local", "repeat", "return", "then", "until", "while"
    ];

    readonly List<(Kind Kind, string Value, int At)> words = [];
    readonly ILookup<string, int> places;               // where each word stands
    readonly HashSet<int> fields = [];                  // words that name a field where a table is written down
    readonly Dictionary<int, int> calls = [];           // where a function is written down for a call, the bracket of that
    readonly string script;

    public ScriptWords(string script) {
        this.script = script;
        foreach (Match word in Word().Matches(script)) {
            if (word.Groups["note"].Success) continue;
            var kind = word.Groups["text"].Success ? Kind.Text : !char.IsLetterOrDigit(word.Value[0]) && word.Value[0] != '_' ? Kind.Sign
                : keywords.Contains(word.Value) ? Kind.Keyword : Kind.Name;
            words.Add((kind, kind == Kind.Text ? word.Groups["text"].Value : word.Value, word.Index));
        }
        words.Add((Kind.Keyword, "", script.Length));
        places = Enumerable.Range(0, words.Count).Where(i => words[i].Kind != Kind.Text).ToLookup(i => words[i].Value);
        var brackets = new Stack<int>([-1]);
        for (int i = 0; i < words.Count; i++) {
            if (Opens(i)) brackets.Push(i);
            else if (Closes(i)) { if (brackets.Count > 1) brackets.Pop(); }
            else if (Is(brackets.Peek(), "{") && Is(i + 1, "=") && (Is(i - 1, "{") || Is(i - 1, ",") || Is(i - 1, ";"))) fields.Add(i);
            else if (Is(brackets.Peek(), "(") && Is(i, "function")) calls[i] = brackets.Peek();
        }
    }

    /// <summary>All texts, as names.</summary>
    public IEnumerable<AskedName> Names() {
        for (int i = 0; i < words.Count; i++) {
            if (words[i] is not (Kind.Text, { Length: > 0 } text, _)) continue;
            if (Is(i - 1, "..")) yield return new(text, Asked.File);
            else if (Gap().Split(text) is { Length: > 1 } parts) yield return new(parts[0], AskedBy(i), true, parts[^1]);
            else if (Is(i + 1, "..")) yield return new(text, AskedBy(i), true, EndingOf(i, EndOf(i)));
            else yield return new(text, AskedBy(i));
        }
    }

    /// <summary>Calls that load something whose name doesn't begin with a text there.</summary>
    public IEnumerable<Call> Unnamed() {
        for (int i = 0; i < words.Count; i++) {
            if (words[i].Kind != Kind.Name || !Is(i + 1, "(") && !Is(i + 1, ",") || IsDefined(i) || !Loads().IsMatch(PathTo(i))) continue;
            int from = i + 2;
            if (Is(i, "PlayByChannel")) from = EndOf(from) + 1;
            int first = from;
            while (Is(first, "(")) first++;
            if (first < words.Count && words[first].Kind != Kind.Text)
                yield return new(script.AsSpan(0, words[i].At).Count('\n') + 1, AskedBy(i + 2), from, EndOf(from));
        }
    }

    /// <summary>What the name of such a call can be, or begin with; empty when it comes from elsewhere.</summary>
    public IEnumerable<AskedName> NamesFor(Call call, IReadOnlyCollection<ScriptWords> scripts) {
        var texts = new HashSet<string>();
        Gather(call.From, call.To, scripts, [], texts);
        bool goesOn = Enumerable.Range(call.From, call.To - call.From).Any(i => Is(i, ".."));
        return texts.Select(text => new AskedName(text, call.For, goesOn, EndingOf(call.From, call.To)));
    }

    void Gather(int from, int to, IReadOnlyCollection<ScriptWords> scripts, HashSet<(ScriptWords?, string)> known, HashSet<string> texts) {
        var isElsewhere = new Stack<bool>([false]);     // for each open bracket: it belongs to a call that gives something else
        for (int i = from; i < to; i++) {
            var (kind, value, _) = words[i];
            bool isPassed = !isElsewhere.Peek() && (i == from || words[i - 1].Kind != Kind.Name || IsOperator(i - 1) || passing.Contains(words[i - 1].Value));
            if (Opens(i)) isElsewhere.Push(value == "[" ? isElsewhere.Peek() : !isPassed);
            else if (Closes(i)) { if (isElsewhere.Count > 1) isElsewhere.Pop(); }
            else if (kind == Kind.Text && isPassed && !Is(i - 1, "..") && Gap().Split(value)[0] is { Length: > 0 } text) texts.Add(text);
            else if (kind == Kind.Name && !isElsewhere.Peek()) {
                bool isField = Is(i - 1, ".") || Is(i - 1, ":");         // others may set it, too
                if (!known.Add((isField ? null : this, value))) continue;
                foreach (var one in isField ? scripts : [this])
                    foreach (var (by, first, last) in one.Givers(value, isField, scripts)) by.Gather(first, last, scripts, known, texts);
            }
        }
    }

    // Where a variable, a field or a parameter gets what it is, and what a function says.
    IEnumerable<(ScriptWords By, int From, int To)> Givers(string name, bool isField, IReadOnlyCollection<ScriptWords> scripts) {
        foreach (int i in places[name]) {
            if (isField != (fields.Contains(i) || Is(i - 1, ".") || Is(i - 1, ":"))) continue;
            if (IsDefined(i)) yield return (this, i + 1, EndOfBlock(i + 1, 1));
            else if (ListWith(i) is { } list) {
                string function = words[list - 1].Value;
                if (calls.TryGetValue(list - 1, out int call)) yield return (this, call + 1, list - 1);         // each(names, function(name) … end)
                else if (function == "function") function = words[list - 3].Value;
                foreach (var one in scripts) foreach (var (from, to) in one.CallsOf(function)) yield return (one, from, to);
            } else if (Is(i - 1, "(") && Is(i - 2, "insert")) yield return (this, i + 1, EndOfList(i + 2));
            else {
                int next = i + 1;
                while (Is(next, "[")) next = EndOf(next + 1) + 1;
                while (Is(next, ",") || Is(next, "<") && Is(next + 2, ">")) next += Is(next, "<") ? 3 : 2;
                if (Is(next, "=") || Is(next, "in")) yield return (this, next + 1, fields.Contains(i) ? EndOf(next + 1) : EndOfList(next + 1));
            }
        }
    }

    // The bracket before the parameters of a function, if this is one of them.
    int? ListWith(int parameter) {
        int at = parameter - 1;
        while (Is(at, ",")) at -= 2;
        return Is(at, "(") && (Is(at - 1, "function") || IsDefined(at - 1)) ? at : null;
    }

    IEnumerable<(int From, int To)> CallsOf(string function) {
        foreach (int i in places[function]) {
            if (IsDefined(i)) continue;
            if (words[i + 1].Kind == Kind.Text) yield return (i + 1, i + 2);
            else if (Is(i + 1, "(")) yield return (i + 2, EndOfList(i + 2));
        }
    }

    // ---- how Lua is written ----

    bool Is(int at, string word) => at >= 0 && at < words.Count && words[at].Kind != Kind.Text && words[at].Value == word;
    bool Opens(int at) => Is(at, "(") || Is(at, "{") || Is(at, "[");
    bool Closes(int at) => Is(at, ")") || Is(at, "}") || Is(at, "]");
    bool IsOperator(int at) => Is(at, "and") || Is(at, "or") || Is(at, "not");

    string PathTo(int name) {
        string path = words[name].Value;
        for (int at = name - 1; (Is(at, ".") || Is(at, ":")) && at > 0; at -= 2) path = words[at - 1].Value + "." + path;
        return path;
    }

    // "function name", "function of.it.name"
    bool IsDefined(int name) {
        while (Is(name - 1, ".") || Is(name - 1, ":")) name -= 2;
        return Is(name - 1, "function");
    }

    Asked AskedBy(int name) {
        int by = name - 1;
        while (Is(by, "(") || Is(by, ",") && Loads().IsMatch(PathTo(by - 1))) by--;           // pcall(require, "tide.isle")
        return by < 0 ? Asked.File : PathTo(by) switch {
            "require" => Asked.Script, "Scene.load" => Asked.Scene, "Asset.rows" => Asked.Rows, _ => Asked.File
        };
    }

    string EndingOf(int from, int to) => to - from > 2 && words[to - 1].Kind == Kind.Text && Is(to - 2, "..") ? words[to - 1].Value : "";

    // An expression ends with what can't be a part of it, or where another one begins with nothing between.
    int EndOf(int from) {
        int depth = 0;
        for (int i = from; i < words.Count; i++) {
            if (Is(i, "function")) i = EndOfBlock(i, 0);
            else if (Opens(i)) depth++;
            else if (Closes(i)) { if (depth-- == 0) return i; }
            else if (depth == 0 && (words[i].Kind == Kind.Keyword || Is(i, ",") || Is(i, ";") || Is(i, "="))) return i;
            else if (depth == 0 && i > from && words[i].Kind == Kind.Name && !IsOperator(i) && !IsOperator(i - 1)
                && (words[i - 1].Kind != Kind.Sign || Closes(i - 1))) return i;
        }
        return words.Count - 1;
    }

    int EndOfList(int from) {
        int end = EndOf(from);
        while (Is(end, ",")) end = EndOf(end + 1);
        return end;
    }

    int EndOfBlock(int from, int depth) {
        for (int i = from; i < words.Count; i++) {
            if (Is(i, "function") || Is(i, "do") || Is(i, "if") || Is(i, "repeat")) depth++;
            if ((Is(i, "end") || Is(i, "until")) && --depth == 0) return i;
        }
        return words.Count - 1;
    }

    [GeneratedRegex("""
        (?<note>--\[(?<level>=*)\[.*?\]\k<level>\]|--[^\n]*)
        |"(?<text>(?:\\.|[^"\\\n])*)"|'(?<text>(?:\\.|[^'\\\n])*)'|\[(?<level>=*)\[(?<text>.*?)\]\k<level>\]
        |\d[\w.]*|\w+|\.\.\.?|[=~<>]=|\S
        """, RegexOptions.Singleline | RegexOptions.IgnorePatternWhitespace)]
    private static partial Regex Word();

    // What string.format fills in.
    [GeneratedRegex(@"%[-+ #0]*\d*(?:\.\d+)?[a-zA-Z]")]
    private static partial Regex Gap();

    [GeneratedRegex(@"^(require|(Scene|Asset)\.load|Asset\.rows|VideoManager\.Instance\.Play)$|\.(PlayByChannel|AllocGfx|(Load|PoolLoad)(UObject|ObjectType|Scene)\w+)$")]
    private static partial Regex Loads();
}
