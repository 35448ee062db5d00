using System.Runtime.CompilerServices;
using System.Text.RegularExpressions;
using GateChat;
using Google.Protobuf;
using Kestrix.Common.Micro;
using Kestrix.Core;
using Kestrix.Protocol;
using Kit;
using ByteString = Google.Protobuf.ByteString;

namespace Gate;

/// <summary>
/// The chat behind the gate: groups that anybody may join, letters between two, and what was said before. It begins with the
/// text in chat/harbour.txt, and without a file forgets the rest when the gate ends. Lives on the gate's loop.
/// </summary>
sealed class ChatServer : IDisposable {
    public const string Service = "ChatService";

    /// <summary>By this name whoever runs the town speaks.</summary>
    public const string Operator = "Harbour master";

    // What clients are told, as their own numbers say it.
    const int Done = 0, BadLogin = 2, BadRequest = 3, NotThere = 5, BadWord = 80001;
    const uint ToPlayer = 1, ToGroup = 2, Text = 0, Voice = 2;                 // kinds of what is said, and of its parts
    const int MostKept = 200, MostVoices = 100, LongestText = 500, LongestExtra = 200,
        LongestId = 64, MostParts = 4, LongestVoice = 1 << 20, MostGroups = 50, MostAway = 2000, MostFields = 200, LongestHistory = 1 << 16;
    const int BytesOfOne = 200, BytesOfVoice = 4096;                           // what is longer counts as several: all hear the text, but few a voice
    const long MostTalks = 16 << 20, MostVoice = 32 << 20;                      // bytes of memory

    static readonly TimeSpan pause = TimeSpan.FromSeconds(1);
    static readonly Google.Protobuf.MessageParser<Ask> asks = Ask.Parser.WithDiscardUnknownFields(true);  // what came with it would be sent to everybody

    readonly GateServer gate;
    readonly Dictionary<Session, string> players = [];
    readonly HashSet<string> known = [];                                       // who can get letters while she is away
    readonly Shares newcomers = new(600, 0.5);                                 // of these
    readonly Dictionary<string, HashSet<string>> groups = [];                  // by players: where each is in
    readonly Dictionary<Talk.With, LinkedListNode<Talk>> talks = [];              // by who talks: two players, or a group
    readonly LinkedList<Talk> order = [];                                      // the one that was silent for longest comes first
    readonly Dictionary<Session, TokenBucket> turns = [];
    readonly Shares room = new(1000, 150, part: 1, slower: 30);                // how much may be said, since many hear it and it is kept
    readonly Shares lines = new(30, 15, part: 1, slower: 30);                  // in groups, where nobody gets a word in otherwise
    readonly ConditionalWeakTable<Said, string[]> homes = [];                  // in which networks each was said
    readonly Dictionary<string, List<Said>> letters = [];                      // to players who are away
    readonly Dictionary<string, string> answers = [];
    readonly List<Regex> refused = [];                                         // the chat filter: nobody hears what has one of these rude words
    readonly List<(string Url, Said Said, ByteString File)> voices = [];
    readonly ChatJournal? journal;
    Task forgetting = Task.CompletedTask;
    ulong last;
    readonly Dictionary<(string Home, string Sender), long> weights = [];      // of what each has said
    long weight, voiceWeight;

    /// <param name="people">Who lives there; nobody else has ever said anything, or answers. Without them it is everybody of that text.</param>
    public ChatServer(GateServer gate, string? file, IReadOnlyCollection<string>? people = null) {
        this.gate = gate;
        ChatJournal? opened = file == null ? null : new(file, Everything, gate.Loop, gate.Traffic.Note);
        List<Entry> before = opened?.Read() ?? [];
        foreach (Entry happened in before) Recall(happened);
        foreach ((string[] words, string text) in Script) {
            if (words[0] is "said" or "answers" && people?.Contains(words[^1]) == false) continue;
            if (words[0] == "said") {
                if (before.Count == 0) Keep(New(words[2], words[1], ToGroup, text));
            } else if (words[0] == "answers") answers[words[1]] = text;
            else if (words[0] == "never") refused.Add(Refused(words[1]));
        }
        journal = opened;
        _ = journal?.WriteAll();
    }

    // Lines such as "said harbour fisher | The third plank is mended."
    static IEnumerable<(string[] Words, string Text)> Script {
        get {
            using var text = new StreamReader(typeof(ChatServer).Assembly.GetManifestResourceStream("harbour.txt")!);
            while (text.ReadLine() is { } line) if (line.Split(" | ") is var halves && line[0] != '#') yield return (halves[0].Split(' '), halves[^1]);
        }
    }

    /// <summary>
    /// The word as a whole: many harmless ones have a rude one in them. Where no spaces stand between words, as in Chinese, it counts anywhere.
    /// </summary>
    static Regex Refused(string word) {
        const string letter = @"[\p{L}\p{M}-[\u0E00-\u1DFF\u2000-\uFFFF]]", noneInside = $"(?!(?<={letter}){letter})";
        return new(noneInside + Regex.Escape(word) + noneInside, RegexOptions.IgnoreCase | RegexOptions.CultureInvariant);
    }

    /// <summary>The groups that are there from the beginning, and who speaks in them.</summary>
    public static IEnumerable<string> Names =>
        Script.Where(static line => line.Words[0] is not ("never" or "master")).SelectMany(static line => line.Words[1..]).Distinct();

    /// <summary>Whoever has one of these in her name is taken for whoever runs the town.</summary>
    public static IEnumerable<string> MastersNames => Script.Where(static line => line.Words[0] == "master").SelectMany(static line => line.Words[1..]);

    static ulong Now => (ulong)DateTimeOffset.UtcNow.ToUnixTimeSeconds();

    string NewId => $"{Now}-{++last}";

    Said New(string sender, string target, uint kind, string text) => new() {
        Id = NewId, Sender = sender, Target = target, Kind = kind, Time = Now, Parts = { new Part { Kind = Text, Text = text } }
    };

    public byte[] Handle(Session session, string method, byte[] request) {
        try {
            if (!IsShort(request)) return new Answer { Code = BadRequest }.ToByteArray();
            return Handle(session, method, asks.ParseFrom(request)).ToByteArray();
        } catch (InvalidProtocolBufferException e) {
            session.Note($"asks the chat for something that can't be read: {e.Message}");
            return new Answer { Code = BadRequest }.ToByteArray();
        }
    }

    /// <summary>Whether it has no more fields than anybody needs, those of its message and of the parts counted, too. Also an empty one takes memory.</summary>
    static bool IsShort(byte[] request) {
        const uint inner = Ask.MessageFieldNumber << 3 | 2;     // also that of a message's parts
        var fields = new CodedInputStream(request);
        for (int i = 0; i < MostFields; i++) {
            uint tag = fields.ReadTag();
            if (tag == 0) return true;
            if (tag == inner) fields.ReadLength();              // what is in there comes next
            else fields.SkipLastField();
        }
        return false;
    }

    Answer Handle(Session session, string method, Ask ask) {
        if (method == "login") return new() { Code = LogIn(session, ask) };
        if (!players.TryGetValue(session, out string? player)) return new() { Code = method == "logout" ? Done : BadLogin };
        switch (method) {
            case "logout":
                Leave(session);
                return new();
            case "join": return new() { Code = Join(player, ask.Target) };
            case "quit": return new() { Code = Quit(player, ask.Target) ? Done : NotThere };
            case "groups": return new() { Groups = { groups.GetValueOrDefault(player, []).Order(StringComparer.Ordinal) } };
            // All others hear each of them, or wait for it.
            case "send" or "history" or "fetch" when !TurnsOf(session).Take(Loop.Seconds): return new() { Code = BadRequest };
            case "send": return Send(player, ask.Message, session);
            case "history": return History(player, ask);
            case "clear":
                Clear(player, ask.Target, ask.Kind);
                journal?.Add(new() { Player = player, Target = ask.Target, Kind = ask.Kind });
                return new();
            case "fetch": return voices.Find(voice => voice.Url == ask.Url).File is { } file ? new() { File = file } : new() { Code = NotThere };
            default: return new() { Code = BadRequest };
        }
    }

    // ---- who is there

    /// <summary>A signature is the token that the gate's login has given that player.</summary>
    int LogIn(Session session, Ask ask) {
        Span<byte> token = new byte[ask.Sign.Length];
        if (!Convert.TryFromBase64String(ask.Sign, token, out int length)) return BadLogin;
        if (session.Accounts.Check(token[..length].ToArray()) is not { } player || player != ask.User) return BadLogin;
        foreach (Session other in players.Where(entry => entry.Value == player && entry.Key != session).Select(static entry => entry.Key).ToArray()) {
            players.Remove(other);
            Push(other, player, "kicked", new());
        }
        players[session] = player;
        session.LogIn(player);
        if (!known.Contains(player) && newcomers.Take(session.Address)) known.Add(player);
        foreach (string group in ask.Groups) Join(player, group);           // where she was before the connection was lost
        if (letters.Remove(player, out List<Said>? waiting)) gate.Loop.Post(() => {
            Push(session, player, "said", new() { Messages = { waiting } });
            journal?.Add(new() { Player = player });
        });
        return Done;
    }

    /// <summary>The groups stay, like what is sent to them meanwhile.</summary>
    public void Leave(Session session) {
        players.Remove(session);
        turns.Remove(session);
    }

    TokenBucket TurnsOf(Session session) => turns.TryGetValue(session, out TokenBucket? its) ? its : turns[session] = new(20, 4);

    int Join(string player, string group) {
        if (group.Length is 0 or > LongestId) return BadRequest;
        if (groups.Count > MostAway) foreach (string away in groups.Keys.Except(players.Values).ToArray()) groups.Remove(away);
        if (!groups.TryGetValue(player, out HashSet<string>? hers)) groups[player] = hers = [];
        if (hers.Count >= MostGroups) return BadRequest;
        hers.Add(group);
        return Done;
    }

    bool Quit(string player, string group) {
        if (!IsIn(player, group)) return false;
        groups[player].Remove(group);
        if (groups[player].Count == 0) groups.Remove(player);
        return true;
    }

    bool IsIn(string player, string group) => groups.TryGetValue(player, out HashSet<string>? hers) && hers.Contains(group);

    // ---- what they say

    /// <summary>In the harbour, and wherever else somebody is who isn't there: other games may have groups of their own.</summary>
    public void Announce(string text) {
        HashSet<string> told = ["harbour"];
        foreach (HashSet<string> hers in groups.Values) if (!hers.Overlaps(told)) told.Add(hers.First());
        foreach (string group in told) {
            Said said = New(Operator, group, ToGroup, text);
            Deliver(said);
            Keep(said);
        }
    }

    Answer Send(string player, Said? said, Session session) {
        if (said == null || said.Parts.Count is 0 or > MostParts || said.Extra.Length > LongestExtra || !said.Parts.All(IsGood))
            return new() { Code = BadRequest };
        bool isThere = said.Kind == ToGroup ? IsIn(player, said.Target)
            : said.Kind == ToPlayer && said.Target != player
                && (known.Contains(said.Target) || players.ContainsValue(said.Target) || answers.ContainsKey(said.Target));
        if (!isThere) return new() { Code = NotThere };
        int voice = said.Parts.Sum(static part => part.File.Length), size = 1 + (said.CalculateSize() - voice) / BytesOfOne + voice / BytesOfVoice;
        if (said.Kind == ToGroup && !lines.Take(session.Address) || !room.Take(session.Address, size)) return new() { Code = BadRequest };
        (said.Id, said.Sender, said.Time) = (NewId, player, Now);
        homes.Add(said, session.Home);
        if (said.Parts.Any(part => refused.Exists(word => word.IsMatch(part.Text))))
            return new() { Code = BadWord, Messages = { said } };
        foreach (Part part in said.Parts) Store(part, said);
        Deliver(said);
        Keep(said);
        if (said.Kind == ToPlayer && answers.TryGetValue(said.Target, out string? answer)) gate.Loop.Post(pause, () => {
            Said letter = New(said.Target, player, ToPlayer, answer);
            Deliver(letter);
            Keep(letter);
        });
        return new() { Messages = { said } };
    }

    static bool IsGood(Part part) => part.Kind switch {
        Text => part.Text.Length is > 0 and <= LongestText && part.File.IsEmpty,
        Voice => part.File.Length is > 0 and <= LongestVoice && part.Text == "",
        _ => false
    };

    /// <summary>Without one, only who has said it.</summary>
    string[] HomeOf(Said said) => homes.TryGetValue(said, out string[]? its) ? its : [said.Sender];

    /// <summary>
    /// Which of these has to go when there are too many, from the oldest to the newest: whoever says one thing after the other takes the room from her
    /// own, and the players of one network from each other.
    /// </summary>
    int TooMuch<T>(IReadOnlyList<T> all, Func<T, Said> said, Func<T, double> size) {
        IEnumerable<int> ordered = Networks.InTurns(Enumerable.Range(0, all.Count).Reverse(), one => [said(all[one]).Sender], one => size(all[one]));
        return Networks.InTurns(ordered, one => HomeOf(said(all[one])), one => size(all[one])).Last();
    }

    int TooMuch(IReadOnlyList<Said> all) => TooMuch(all, static one => one, static _ => 1);

    void Store(Part part, Said said) {
        part.Url = "";
        if (part.Kind != Voice) return;
        part.Url = $"voice/{Guid.NewGuid():N}";
        TakeVoice(part, said);
    }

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

    /// <summary>Whoever says it gets it as the answer. Letters wait for those who are away.</summary>
    void Deliver(Said said) {
        var news = new Answer { Messages = { said } };
        foreach ((Session session, string player) in players)
            if (player != said.Sender && (said.Kind == ToPlayer ? player == said.Target : IsIn(player, said.Target))) Push(session, player, "said", news);
        if (said.Kind == ToPlayer && !players.ContainsValue(said.Target) && !answers.ContainsKey(said.Target)) Hold(said);
    }

    void Hold(Said letter) {
        if (!letters.TryGetValue(letter.Target, out List<Said>? waiting)) letters[letter.Target] = waiting = [];
        waiting.Add(letter);
        if (waiting.Count > MostKept) waiting.RemoveAt(TooMuch(waiting));
    }

    /// <summary>A letter that nobody keeps any more waits for nobody.</summary>
    void Withdraw(Said letter) {
        if (letter.Kind != ToPlayer || !letters.TryGetValue(letter.Target, out List<Said>? waiting)) return;
        waiting.Remove(letter);
        if (waiting.Count == 0) letters.Remove(letter.Target);
    }

    static void Push(Session session, string player, string method, Answer news) {
        var push = new MsPush {
            OrgType = PushType.PUSH_ORG_TYPE_ENTITY, MsgUuid = Guid.NewGuid().ToString("N"), Service = Service, Method = method,
            Params = Kestrix.Protocol.ByteString.CopyFrom(news.ToByteArray())
        };
        push.EpIds.Add(player);
        session.Send("MicroServicePush", push);
    }

    // ---- what was said

    Talk? Between(string player, string target, uint kind) => talks.GetValueOrDefault(Talk.With.Of(player, target, kind == ToGroup))?.Value;

    void Keep(Said said) {
        Add(said);
        journal?.Add(EntryOf(said, IsWaiting(said)));
    }

    /// <summary>All talks together have an end: what goes is the oldest of whoever has said most where most was said, and never the words of others.</summary>
    void Add(Said said) {
        Talk.With name = Talk.With.Of(said.Sender, said.Target, said.Kind == ToGroup);
        if (talks.TryGetValue(name, out LinkedListNode<Talk>? talk)) order.Remove(talk);
        else talks[name] = talk = new(new(name));
        order.AddLast(talk);
        talk.Value.All.Add(said);
        Weigh(said, Talk.Weight(said));
        if (talk.Value.All.Count > MostKept) Drop(talk.Value, TooMuch(talk.Value.All));
        while (weight > MostTalks) {
            var loudest = weights.GroupBy(static one => one.Key.Home).MaxBy(static all => all.Sum(static one => one.Value))!.MaxBy(static one => one.Value).Key;
            Talk silent = order.First(talk => talk.All.Exists(said => SourceOf(said) == loudest));
            Drop(silent, silent.All.FindIndex(said => SourceOf(said) == loudest));
            if (silent.All.Count == 0) End(silent);
        }
    }

    (string Home, string Sender) SourceOf(Said said) => (HomeOf(said)[^1], said.Sender);

    void Weigh(Said said, long more) {
        var source = SourceOf(said);
        weight += more;
        if ((weights[source] = weights.GetValueOrDefault(source) + more) == 0) weights.Remove(source);
    }

    void Drop(Talk talk, int message) {
        Said said = talk.All[message];
        talk.All.RemoveAt(message);
        Weigh(said, -Talk.Weight(said));
        foreach (Part part in said.Parts) if (part.Kind == Voice) DropVoice(voices.FindIndex(voice => voice.Url == part.Url));
        Withdraw(said);
    }

    void End(Talk talk) {
        for (int i = talk.All.Count - 1; i >= 0; i--) Drop(talk, i);
        order.Remove(talks[talk.Name]);
        talks.Remove(talk.Name);
    }

    void Clear(string player, string target, uint kind) {
        if (Between(player, target, kind) is { All: [.., var newest] } talk) talk.Cleared[player] = newest.Id;
    }

    /// <summary>The last ones, the oldest first; as many as fit into an answer.</summary>
    Answer History(string player, Ask ask) {
        if (ask.Kind == ToGroup && !IsIn(player, ask.Target)) return new() { Code = NotThere };
        if (Between(player, ask.Target, ask.Kind) is not { } talk) return new();
        List<Said> all = talk.All;
        int from = talk.Cleared.TryGetValue(player, out string? seen) ? all.FindIndex(said => said.Id == seen) + 1 : 0;
        int first = Math.Max(from, all.Count - (int)Math.Min(ask.Count, MostKept)), next = all.Count;
        for (int size = 0; next > first && (size += all[next - 1].CalculateSize()) < LongestHistory; next--) { }
        return new() { Messages = { all.Skip(next) } };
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
        foreach (Session session in players.Where(entry => entry.Value == player).Select(static entry => entry.Key).ToArray()) Leave(session);
        known.Remove(player);
        groups.Remove(player);
        if ((hasSaid || forgetting.IsFaulted) && journal != null) forgetting = journal.WriteAll();
        return forgetting;                              // also for whoever asks once more
    }

    // ---- from one run to the next

    bool IsWaiting(Said said) => said.Kind == ToPlayer && letters.TryGetValue(said.Target, out List<Said>? waiting) && waiting.Contains(said);

    // In the file a message has its voices with it. What was said never changes, so the file may be written beside.
    Entry EntryOf(Said said, bool isWaiting) {
        string[] home = homes.TryGetValue(said, out string[]? its) ? its : [];
        if (said.Parts.Any(static part => part.Kind == Voice)) {
            said = said.Clone();
            foreach (Part part in said.Parts) if (part.Kind == Voice) part.File = voices.Find(voice => voice.Url == part.Url).File ?? ByteString.Empty;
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
        known.Add(said.Sender);
        if (said.Kind == ToPlayer) known.Add(said.Target);
        if (happened.IsWaiting) Hold(said);
        Add(said);
    }

    List<Entry> Everything() {
        var all = new List<Entry>();
        HashSet<Said> held = new(letters.Values.SelectMany(static hers => hers), ReferenceEqualityComparer.Instance);
        foreach (Talk talk in order) {
            ILookup<string, string>? cleared = talk.Cleared.Count == 0 ? null : talk.Cleared.ToLookup(static pair => pair.Value, static pair => pair.Key);
            foreach (Said said in talk.All) {
                all.Add(EntryOf(said, held.Contains(said)));
                foreach (string player in cleared?[said.Id] ?? [])
                    all.Add(new() { Player = player, Target = said.Kind == ToPlayer && said.Target == player ? said.Sender : said.Target, Kind = said.Kind });
            }
        }
        return all;
    }

    /// <summary>The loop has ended by then.</summary>
    public void Dispose() => journal?.Dispose();
}
