namespace Engine.Inputs;

/// <summary>A key with up to two others that are held, taken from its text.</summary>
sealed class Binding {
    Binding(Key key, Key first, Key second) => (Key, First, Second) = (key, first, second);

    public Key Key { get; }
    public Key First { get; }
    public Key Second { get; }

    /// <summary>How many keys have to be held before.</summary>
    public int Length => (First != Key.None ? 1 : 0) + (Second != Key.None ? 1 : 0);

    /// <summary>It holds its action down.</summary>
    public bool IsDown;

    /// <summary>None when a key is unknown or there are too many.</summary>
    public static Binding? Read(string? text) {
        if (string.IsNullOrEmpty(text)) return null;
        var keys = text.Split('+');
        if (keys.Length > 3) return null;
        var found = new Key[3];
        for (int i = 0; i < keys.Length; i++) if ((found[i] = Input.KeyAt(keys[^(i + 1)].Trim())) == Key.None) return null;
        return new(found[0], found[1], found[2]);
    }

    public override string ToString() {
        string text = Input.DisplayName(Key);
        if (First != Key.None) text = Input.DisplayName(First) + "+" + text;
        return Second != Key.None ? Input.DisplayName(Second) + "+" + text : text;
    }
}
