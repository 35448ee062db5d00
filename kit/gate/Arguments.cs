namespace Gate;

/// <summary>Words of a command line, taken one after the other by whoever knows them.</summary>
sealed class Arguments(string[] words) {
    readonly List<string> _left = [.. words];

    public bool Flag(string name) => _left.Remove(name);

    /// <summary>The word behind the name; both "--port 1" and "--port=1" are fine.</summary>
    public string? Option(string name) {
        int at = _left.FindIndex(word => word == name || word.StartsWith(name + "=", StringComparison.Ordinal));
        if (at < 0) return null;
        string word = _left[at];
        _left.RemoveAt(at);
        if (word != name) return word[(name.Length + 1)..];
        if (at == _left.Count) throw new NotationException($"{name} needs a value.");
        string value = _left[at];
        _left.RemoveAt(at);
        return value;
    }

    public string? Word() {
        int at = _left.FindIndex(word => !word.StartsWith('-'));
        if (at < 0) return null;
        string word = _left[at];
        _left.RemoveAt(at);
        return word;
    }

    public static int Port(string text) => int.TryParse(text, out int port) && port is >= 0 and <= 65535 ? port : throw new NotationException($"'{text}' is no port.");

    public void End() {
        if (_left.Count > 0) throw new NotationException($"'{_left[0]}' is not understood; 'gate --help' says what is.");
    }
}
