using Bay;
using Kestrix.Common.Entity;

namespace Client.Bay;

/// <summary>
/// Something that the town keeps of the player, by name; what isn't there is nothing. <see cref="Notebook"/> has the whole of it.
/// </summary>
sealed class Notes<T>(string call, T nothing, Notes<T>.Join join) where T : notnull {
    /// <summary>
    /// What becomes of a change of hers when the town has another value by now than the one that she has changed: somebody has played elsewhere since, or the
    /// town was put back to an older one.
    /// </summary>
    public delegate T Join(T theirs, T ancestor, T mine, bool isOlder);

    Sheet sheet = new();

    /// <summary>What the town has once it has heard all changes that have numbers.</summary>
    public Dictionary<string, T> All => sheet.All;

    public T Get(string name) => sheet.Unsaid.TryGetValue(name, out T? value) ? value : Known(name);

    public void Set(string name, T value) => sheet.Unsaid[name] = value;

    /// <summary>Those that are something.</summary>
    public IEnumerable<string> Names => sheet.All.Keys.Union(sheet.Unsaid.Keys).Where(name => !Get(name).Equals(nothing));

    /// <summary>How much of the town's room they take.</summary>
    public int Size => Names.Sum(name => SizeOf(name, Get(name)));

    public int SizeOf(string name, T value) => value.Equals(nothing) ? 0 : Guest.SizeOf(name, value);

    T Known(string name) => sheet.All.GetValueOrDefault(name, nothing);

    void Know(string name, T value) {
        if (value.Equals(nothing)) sheet.All.Remove(name);
        else sheet.All[name] = value;
    }

    T Merge(T theirs, T ancestor, T mine, bool isOlder = false) =>
        mine.Equals(ancestor) ? theirs : theirs.Equals(ancestor) ? mine : join(theirs, ancestor, mine, isOlder);

    // ---- the outbox

    /// <summary>Gives numbers to what she has changed, and gives the last one.</summary>
    public int Number(int last) {
        foreach ((string name, T value) in sheet.Unsaid) {
            sheet.Said.Add(new() { Number = ++last, Name = name, Before = Known(name), Value = value });
            Know(name, value);
        }
        sheet.Unsaid.Clear();
        return last;
    }

    /// <summary>Tells the town the change with that number; false when it is one of other notes.</summary>
    public bool Tell(GuestOnClient player, int number) {
        int at = sheet.Said.FindLastIndex(one => one.Number <= number);
        if (at < 0 || sheet.Said[at].Number < number) return false;
        player.CallServer(call, sheet.Said[at].Name, sheet.Said[at].Value);
        return true;
    }

    /// <summary>
    /// The town has told what it has, with all changes up to a number. The others are merged with that. Those up to the first one are forgotten, the rest may
    /// have to count anew from there.
    /// </summary>
    public void Arrive(IEnumerable<KeyValuePair<string, T?>> theirs, int heard, bool isOlder, int first, bool countsAnew) {
        Dictionary<string, T> ancestors = sheet.All;
        sheet.All = theirs.ToDictionary(static one => one.Key, static one => one.Value!);
        sheet.Said.RemoveAll(one => one.Number <= first);
        for (int i = 0; i < sheet.Said.Count; i++) {
            Change one = sheet.Said[i];
            if (one.Number > heard) {
                T now = Known(one.Name);
                one = one with { Before = now, Value = Merge(now, one.Before, one.Value, isOlder) };
                Know(one.Name, one.Value);
            }
            sheet.Said[i] = one with { Number = countsAnew ? one.Number - first : one.Number };
        }
        foreach ((string name, T value) in sheet.Unsaid.ToArray())
            sheet.Unsaid[name] = Merge(Known(name), ancestors.GetValueOrDefault(name, nothing), value, isOlder);
    }

    /// <summary>The same for a town that doesn't say how far it has heard her: what she has told it counts.</summary>
    public void Arrive(IEnumerable<KeyValuePair<string, T?>> theirs) {
        Dictionary<string, T> now = theirs.ToDictionary(static one => one.Key, static one => one.Value!), mine = [];
        foreach (Change one in sheet.Said) mine[one.Name] = Known(one.Name);
        foreach ((string name, T value) in sheet.Unsaid)
            mine[name] = mine.ContainsKey(name) ? value : Merge(now.GetValueOrDefault(name, nothing), Known(name), value);
        sheet = new() { All = now, Unsaid = mine };
    }

    // ---- from one page to another

    public Dictionary<string, T> Whole() => Names.ToDictionary(static name => name, Get);

    /// <summary>What is on somebody else's page comes on top.</summary>
    public void Add(Dictionary<string, T> others) {
        foreach ((string name, T value) in others) Set(name, Merge(Get(name), nothing, value));
    }

    /// <summary>Goes on with what was kept. Older games didn't note what was there before a change.</summary>
    public void Load(Sheet kept, bool isOlder) {
        sheet = kept;
        sheet.Said.RemoveAll(static one => one.Name == null || one.Value == null);          // somebody has written in the file
        for (int i = 0; isOlder && i < sheet.Said.Count; i++) {
            Change one = sheet.Said[i];
            sheet.Said[i] = one with { Before = Known(one.Name) };
            Know(one.Name, one.Value);
        }
    }

    /// <summary>What has to lie on her disk, when the town has all up to that number on its own.</summary>
    public Sheet After(int kept) {
        int first = sheet.Said.FindLastIndex(one => one.Number <= kept) + 1;
        return new() { All = sheet.All, Said = sheet.Said[first..], Unsaid = sheet.Unsaid };
    }

    /// <summary>What the town has once it has heard all that has a number; these changes, the last ones; and those that have none yet.</summary>
    public sealed class Sheet {
        public Dictionary<string, T> All { get; set => field = value ?? []; } = [];
        public List<Change> Said { get; set => field = value ?? []; } = [];
        public Dictionary<string, T> Unsaid { get; set => field = value ?? []; } = [];
    }

    public struct Change {
        public int Number;
        public string Name;
        public T Before, Value;
    }
}
