namespace Client.Game;

/// <summary>
/// What this game is called, by players and by their machines. Players read the version while an update comes, testers that of
/// content/builtin/cl_version.txt, which rises with it. Patches go by another one: see Client.Content.GameVersion.
/// </summary>
public static class Product {
    public const string Name = "Lantern Bay", Identifier = "lanternbay", Version = "1.0";
}
