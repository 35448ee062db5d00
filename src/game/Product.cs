namespace Client.Game;

/// <summary>
/// What this game is called, by players and by their machines. The version is the one that players read; with it rises that of content/builtin/cl_version.txt,
/// which testers read. Patches go by another one: see Client.Content.GameVersion.
/// </summary>
public static class Product {
    public const string Name = "Lantern Bay", Identifier = "lanternbay", Version = "1.0";
}
