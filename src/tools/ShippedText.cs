using Engine.Assets;

namespace Client.Tools;

/// <summary>Texts that come with the program, whatever the game loads later.</summary>
static class ShippedText {
    /// <summary>None when there is no such text.</summary>
    public static string? Find(string name) {
        foreach (var bundle in Bundle.All) if (bundle.Load<TextAsset>(name) is { } text) return text.Text.Trim();
        return null;
    }
}
