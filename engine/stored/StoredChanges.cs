namespace Engine;

/// <summary>What differs between an object and the one that it was made from, and what becomes of it. Only generated code and the engine ask.</summary>
public sealed class StoredChanges {
    internal enum Task {
        /// <summary>Only to know whether there are any.</summary>
        Find,
        /// <summary>Its own code has made them: they stay.</summary>
        Keep,
        /// <summary>Others have made them, and they are taken back.</summary>
        Undo
    }

    HashSet<long>? kept;

    internal StoredChanges(Task task) => Now = task;

    internal Task Now;
    /// <summary>Whose they are: the number of the part, and of the class among its base classes.</summary>
    internal int Part, Level;
    /// <summary>Any were found or taken.</summary>
    internal bool AreAny;

    /// <summary>This member differs: true when it shall be as it was.</summary>
    public bool Takes(int member) {
        long key = (long)Part << 24 | (long)Level << 16 | (uint)member;
        if (Now == Task.Keep) (kept ??= []).Add(key);
        if (Now == Task.Keep || Now == Task.Undo && kept?.Contains(key) == true) return false;
        AreAny = true;
        return Now == Task.Undo;
    }
}
