using Bay;
using Kestrix.Common.Entity;

namespace Client.Bay;

/// <summary>
/// Something that the town keeps of the player, by name; what isn't there is nothing. Join says what becomes of a change of hers (theirs, ancestor, mine) when
/// the town has another value by now than the one that she has changed. <see cref="Notebook"/> has the whole of it.
/// </summary>
sealed class Notes<T>(string call, T nothing, Func<T, T, T, T> join) where T : notnull {
    Sheet sheet = new();

    /// <summary>What the town has once it has heard all changes that have numbers.</summary>
    public Dictionary<string, T> All => sheet.All;

    public T Get(string name) => sheet.Unsaid.TryGetValue(name, out T? value) ? value : Known(name);

    public void Set(string name, T value) => sheet.Unsaid[name] = value;

    T Known(string name) => sheet.All.GetValueOrDefault(name, nothing);

    T Merge(T theirs, T ancestor, T mine) => mine.Equals(ancestor) ? theirs : theirs.Equals(ancestor) ? mine : join(theirs, ancestor, mine);

    // ---- the outbox

    /// <summary>Gives numbers to what she has changed, and gives the last one.</summary>
    public int Number(int last) {
        foreach ((string name, T value) in sheet.Unsaid) {
            sheet.Said.Add(new() { Number = ++last, Name = name, Before = Known(name), Value = value });
            sheet.All[name] = value;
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
    /// The town has told what it has, with all changes up to a number. The others are merged with that, and get numbers behind the last one that it knows: that
    /// is another one when the game has another name from now on. Gives the last one.
    /// </summary>
    public int Arrive(IEnumerable<KeyValuePair<string, T?>> theirs, int heard, int last) {
        Dictionary<string, T> ancestors = sheet.All;
        sheet.All = theirs.ToDictionary(static one => one.Key, static one => one.Value!);
        if (last != heard) sheet.Said.RemoveAll(one => one.Number <= heard);
        for (int i = 0; i < sheet.Said.Count; i++) {
            Change one = sheet.Said[i];
            if (one.Number <= heard) continue;
            T now = Known(one.Name), merged = Merge(now, one.Before, one.Value);
            sheet.Said[i] = one with { Number = ++last, Before = now, Value = merged };
            sheet.All[one.Name] = merged;
        }
        foreach ((string name, T value) in sheet.Unsaid.ToArray())
            sheet.Unsaid[name] = Merge(Known(name), ancestors.GetValueOrDefault(name, nothing), value);
        return last;
    }

    /// <summary>The same for a town that doesn't say how far it has heard her: what she has changed here counts.</summary>
    public void Arrive(IEnumerable<KeyValuePair<string, T?>> theirs) =>
        sheet = new() { Unsaid = Changes(), All = theirs.ToDictionary(static one => one.Key, static one => one.Value!) };

    // ---- from one page to another

    /// <summary>What she has changed since her game began, or the town hadn't on its disk by then.</summary>
    public Dictionary<string, T> Changes() =>
        sheet.Said.Select(static one => one.Name).Union(sheet.Unsaid.Keys).ToDictionary(static name => name, Get);

    /// <summary>Somebody else's changes come on top.</summary>
    public void Add(Dictionary<string, T> changes) {
        foreach ((string name, T value) in changes) Set(name, Merge(Get(name), nothing, value));
    }

    /// <summary>Goes on with what was kept.</summary>
    public void Load(Sheet kept) {
        sheet = kept;
        sheet.Said.RemoveAll(static one => one.Name == null || one.Value == null);          // somebody has written in the file
    }

    /// <summary>
    /// The same with what an older game has kept. It didn't note what was there before a change, and may have told the town more than it had noted: in this
    /// order, so that has the next numbers.
    /// </summary>
    public int LoadOlder(Sheet kept, int last) {
        Load(kept);
        for (int i = 0; i < kept.Said.Count; i++) {
            Change one = kept.Said[i];
            kept.Said[i] = one with { Before = Known(one.Name) };
            kept.All[one.Name] = one.Value;
        }
        return Number(last);
    }

    /// <summary>What has to lie on her disk, when the town has all up to that number on its own.</summary>
    public Sheet After(int kept) => new() { All = sheet.All, Said = [.. sheet.Said.Where(one => one.Number > kept)], Unsaid = sheet.Unsaid };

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
