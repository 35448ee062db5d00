using System.Runtime.CompilerServices;
using GateChat;
using Kit;
using static Gate.Talk;
using ByteString = Google.Protobuf.ByteString;

namespace Gate;

/// <summary>
/// All that was said in the chat, its voices, and which letters wait for players who are away. There is only so much room: whoever says more than others takes
/// it from her own words. Without a file all is forgotten when the gate ends. Of the gate's loop.
/// </summary>
sealed class Talks : IDisposable {
    const int MostKept = 200, MostVoices = 100, LongestHistory = 1 << 16;
    const long MostText = 16 << 20, MostVoice = 32 << 20;                      // bytes of memory

    readonly Dictionary<With, LinkedListNode<Talk>> all = [];
    readonly LinkedList<Talk> order = [];                                      // the one that was silent for longest comes first
    readonly ConditionalWeakTable<Said, string[]> homes = [];                  // in which networks each was said
    readonly Dictionary<(string Home, string Sender), long> weights = [];      // of what each has said
    readonly Dictionary<string, List<Said>> letters = [];                      // to players who are away
    readonly List<(string Url, Said Said, ByteString File)> voices = [];
    readonly ChatJournal? file;
    ChatJournal? journal;
    Task forgetting = Task.CompletedTask;
    ulong last;
    (ulong, ulong) beginning;                           // after it, what was said is news
    long weight, voiceWeight;

    public Talks(string? path, Loop loop, Action<string> note) {
        file = path == null ? null : new(path, Everything, loop, note);
        List<Entry> before = file?.Read() ?? [];
        foreach (Entry happened in before) Recall(happened);
        IsNew = before.Count == 0;
    }

    /// <summary>Nothing has ever been said.</summary>
    public bool IsNew { get; }

    /// <summary>Who has said something, or was written to.</summary>
    public IEnumerable<string> Players =>
        order.SelectMany(static talk => talk.All).SelectMany(static said => said.Kind == ToPlayer ? (string[])[said.Sender, said.Target] : [said.Sender]);

    /// <summary>From now on the file gets what happens.</summary>
    public void Begin() {
        if (IsNew) beginning = PlaceOf(Newest);
        journal = file;
        _ = journal?.WriteAll();
    }

    /// <summary>The id of what was said last; it tells when that was.</summary>
    public string Newest { get; private set; } = "0-0";

    static ulong Now => (ulong)DateTimeOffset.UtcNow.ToUnixTimeSeconds();

    /// <summary>Makes it something that this player says now.</summary>
    /// <param name="home">The networks in which it is said; none for those who live in the town.</param>
    public void Sign(Said said, string player, string[]? home = null) {
        (said.Id, said.Sender, said.Time) = ($"{Now}-{++last}", player, Now);
        if (home != null) homes.Add(said, home);
    }

    static (ulong, ulong) PlaceOf(string id) =>
        id.Split('-') is [var time, var number] && ulong.TryParse(time, out ulong when) && ulong.TryParse(number, out ulong place) ? (when, place) : default;

    // ---- voices

    /// <summary>A message goes to others with the address of each voice in it, by which they can fetch that.</summary>
    public void KeepVoices(Said said) {
        foreach (Part part in said.Parts) {
            part.Url = part.Kind == Voice ? $"voice/{Guid.NewGuid():N}" : "";
            if (part.Kind == Voice) TakeVoice(part, said);
        }
    }

    public ByteString? VoiceAt(string url) => voices.Find(voice => voice.Url == url).File;

    void TakeVoice(Part part, Said said) {
        voices.Add((part.Url, said, part.File));
        voiceWeight += part.File.Length;
        part.File = ByteString.Empty;
        while (voices.Count > MostVoices || voiceWeight > MostVoice)
            DropVoice(TooMuch(voices, static voice => voice.Said, static voice => voice.File.Length + MostVoice / MostVoices));
    }

    void DropVoice(int at) {
        if (at < 0) return;                             // others have taken its room
        voiceWeight -= voices[at].File.Length;
        voices.RemoveAt(at);
    }

    // ---- letters

    /// <summary>It waits for somebody who is away.</summary>
    public void Hold(Said letter) {
        if (!letters.TryGetValue(letter.Target, out List<Said>? waiting)) letters[letter.Target] = waiting = [];
        waiting.Add(letter);
        if (waiting.Count > MostKept) waiting.RemoveAt(TooMuch(waiting));
    }

    bool IsWaiting(Said said) => said.Kind == ToPlayer && letters.TryGetValue(said.Target, out List<Said>? waiting) && waiting.Contains(said);

    /// <summary>A letter that nobody keeps any more waits for nobody.</summary>
    void Withdraw(Said letter) {
        if (letter.Kind != ToPlayer || !letters.TryGetValue(letter.Target, out List<Said>? waiting)) return;
        waiting.Remove(letter);
        if (waiting.Count == 0) letters.Remove(letter.Target);
    }

    /// <summary>Those that wait for that player; none if there are none.</summary>
    public List<Said>? TakeLetters(string player) => letters.Remove(player, out List<Said>? waiting) ? waiting : null;

    /// <summary>She has got them, and doesn't get them again after a restart.</summary>
    public void NoteDelivery(string player) => journal?.Add(new() { Player = player });

    // ---- what was said

    public void Keep(Said said) {
        Add(said);
        journal?.Add(EntryOf(said, IsWaiting(said)));
    }

    /// <summary>All talks together have an end: what goes is the oldest of whoever has said most where most was said, and never the words of others.</summary>
    void Add(Said said) {
        With name = With.Of(said.Sender, said.Target, said.Kind == ToGroup);
        if (all.TryGetValue(name, out LinkedListNode<Talk>? talk)) order.Remove(talk);
        else all[name] = talk = new(new(name));
        order.AddLast(talk);
        talk.Value.All.Add(said);
        Newest = said.Id;
        Weigh(said, Weight(said));
        if (talk.Value.All.Count > MostKept) Drop(talk.Value, TooMuch(talk.Value.All));
        while (weight > MostText) {
            var loudest = weights.GroupBy(static one => one.Key.Home).MaxBy(static all => all.Sum(static one => one.Value))!.MaxBy(static one => one.Value).Key;
            Talk silent = order.First(talk => talk.All.Exists(said => SourceOf(said) == loudest));
            Drop(silent, silent.All.FindIndex(said => SourceOf(said) == loudest));
            if (silent.All.Count == 0) End(silent);
        }
    }

    /// <summary>Without one, only who has said it.</summary>
    string[] HomeOf(Said said) => homes.TryGetValue(said, out string[]? its) ? its : [said.Sender];

    (string Home, string Sender) SourceOf(Said said) => (HomeOf(said)[^1], said.Sender);

    void Weigh(Said said, long more) {
        var source = SourceOf(said);
        weight += more;
        if ((weights[source] = weights.GetValueOrDefault(source) + more) == 0) weights.Remove(source);
    }

    /// <summary>
    /// Which of these has to go when there are too many, from the oldest to the newest: whoever says one thing after the other takes the room from her
    /// own, and the players of one network from each other.
    /// </summary>
    int TooMuch<T>(IReadOnlyList<T> lines, Func<T, Said> said, Func<T, double> size) {
        IEnumerable<int> ordered = Networks.InTurns(Enumerable.Range(0, lines.Count).Reverse(), one => [said(lines[one]).Sender], one => size(lines[one]));
        return Networks.InTurns(ordered, one => HomeOf(said(lines[one])), one => size(lines[one])).Last();
    }

    int TooMuch(IReadOnlyList<Said> lines) => TooMuch(lines, static one => one, static _ => 1);

    void Drop(Talk talk, int message) {
        Said said = talk.All[message];
        talk.All.RemoveAt(message);
        // Whoever has forgotten all up to this one has still forgotten what was said before it.
        foreach (string player in talk.Cleared.Where(one => one.Value == said.Id).Select(static one => one.Key).ToArray())
            if (message == 0) talk.Cleared.Remove(player); else talk.Cleared[player] = talk.All[message - 1].Id;
        Weigh(said, -Weight(said));
        foreach (Part part in said.Parts) if (part.Kind == Voice) DropVoice(voices.FindIndex(voice => voice.Url == part.Url));
        Withdraw(said);
    }

    void End(Talk talk) {
        for (int i = talk.All.Count - 1; i >= 0; i--) Drop(talk, i);
        order.Remove(all[talk.Name]);
        all.Remove(talk.Name);
    }

    Talk? Between(string player, string target, uint kind) => all.GetValueOrDefault(With.Of(player, target, kind == ToGroup))?.Value;

    /// <summary>The last ones, the oldest first; as many as fit into an answer.</summary>
    public IEnumerable<Said> History(string player, string target, uint kind, uint count) {
        if (Between(player, target, kind) is not { } talk) return [];
        List<Said> said = talk.All;
        int from = talk.Cleared.TryGetValue(player, out string? seen) ? said.FindIndex(one => one.Id == seen) + 1 : 0;
        return Last(said, Math.Max(from, said.Count - (int)Math.Min(count, MostKept)));
    }

    static IEnumerable<Said> Last(List<Said> said, int first) {
        int next = said.Count;
        for (int size = 0; next > first && (size += said[next - 1].CalculateSize()) < LongestHistory; next--) { }
        return said.Skip(next);
    }

    /// <summary>
    /// The same for what was said after that message in some groups, and to that player alone: her line may have been dead before the gate knew it.
    /// Letters that wait for her come by themselves.
    /// </summary>
    public IEnumerable<Said> Since(string id, string player, IEnumerable<string> groups) {
        var place = PlaceOf(id);
        if (place.CompareTo(beginning) < 0) place = beginning;
        IEnumerable<Said> hers = order.Where(talk => talk.Name.IsPrivateOf(player)).SelectMany(static talk => talk.All).Where(one => one.Target == player);
        IEnumerable<Said> its = groups.SelectMany(group => Between("", group, ToGroup)?.All ?? []).Concat(hers)
            .Where(one => PlaceOf(one.Id).CompareTo(place) > 0 && !IsWaiting(one));
        return Last([.. its.OrderBy(static one => PlaceOf(one.Id))], 0);
    }

    /// <summary>That player doesn't want to read any more what was said there until now.</summary>
    public void Clear(string player, string target, uint kind) {
        if (Between(player, target, kind) is { All: [.., var newest] } talk) talk.Cleared[player] = newest.Id;
        journal?.Add(new() { Player = player, Target = target, Kind = kind });
    }

    /// <summary>Nothing that she has said, or that was said to her alone, is left when this is done.</summary>
    public Task Forget(string player) {
        bool hasSaid = false;
        foreach (Talk talk in order.ToArray()) {
            hasSaid |= talk.Name.IsPrivateOf(player) || talk.Cleared.Remove(player);
            if (talk.Name.IsPrivateOf(player)) End(talk);
            else for (int i = talk.All.Count - 1; i >= 0; i--) if (talk.All[i].Sender == player) {
                Drop(talk, i);
                hasSaid = true;
            }
        }
        if ((hasSaid || forgetting.IsFaulted) && journal != null) forgetting = journal.WriteAll();
        return forgetting;                              // also for whoever asks once more
    }

    // ---- from one run to the next

    // In the file a message has its voices with it. What was said never changes, so the file may be written beside.
    Entry EntryOf(Said said, bool isWaiting) {
        string[] home = homes.TryGetValue(said, out string[]? its) ? its : [];
        if (said.Parts.Any(static part => part.Kind == Voice)) {
            said = said.Clone();
            foreach (Part part in said.Parts) if (part.Kind == Voice) part.File = VoiceAt(part.Url) ?? ByteString.Empty;
        }
        return new() { Said = said, IsWaiting = isWaiting, Home = { home } };
    }

    void Recall(Entry happened) {
        if (happened.Said is not { } said) {
            if (happened.Target == "") letters.Remove(happened.Player);        // she has got them
            else Clear(happened.Player, happened.Target, happened.Kind);
            return;
        }
        if (happened.Home.Count > 0) homes.Add(said, [.. happened.Home]);
        foreach (Part part in said.Parts) if (!part.File.IsEmpty) TakeVoice(part, said);
        last++;
        if (happened.IsWaiting) Hold(said);
        Add(said);
    }

    List<Entry> Everything() {
        var entries = new List<Entry>();
        HashSet<Said> held = new(letters.Values.SelectMany(static hers => hers), ReferenceEqualityComparer.Instance);
        foreach (Talk talk in order) {
            ILookup<string, string>? cleared = talk.Cleared.Count == 0 ? null : talk.Cleared.ToLookup(static pair => pair.Value, static pair => pair.Key);
            foreach (Said said in talk.All) {
                entries.Add(EntryOf(said, held.Contains(said)));
                foreach (string player in cleared?[said.Id] ?? []) entries.Add(new() {
                    Player = player, Target = said.Kind == ToPlayer && said.Target == player ? said.Sender : said.Target, Kind = said.Kind
                });
            }
        }
        return entries;
    }

    /// <summary>The loop has ended by then.</summary>
    public void Dispose() => journal?.Dispose();
}
