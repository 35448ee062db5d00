namespace Engine.UI;

/// <summary>Says once for each character that no font has it.</summary>
internal static class MissingCharacters {
    static readonly HashSet<int> told = [];

    public static void Tell(int codePoint, Font font) {
        if (told.Add(codePoint)) Log.Warning($"Font \"{font.Name}\" and those behind it have no character U+{codePoint:X4}", font);
    }

    public static void Forget() => told.Clear();
}
