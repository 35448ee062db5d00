using Bay;
using Kestrix.Common.Entity;

namespace Client.Bay;

/// <summary>
/// Something that the town keeps of the player, by name; what isn't there is nothing. Join says what becomes of a change of hers when the town has another
/// value by now than the one that she has changed.
/// </summary>
sealed class Notes<T>(string call, T nothing, Func<T, T, T, T> join) where T : notnull {
    Dictionary<string, T> own = [];                     // what she has changed since her game began

    /// <summary>What her game has to know the next time.</summary>
    public Sheet State { get; private set; } = new();

    public T Get(string name) => own.TryGetValue(name, out T? value) ? value : State.All.GetValueOrDefault(name, nothing);

    public void Set(string name, T value) => own[name] = State.Unsaid[name] = value;

    /// <summary>Goes on with what was kept. What she has changed since her game began comes on top, if it is hers.</summary>
    public void Load(Sheet state, bool carries) {
        Dictionary<string, T> changes = carries ? own : [];
        (State, own) = (state, []);
        state.Said.RemoveAll(static one => one.Name == null || one.Value == null);          // somebody has written in the file
        foreach (Told one in state.Said) own[one.Name] = one.Value;
        foreach ((string name, T value) in state.Unsaid) own[name] = value;
        foreach ((string name, T value) in changes) Set(name, Join(Get(name), nothing, value));
    }

    /// <summary>The town has heard all of it, and more than her game had noted when it ended.</summary>
    public void Settle() {
        Keep(int.MaxValue);
        foreach ((string name, T value) in State.Unsaid) State.All[name] = value;
        State.Unsaid.Clear();
    }

    /// <summary>Tells the town what it doesn't know yet, up to that number, and gives the last one. It hears them in their order.</summary>
    public int Tell(GuestOnClient player, int number, int most) {
        while (number < most && State.Unsaid.Count > 0) {
            (string name, T value) = State.Unsaid.First();
            State.Unsaid.Remove(name);
            State.Said.Add(new() { Number = ++number, Name = name, Value = value });
            player.CallServer(call, name, value);
        }
        return number;
    }

    /// <summary>The town has it up to that number.</summary>
    public void Keep(int number) {
        int count = State.Said.TakeWhile(one => one.Number <= number).Count();
        foreach (Told one in State.Said.Take(count)) State.All[one.Name] = one.Value;
        State.Said.RemoveRange(0, count);
    }

    /// <summary>
    /// She is in the town, for the first time or after a lost line, and it has told what it has. It had heard this game up to that number; none when nobody
    /// else can have changed anything, and what it has is only older.
    /// </summary>
    public void Arrive(IEnumerable<KeyValuePair<string, T?>> there, int? heard) {
        HashSet<string> owed = [.. State.Unsaid.Keys, .. State.Said.Select(static one => one.Name)];
        Keep(heard ?? 0);
        Dictionary<string, T> before = State.All;
        State = new() { All = there.ToDictionary(static one => one.Key, static one => one.Value!) };
        foreach ((string name, T value) in own.ToArray()) {
            T now = State.All.GetValueOrDefault(name, nothing);
            own[name] = heard == null ? value : Join(now, before.GetValueOrDefault(name, nothing), value);
            if (owed.Contains(name) || !own[name].Equals(now)) State.Unsaid[name] = own[name];
        }
    }

    T Join(T now, T before, T value) => value.Equals(before) ? now : now.Equals(before) ? value : join(now, before, value);

    /// <summary>What the town has, what it was told and may not have on its disk yet, and what it has still to hear.</summary>
    public sealed class Sheet {
        public Dictionary<string, T> All { get; set => field = value ?? []; } = [];
        public List<Told> Said { get; set => field = value ?? []; } = [];
        public Dictionary<string, T> Unsaid { get; set => field = value ?? []; } = [];
    }

    public struct Told {
        public int Number;
        public string Name;
        public T Value;
    }
}
