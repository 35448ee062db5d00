/*
 * Answers the chat calls of the gate's sessions and pushes news to the players who are logged in.
 * A request is parsed, then dispatched by the name of its method; a session must log in before
 * anything but logout does something for it. What is sent passes the checks, has its voices stored
 * apart, is delivered and then kept, in memory and in the journal if there is one. At the start
 * the journal is replayed into the same collections and written anew from them. None of them has a
 * lock, so calls have to stay on the loop.
 */
using System.Text;
using GateChat;
using Google.Protobuf;
using Kestrix.Common.Micro;
using Kestrix.Protocol;
using ByteString = Google.Protobuf.ByteString;

namespace Gate;

/// <summary>
/// The chat behind a practice gate: groups that anybody may join, letters between two, and what was said before. It begins with the text in chat/harbour.txt, and
/// without a file forgets the rest when the gate ends. Lives on the gate's loop.
/// </summary>
sealed class PracticeChat {
    public const string Service = "ChatService";

    // What clients are told, as their own numbers say it.
    const int Done = 0, BadLogin = 2, BadRequest = 3, NotThere = 5, BadWord = 80001;
    /// <summary>
    /// Player and Group are kinds of messages, Text and Voice kinds of parts. A part without a kind
    /// reads as 0 and so as Text; a message without one is neither Player nor Group, and Send finds
    /// nobody for it.
    /// </summary>
    const uint Player = 1, Group = 2, Text = 0, Voice = 2;
    /// <summary>
    /// MostKept holds for each talk and for each player's waiting letters, MostVoices for all talks
    /// together. LongestVoice is 1,048,576 bytes, LongestHistory 8,388,608.
    /// </summary>
    const int MostKept = 200, MostVoices = 100, LongestText = 500, LongestExtra = 200, LongestId = 64, MostParts = 4, LongestVoice = 1 << 20, MostGroups = 50, LongestHistory = 8 << 20;

    static readonly TimeSpan s_pause = TimeSpan.FromSeconds(1);

    readonly PracticeGate _gate;
    /// <summary>
    /// A player has at most one session here, since LogIn removes her others.
    /// </summary>
    readonly Dictionary<Session, string> _players = [];
    readonly HashSet<string> _known = [];
    readonly Dictionary<string, HashSet<string>> _groups = [];                  // by players: where each is in
    readonly Dictionary<string, List<Said>> _said = [];                         // by who talks: two players, or a group
    readonly Dictionary<(string Player, string Talk), string> _cleared = [];    // the last message that a player wants to forget
    readonly Dictionary<string, List<Said>> _letters = [];                      // to players who are away
    readonly Dictionary<string, string> _answers = [];
    readonly List<string> _never = [];
    readonly List<(string Url, ByteString File)> _voices = [];
    readonly ChatJournal? _journal;
    ulong _last;

    public PracticeChat(PracticeGate gate, string? file) {
        _gate = gate;
        List<Ask> before = [];
        if (file != null) {
            var journal = new ChatJournal(file, gate.Traffic.Note);
            // Recall uses Add and Hold, not Keep, so replaying writes nothing back.
            foreach (Ask happened in before = journal.Read()) Recall(happened);
            journal.Write(Everything());
            _journal = journal;
        }
        using var text = new StreamReader(typeof(PracticeChat).Assembly.GetManifestResourceStream("harbour.txt")!);
        while (text.ReadLine() is { } line) {
            // "said harbour Ann | Hello" is a message from Ann to the group harbour, "answers Ben
            // | Aye" what Ben replies to each letter, and "never" needs no second half.
            string[] halves = line.Split(" | "), words = halves[0].Split(' ');
            if (words[0] == "said") {
                // Only when the journal gave nothing: otherwise these lines would be added again
                // at each start.
                if (before.Count == 0) Keep(New(words[2], words[1], Group, halves[1]));
            } else if (words[0] == "answers") _answers[words[1]] = halves[1];
            else if (words[0] == "never") _never.Add(words[1]);
        }
    }

    /// <summary>Reads what is asked, and nothing else: whatever came with it would be kept, and sent to everybody.</summary>
    public static Google.Protobuf.MessageParser<Ask> Asks { get; } = Ask.Parser.WithDiscardUnknownFields(true);

    static ulong Now => (ulong)DateTimeOffset.UtcNow.ToUnixTimeSeconds();

    /// <summary>
    /// Each reading counts on, so take it once for a message.
    /// </summary>
    string NewId => $"{Now}-{++_last}";

    Said New(string sender, string target, uint kind, string text) => new() { Id = NewId, Sender = sender, Target = target, Kind = kind, Time = Now, Parts = { new Part { Kind = Text, Text = text } } };

    public byte[] Answer(Session session, string method, byte[] request) {
        try {
            return Answer(session, method, Asks.ParseFrom(request)).ToByteArray();
        } catch (InvalidProtocolBufferException e) {
            session.Note($"asks the chat for something that can't be read: {e.Message}");
            return new Answer { Code = BadRequest }.ToByteArray();
        }
    }

    Answer Answer(Session session, string method, Ask ask) {
        if (method == "login") return new() { Code = LogIn(session, ask) };
        if (!_players.TryGetValue(session, out string? player)) return new() { Code = method == "logout" ? Done : BadLogin };
        switch (method) {
            case "logout":
                Leave(session);
                return new();
            case "join": return new() { Code = Join(player, ask.Target) };
            case "quit": return new() { Code = Quit(player, ask.Target) ? Done : NotThere };
            case "groups": return new() { Groups = { _groups.GetValueOrDefault(player, []).Order(StringComparer.Ordinal) } };
            case "send": return Send(player, ask.Message);
            case "history": return History(player, ask);
            case "clear":
                Clear(player, ask.Target, ask.Kind);
                _journal?.Add(new() { User = player, Target = ask.Target, Kind = ask.Kind }, Everything);
                return new();
            // Find gives an empty pair when nothing fits, so its File is null; that is also the
            // answer for a voice that had to make room.
            case "fetch": return _voices.Find(voice => voice.Url == ask.Url).File is { } file ? new() { File = file } : new() { Code = NotThere };
            default: return new() { Code = BadRequest };
        }
    }

    // ---- who is there

    /// <summary>A signature is the token that the gate's login has given that player.</summary>
    int LogIn(Session session, Ask ask) {
        // Decoded Base64 is never longer than its text, so this is large enough.
        Span<byte> token = new byte[ask.Sign.Length];
        if (!Convert.TryFromBase64String(ask.Sign, token, out int length) || PracticeUsers.Check(token[..length].ToArray()) is not { } player || player != ask.User) return BadLogin;
        foreach (Session other in _players.Where(entry => entry.Value == player && entry.Key != session).Select(static entry => entry.Key).ToArray()) {
            _players.Remove(other);
            Push(other, player, "kicked", new());
        }
        _players[session] = player;
        _known.Add(player);
        // Groups that Join refuses are passed over, and the login still succeeds.
        foreach (string group in ask.Groups) Join(player, group);           // where she was before the connection was lost
        // The letters leave the dictionary at once but are pushed from the loop later, as the
        // login hasn't been answered yet. The entry with only a User tells Recall that they were
        // delivered.
        if (_letters.Remove(player, out List<Said>? letters)) _gate.Loop.Post(() => {
            Push(session, player, "said", new() { Messages = { letters } });
            _journal?.Add(new() { User = player }, Everything);
        });
        return Done;
    }

    /// <summary>The groups stay, like what is sent to them meanwhile.</summary>
    public void Leave(Session session) => _players.Remove(session);

    int Join(string player, string group) {
        if (group.Length is 0 or > LongestId) return BadRequest;
        if (!_groups.TryGetValue(player, out HashSet<string>? groups)) _groups[player] = groups = [];
        if (groups.Count >= MostGroups) return BadRequest;
        groups.Add(group);
        return Done;
    }

    bool Quit(string player, string group) {
        if (!IsIn(player, group)) return false;
        _groups[player].Remove(group);
        if (_groups[player].Count == 0) _groups.Remove(player);
        return true;
    }

    bool IsIn(string player, string group) => _groups.TryGetValue(player, out HashSet<string>? groups) && groups.Contains(group);

    // ---- what they say

    Answer Send(string player, Said? said) {
        if (said == null || said.Parts.Count is 0 or > MostParts || said.Extra.Length > LongestExtra || !said.Parts.All(IsGood)) return new() { Code = BadRequest };
        bool isThere = said.Kind == Group ? IsIn(player, said.Target) : said.Kind == Player && said.Target != player && (_known.Contains(said.Target) || _answers.ContainsKey(said.Target));
        if (!isThere) return new() { Code = NotThere };
        (said.Id, said.Sender, said.Time) = (NewId, player, Now);
        // The sender gets the refused message back with id and time, but it is neither stored,
        // delivered nor kept. Parts of words count too: "rum" would also stop "Drum".
        if (said.Parts.Any(part => _never.Exists(word => part.Text.Contains(word, StringComparison.OrdinalIgnoreCase)))) return new() { Code = BadWord, Messages = { said } };
        // Before Deliver, so that the others get an address to fetch from and not the bytes.
        foreach (Part part in said.Parts) Store(part);
        // Before Keep, because Entry marks a letter as waiting only if Hold already has it; the
        // other way round it would no longer wait after a restart.
        Deliver(said);
        Keep(said);
        if (said.Kind == Player && _answers.TryGetValue(said.Target, out string? answer)) _gate.Loop.Post(s_pause, () => {
            Said letter = New(said.Target, player, Player, answer);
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

    void Store(Part part) {
        // Whatever address the client wrote is dropped; only voices get one, made here.
        part.Url = "";
        if (part.Kind != Voice) return;
        part.Url = $"voice/{Guid.NewGuid():N}";
        TakeVoice(part);
    }

    void TakeVoice(Part part) {
        _voices.Add((part.Url, part.File));
        part.File = ByteString.Empty;
        if (_voices.Count > MostVoices) _voices.RemoveAt(0);
    }

    /// <summary>Whoever says it gets it as the answer. Letters wait for those who are away.</summary>
    void Deliver(Said said) {
        var news = new Answer { Messages = { said } };
        foreach ((Session session, string player) in _players)
            if (player != said.Sender && (said.Kind == Player ? player == said.Target : IsIn(player, said.Target))) Push(session, player, "said", news);
        if (said.Kind == Player && !_players.ContainsValue(said.Target) && !_answers.ContainsKey(said.Target)) Hold(said);
    }

    void Hold(Said letter) {
        if (!_letters.TryGetValue(letter.Target, out List<Said>? letters)) _letters[letter.Target] = letters = [];
        letters.Add(letter);
        if (letters.Count > MostKept) letters.RemoveAt(0);
    }

    static void Push(Session session, string player, string method, Answer news) {
        // The news travel as bytes inside the framework's own message, whose ByteString is another
        // type than the one imported above.
        var push = new MsPush { OrgType = PushType.PUSH_ORG_TYPE_ENTITY, MsgUuid = Guid.NewGuid().ToString("N"), Service = Service, Method = method, Params = Kestrix.Protocol.ByteString.CopyFrom(news.ToByteArray()) };
        push.EpIds.Add(player);
        session.Send("MicroServicePush", push);
    }

    // ---- what was said

    static string Talk(string player, string target, uint kind) => kind == Group ? "#" + target : string.CompareOrdinal(player, target) < 0 ? $"{player}\n{target}" : $"{target}\n{player}";

    void Keep(Said said) {
        Add(said);
        // Everything is handed over uncalled, so all is gathered only if the journal asks for it.
        _journal?.Add(Entry(said), Everything);
    }

    void Add(Said said) {
        // Letters in both directions share a talk: Ann to Ben and Ben to Ann are both "Ann\nBen".
        string talk = Talk(said.Sender, said.Target, said.Kind);
        if (!_said.TryGetValue(talk, out List<Said>? all)) _said[talk] = all = [];
        all.Add(said);
        if (all.Count > MostKept) all.RemoveAt(0);
    }

    void Clear(string player, string target, uint kind) {
        string talk = Talk(player, target, kind);
        // Only a mark for this player; the messages stay for the others. An empty talk gets none.
        if (_said.GetValueOrDefault(talk) is [.., var last]) _cleared[(player, talk)] = last.Id;
    }

    /// <summary>The last ones, the oldest first; as many as fit into an answer.</summary>
    Answer History(string player, Ask ask) {
        if (ask.Kind == Group && !IsIn(player, ask.Target)) return new() { Code = NotThere };
        string talk = Talk(player, ask.Target, ask.Kind);
        List<Said> all = _said.GetValueOrDefault(talk, []);
        // If the marked message has been dropped meanwhile, FindIndex gives -1 and from is 0,
        // which is right, as all that remain are newer.
        int from = _cleared.TryGetValue((player, talk), out string? last) ? all.FindIndex(said => said.Id == last) + 1 : 0;
        // With 120 messages, the mark at index 99 and a Count of 50, from is 100 and the count
        // alone would give 70, so 20 messages are left.
        int first = Math.Max(from, all.Count - (int)Math.Min(ask.Count, MostKept)), next = all.Count;
        // Goes back from the newest; the message that would reach the limit is left out.
        for (int size = 0; next > first && (size += all[next - 1].CalculateSize()) < LongestHistory; next--) { }
        return new() { Messages = { all.Skip(next) } };
    }

    // ---- from one run to the next

    // In the file a message has its voices with it, and a count of 1 while it waits for a player.
    Ask Entry(Said said) {
        // A copy, or the voices would come back into the messages in memory.
        Said whole = said.Clone();
        foreach (Part part in whole.Parts) if (part.Kind == Voice) part.File = _voices.Find(voice => voice.Url == part.Url).File ?? ByteString.Empty;
        return new() { Message = whole, Count = said.Kind == Player && _letters.GetValueOrDefault(said.Target)?.Contains(said) == true ? 1u : 0 };
    }

    void Recall(Ask happened) {
        // Without a message, an empty Target means that letters were delivered, any other that a
        // talk was cleared.
        if (happened.Message is not { } said) {
            if (happened.Target == "") _letters.Remove(happened.User);          // she has got them
            else Clear(happened.User, happened.Target, happened.Kind);
            return;
        }
        foreach (Part part in said.Parts) if (!part.File.IsEmpty) TakeVoice(part);
        _last++;
        _known.Add(said.Sender);
        if (said.Kind == Player) _known.Add(said.Target);
        Add(said);
        if (happened.Count == 1) Hold(said);
    }

    IEnumerable<Ask> Everything() {
        foreach ((string talk, List<Said> all) in _said)
            foreach (Said said in all) {
                yield return Entry(said);
                // The mark must follow its message directly, since Clear takes the last one
                // recalled so far. For a letter the Target is the other player, as seen by the one
                // who cleared.
                foreach (((string player, string cleared), string last) in _cleared)
                    if (cleared == talk && last == said.Id) yield return new() { User = player, Target = said.Kind == Player && said.Target == player ? said.Sender : said.Target, Kind = said.Kind };
            }
    }
}
