namespace Engine.Graphics;

/// <summary>The values for every shader. They know when each of them has changed, so that only what reads it is written anew.</summary>
internal sealed class GlobalValues : ShaderValues {
    long[] changes = new long[256];                     // by the number of the name
    long lastOfAll;

    /// <summary>Differs whenever a keyword may have changed.</summary>
    public long KeywordVersion { get; private set; }

    /// <summary>Somebody has set it at some time.</summary>
    public bool Knows(int name) => name < changes.Length && changes[name] != 0;

    /// <summary>Differs whenever one of these was set.</summary>
    public long LastChange(int[] names) {
        long last = lastOfAll;
        foreach (int name in names) if (name < changes.Length) last = Math.Max(last, changes[name]);
        return last;
    }

    // What scripts have set, and only that: most values here are the engine's own, and change all the time.
    readonly Dictionary<int, ShaderValues?> before = [];
    readonly Dictionary<string, bool> keywordsBefore = [];
    bool isAsked;

    public override void LetChange() {
        base.LetChange();
        isAsked = true;                                 // for what is set next
    }

    private protected override void Changing(int id, string? keyword = null) {
        if (!isAsked) return;
        isAsked = false;
        if (keyword != null) keywordsBefore.TryAdd(keyword, HasKeyword(keyword));
        if (id == 0 || before.ContainsKey(id)) return;
        ShaderValues? old = null;                       // one that belongs to somebody comes from him
        if (OwnValues.Last(id) == null) (old = new()).Take(id, this);
        before.Add(id, old);
    }

    private protected override void Restore() {
        isAsked = false;
        foreach (var (id, old) in before) Take(id, OwnValues.Last(id) ?? old);
        foreach (var (keyword, on) in keywordsBefore) SetKeyword(keyword, on);
        before.Clear();
        keywordsBefore.Clear();
    }

    private protected override void Changed(int id) {
        base.Changed(id);
        if (id == 0) { lastOfAll = KeywordVersion = Version; return; }
        if (id >= changes.Length) Array.Resize(ref changes, Math.Max(id + 1, changes.Length * 2));
        if (changes[id] == 0) Look.EndThoseWithout(id);
        changes[id] = Version;
    }
}
