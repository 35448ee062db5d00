namespace Engine;

/// <summary>What differs between an object and the one that it shall be like. Only generated code and the engine ask.</summary>
public sealed class StoredChanges {
    /// <summary>They are taken back; else only noticed.</summary>
    internal bool Undo;
    /// <summary>There are any.</summary>
    internal bool AreAny;

    internal StoredChanges() { }

    /// <summary>A member differs: true when it shall be as in the other one.</summary>
    public bool Takes() {
        AreAny = true;
        return Undo;
    }
}
