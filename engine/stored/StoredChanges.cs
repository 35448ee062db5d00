namespace Engine;

/// <summary>What differs between an object and the one that it shall be like. Only generated code and the engine ask.</summary>
public sealed class StoredChanges {
    /// <summary>They are taken back; else only noticed.</summary>
    internal bool Undo;
    /// <summary>There are any.</summary>
    internal bool AreAny;
    /// <summary>The class whose members are looked at, counted from the base.</summary>
    internal int Level;
    /// <summary>Gathers which members differ.</summary>
    internal HashSet<(int Level, int Member)>? Seen;
    /// <summary>Only these are taken back.</summary>
    internal HashSet<(int Level, int Member)>? Only;

    internal StoredChanges() { }

    /// <summary>A member differs: true when it shall be as in the other one.</summary>
    public bool Takes(int member = 0) {
        AreAny = true;
        Seen?.Add((Level, member));
        return Only?.Contains((Level, member)) ?? Undo;
    }
}
