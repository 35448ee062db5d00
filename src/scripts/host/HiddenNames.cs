using System.Text.RegularExpressions;

namespace Client.Scripts;

/// <summary>
/// Finds locals that hide others of the same script: whoever reads or sets one of them easily means the other. It goes through blocks and names
/// as Lua does, and stays calm where Lua would complain.
/// </summary>
sealed partial class HiddenNames {
    sealed class Local(string name, int at) {
        public readonly string Name = name;
        public readonly int At = at;
        public Local? Hidden;
        public int Depth, Said;                                             // the last word that says it
        public bool IsAlone, TakesHidden, IsMeant;
    }

    readonly List<(string Word, int At)> words = [];                        // the last is empty
    readonly Dictionary<string, Local> known = [];
    readonly Stack<Local> open = [];
    readonly List<(int Line, string Text)> found = [];
    readonly string script;
    int next, depth;

    HiddenNames(string script) {
        this.script = script;
        foreach (var word in Words().EnumerateMatches(script))
            if (!script.AsSpan(word.Index).StartsWith("--")) words.Add((script.Substring(word.Index, word.Length), word.Index));
        words.Add(("", script.Length));
        while (Word != "") Block([]);
    }

    /// <summary>The lines where a name means something else than before, and what to do.</summary>
    public static IEnumerable<(int Line, string Text)> In(string script) => new HiddenNames(script).found.Order();

    string Word => words[next].Word;

    string Take() => Word == "" ? "" : words[next++].Word;

    // Up to its end, with those that follow by "else".
    void Block(List<Local> names) {
        int before = open.Count;
        depth++;
        names.ForEach(Declare);
        while (Word is not ("end" or "else" or "elseif" or "until" or "")) Statement();
        string end = Take();
        if (end == "until") Values();                                       // says names of the block, too
        while (open.Count > before) Forget(open.Pop());
        depth--;
        if (end == "elseif") Values();
        if (end == "else") Block([]);
    }

    void Statement() {
        switch (Take()) {
            case "do" or "then" or "repeat": Block([]); break;
            case "if" or "while": Values(); break;
            case "for":
                var each = Names();
                Take();
                Values();
                Take();
                Block(each);
                break;
            case "function": Function(); break;
            case "local" when Word == "function":
                Take();
                Names().ForEach(Declare);
                Function();
                break;
            case "local": Declaration(); break;
            case "return" or "break" or "goto" or ";" or "::": break;
            default:
                next--;
                Values();
                break;
        }
    }

    void Declaration() {
        var names = Names();
        int from = next;
        if (Word == "=") Values();
        foreach (var name in names) {
            Declare(name);
            name.IsAlone = names.Count == 1;
            name.TakesHidden = name.Hidden?.Said > from;                    // local place = place or home
            name.IsMeant = names.Count > 1 && name.Hidden?.Depth == depth;  // local isDone, answer = …, once more for another call
        }
    }

    // From what stands before its brackets on.
    void Function() {
        while (Word is not ("(" or "")) Take();
        Take();
        var names = Names();
        while (Take() is not (")" or "")) { }
        Block(names);
    }

    List<Local> Names() {
        List<Local> names = [];
        while (IsName(Word)) {
            names.Add(new(Word, words[next++].At));
            if (Word == "<") while (Take() is not (">" or "")) { }          // <const>
            if (Word != ",") break;
            Take();
        }
        return names;
    }

    // Up to the next statement: one begins where a word follows a whole value.
    void Values() {
        bool isWhole = false;
        for (int brackets = 0; Word != "";) {
            if (brackets == 0 && (Word is ";" or "::" || isWhole && IsName(Word) && Word is not ("and" or "or"))) return;
            bool isPart = next > 0 && words[next - 1].Word is "." or ":";
            string word = Take();
            if (word == "function") Function();
            else if (!isPart && (brackets == 0 || Word != "=") && known.TryGetValue(word, out var local)) local.Said = next;
            brackets += word is "(" or "[" or "{" ? 1 : word is ")" or "]" or "}" ? -1 : 0;
            isWhole = word is not ("and" or "or" or "not")
                && (char.IsAsciiLetterOrDigit(word[^1]) || word is [.., '_' or '"' or '\'' or ')' or ']' or '}'] or "...");
        }
    }

    static bool IsName(string word) => word != "" && (char.IsAsciiLetter(word[0]) || word[0] == '_');

    void Declare(Local local) {
        local.Hidden = known.GetValueOrDefault(local.Name);
        local.Depth = depth;
        known[local.Name] = local;
        open.Push(local);
    }

    void Forget(Local local) {
        if (local.Hidden is not { } hidden) {
            known.Remove(local.Name);
            return;
        }
        known[local.Name] = hidden;
        if (local.IsMeant || local.TakesHidden && local.Said > 0 || local.Name[0] == '_' || local.Name == "self") return;
        string other = local.IsAlone ? ", or leave out \"local\"" : "";
        found.Add((LineOf(local), $"here \"{local.Name}\" isn't the one of line {LineOf(hidden)}: give it another name{other}"));
    }

    int LineOf(Local local) => script.AsSpan(0, local.At).Count('\n') + 1;

    [GeneratedRegex(ScriptDoubts.Texts + @"|[A-Za-z_]\w*|\d[\w.]*|\.{2,3}|==|::|\S", RegexOptions.Singleline)]
    private static partial Regex Words();
}
