namespace Kit;

/// <summary>
/// Words of a command line, taken one after the other by whoever knows them. What can't be understood throws a <see cref="FormatException"/>.
/// </summary>
sealed class Arguments(string[] words) {
    readonly List<string> left = [.. words];

    public bool Flag(string name) => left.Remove(name);

    /// <summary>The word behind the name; both "--port 1" and "--port=1" are fine.</summary>
    public string? Option(string name) {
        int at = left.FindIndex(word => word == name || word.StartsWith(name + "=", StringComparison.Ordinal));
        if (at < 0) return null;
        string word = left[at];
        left.RemoveAt(at);
        if (word != name) return word[(name.Length + 1)..];
        if (at == left.Count) throw new FormatException($"{name} needs a value");
        string value = left[at];
        left.RemoveAt(at);
        return value;
    }

    /// <summary>The next word that is no option. Ask for the options first, since their values look the same.</summary>
    public string? Word() {
        int at = left.FindIndex(word => !word.StartsWith('-'));
        if (at < 0) return null;
        string word = left[at];
        left.RemoveAt(at);
        return word;
    }

    /// <summary>Nothing may be left that nobody knew.</summary>
    public void End() {
        if (left.Count > 0) throw new FormatException($"'{left[0]}' is not understood; --help says what is");
    }
}
