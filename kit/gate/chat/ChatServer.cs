using System.Text.RegularExpressions;
using GateChat;
using Google.Protobuf;
using Kestrix.Common.Micro;
using Kestrix.Core;
using Kestrix.Protocol;
using Kit;
using static Gate.Talk;
using ByteString = Google.Protobuf.ByteString;

namespace Gate;

/// <summary>
/// The chat behind the gate: groups that anybody may join, letters between two, and what was said before. It begins with the
/// text in chat/harbour.txt. Lives on the gate's loop.
/// </summary>
sealed class ChatServer : IDisposable {
    public const string Service = "ChatService";

    /// <summary>By this name whoever runs the town speaks.</summary>
    public const string Operator = "Harbour master";

    // What clients are told, as their own numbers say it.
    const int Done = 0, BadLogin = 2, BadRequest = 3, NotThere = 5, BadWord = 80001;
    const int LongestText = 500, LongestExtra = 200, LongestId = 64, MostParts = 4, LongestVoice = 1 << 20, MostGroups = 50, MostAway = 2000, MostFields = 200;
    const int BytesOfOne = 200, BytesOfVoice = 4096;                           // what is longer counts as several: all hear the text, but few a voice

    static readonly TimeSpan pause = TimeSpan.FromSeconds(1);
    static readonly Google.Protobuf.MessageParser<Ask> asks = Ask.Parser.WithDiscardUnknownFields(true);  // what came with it would be sent to everybody

    readonly GateServer gate;
    readonly Talks talks;
    readonly Dictionary<Session, string> players = [];
    readonly HashSet<string> known;                                            // who can get letters while she is away
    readonly Shares newcomers = new(most: 600, inASecond: 0.5);                // of these
    readonly Dictionary<string, HashSet<string>> groups = [];                  // by players: where each is in
    readonly Dictionary<Session, TokenBucket> turns = [];
    readonly Shares room = new(most: 1000, inASecond: 150, part: 1, slower: 30);  // how much may be said, since many hear it and it is kept
    readonly Shares lines = new(most: 30, inASecond: 15, part: 1, slower: 30);    // in groups, where nobody gets a word in otherwise
    readonly Dictionary<string, string> answers = [];
    readonly List<Regex> refused = [];                                         // the chat filter: nobody hears what has one of these rude words

    /// <param name="people">Who lives there; nobody else has ever said anything, or answers. Without them it is everybody of that text.</param>
    public ChatServer(GateServer gate, string? file, IReadOnlyCollection<string>? people = null) {
        this.gate = gate;
        talks = new(file, gate.Loop, gate.Traffic.Note);
        known = [.. talks.Players];
        foreach ((string[] words, string text) in HarbourText) {
            if (words[0] is "said" or "answers" && people?.Contains(words[^1]) == false) continue;
            if (words[0] == "said") {
                if (talks.IsNew) talks.Keep(New(words[2], words[1], ToGroup, text));
            } else if (words[0] == "answers") answers[words[1]] = text;
            else if (words[0] == "never") refused.Add(Refused(words[1]));
        }
        talks.Begin();
    }

    // Lines such as "said harbour fisher | The third plank is mended."
    static IEnumerable<(string[] Words, string Text)> HarbourText {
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
        HarbourText.Where(static line => line.Words[0] is not ("never" or "master")).SelectMany(static line => line.Words[1..]).Distinct();

    /// <summary>Whoever has one of these in her name is taken for whoever runs the town.</summary>
    public static IEnumerable<string> MastersNames => HarbourText.Where(static line => line.Words[0] == "master").SelectMany(static line => line.Words[1..]);

    Said New(string sender, string target, uint kind, string text) {
        var said = new Said { Target = target, Kind = kind, Parts = { new Part { Kind = Text, Text = text } } };
        talks.Sign(said, sender);
        return said;
    }

    public byte[] Handle(Session session, string method, byte[] request) {
        try {
            if (!IsShort(request)) return new Answer { Code = BadRequest }.ToByteArray();
            Answer answer = Handle(session, method, asks.ParseFrom(request));
            answer.Newest = talks.Newest;
            return answer.ToByteArray();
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
            case "history" when ask.Kind == ToGroup && !IsIn(player, ask.Target): return new() { Code = NotThere };
            case "history": return new() { Messages = { talks.History(player, ask.Target, ask.Kind, ask.Count) } };
            case "clear":
                talks.Clear(player, ask.Target, ask.Kind);
                return new();
            case "fetch": return talks.VoiceAt(ask.Url) is { } file ? new() { File = file } : new() { Code = NotThere };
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
        if (ask.Newest != "" && TurnsOf(session).Take(Loop.Seconds)) {
            var missed = new Answer { Messages = { talks.Since(ask.Newest, player, groups.GetValueOrDefault(player, [])) } };
            if (missed.Messages.Count > 0) Push(session, player, "said", missed);
        }
        if (talks.TakeLetters(player) is { } waiting) gate.Loop.Post(() => {
            Push(session, player, "said", new() { Messages = { waiting } });
            talks.NoteDelivery(player);
        });
        return Done;
    }

    /// <summary>The groups stay, like what is sent to them meanwhile.</summary>
    public void Leave(Session session) {
        players.Remove(session);
        turns.Remove(session);
    }

    TokenBucket TurnsOf(Session session) => turns.TryGetValue(session, out TokenBucket? its) ? its : turns[session] = new(most: 20, inASecond: 4);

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
        foreach (string group in told) Deliver(New(Operator, group, ToGroup, text));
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
        talks.Sign(said, player, session.Home);
        if (said.Parts.Any(part => refused.Exists(word => word.IsMatch(part.Text))))
            return new() { Code = BadWord, Messages = { said } };
        talks.KeepVoices(said);
        Deliver(said);
        if (said.Kind == ToPlayer && answers.TryGetValue(said.Target, out string? answer))
            gate.Loop.Post(pause, () => Deliver(New(said.Target, player, ToPlayer, answer)));
        return new() { Messages = { said } };
    }

    static bool IsGood(Part part) => part.Kind switch {
        Text => part.Text.Length is > 0 and <= LongestText && part.File.IsEmpty,
        Voice => part.File.Length is > 0 and <= LongestVoice && part.Text == "",
        _ => false
    };

    /// <summary>Whoever says it gets it as the answer. Letters wait for those who are away, and all of it is kept.</summary>
    void Deliver(Said said) {
        var news = new Answer { Messages = { said }, Newest = said.Id };
        foreach ((Session session, string player) in players)
            if (player != said.Sender && (said.Kind == ToPlayer ? player == said.Target : IsIn(player, said.Target))) Push(session, player, "said", news);
        if (said.Kind == ToPlayer && !players.ContainsValue(said.Target) && !answers.ContainsKey(said.Target)) talks.Hold(said);
        talks.Keep(said);
    }

    static void Push(Session session, string player, string method, Answer news) {
        var push = new MsPush {
            OrgType = PushType.PUSH_ORG_TYPE_ENTITY, MsgUuid = Guid.NewGuid().ToString("N"), Service = Service, Method = method,
            Params = Kestrix.Protocol.ByteString.CopyFrom(news.ToByteArray())
        };
        push.EpIds.Add(player);
        session.Send("MicroServicePush", push);
    }

    /// <summary>Nothing that she has said, or that was said to her alone, is left when this is done.</summary>
    public Task Forget(string player) {
        foreach (Session session in players.Where(entry => entry.Value == player).Select(static entry => entry.Key).ToArray()) Leave(session);
        known.Remove(player);
        groups.Remove(player);
        return talks.Forget(player);
    }

    /// <summary>The loop has ended by then.</summary>
    public void Dispose() => talks.Dispose();
}
