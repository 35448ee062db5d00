namespace Client.Content;

/// <summary>What content needs and is: the oldest program for it, the program that it was made for, and its patch.</summary>
public sealed class Version {
    public uint Engine, Game, Patch;

    public override string ToString() => $"{Engine}.{Game}.{Patch}";
}
