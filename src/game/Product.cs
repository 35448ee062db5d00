namespace Client.Game;

/// <summary>What this game is called, by players and by their machines.</summary>
public static class Product {
    public const string Name = "Lantern Bay", Identifier = "lanternbay", Version = "1.0";
}
