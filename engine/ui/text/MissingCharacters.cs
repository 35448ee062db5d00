namespace Engine.UI;

/// <summary>Says once for each character that no font has it; those of a text in one line, since a player may write hundreds of them.</summary>
internal static class MissingCharacters {
    static readonly HashSet<int> told = [];
    static readonly List<string> untold = [];

    public static void Note(int codePoint) {
        if (told.Add(codePoint)) untold.Add($"U+{codePoint:X4}");
    }

    public static void Tell(Font font) {
        if (untold.Count == 0) return;
        string characters = string.Join(", ", untold);
        untold.Clear();
        Log.Warning($"Font \"{font.Name}\" and those behind it have no character {characters}", font);
    }

    public static void Forget() {
        told.Clear();
        untold.Clear();
    }
}
