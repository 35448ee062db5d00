using System.Globalization;
using System.Numerics;
using System.Text;
using Kestrix.Common;
using Kestrix.Core;
using Kestrix.GameHost;
using Kestrix.Property.Common;
using Kestrix.Property.Server;
using MongoDB.Bson;

namespace Bay;

/// <summary>A player's figure in the town. Its place, what it has and has done are there when it comes back, wherever it is played.</summary>
[EntityType(EntityTypeEnum.ServerAvatar)]
public partial class Guest(string? id) : BaseAvatar(id) {
    const float Calls = 15;
    const int StaysSeconds = 20;
    static readonly TimeSpan soon = TimeSpan.FromSeconds(0.5), late = TimeSpan.FromSeconds(10);     // others see what it wears; late if it is never content
    const float Fastest = 15, MostAhead = 30, StepOfSight = 2;      // metres: in a second, at once after a line that stood still, and at the edge of sight
    const float Rides = 3, BetweenRides = 4;            // how many at once, and seconds: to another place of the coast, or ashore
    const int LongestName = 64, LongestText = 512, LongestTitle = 24, BytesOfNote = 48;
    const int MostGames = 32, LongestGame = 16;         // one that isn't known any more tells some of it twice

    /// <summary>So begins the name of whoever has taken none.</summary>
    public const string Nameless = "Guest ";

    /// <summary>Nobody carries more of a thing.</summary>
    public const int MostOfAThing = 9999;

    /// <summary>So many deeds are noted of a guest, so many things, and so many texts.</summary>
    public const int MostNames = 512;

    /// <summary>For all that is noted of a guest, names too: whoever comes is one, and is kept for long.</summary>
    public const int MostBytes = 32_000;

    readonly TokenBucket steps = new(25, 25), paces = new(8, 4), walks = new(MostAhead, Fastest), rides = new(Rides, 1 / BetweenRides), looks = new(5, 0.1),
        greetings = new(1, 2), views = new(4, 1), returns = new(3, 0.2);
    bool hasGone;
    Vector3 seenFrom, seenAlong;                        // where it was when it was last found out who sees whom, and how it had come there
    int bytes, kept;
    string? nextLook, nextName, game;

    /// <summary>x, y, z and where it looks; nothing before the first steps.</summary>
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial PropertyList<float> Place { get; set; } = [];

    /// <summary>What it has done, and how often or how far.</summary>
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial PropertyDict<string, int> Deeds { get; set; } = [];

    /// <summary>What it has with it, and how many.</summary>
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial PropertyDict<string, int> Things { get; set; } = [];

    /// <summary>What else is kept of it.</summary>
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial PropertyDict<string, string> Texts { get; set; } = [];

    /// <summary>What it wears, as scripts write it.</summary>
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT | PropertyFlag.OTHER_CLIENTS)] public partial string Look { get; set; } = "";

    /// <summary>How often each of its player's games has told what is to be noted, by a name that the game gives itself.</summary>
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial PropertyDict<string, int> Told { get; set; } = [];

    // What the game had that last brought all of this back, after the town had lost its player. Others may know more: what that is shows beside these.
    [Property(PropertyFlag.PERSISTENT | PropertyFlag.OWN_CLIENT)] public partial PropertyDict<string, int> ToldThen { get; set; } = [];
    [Property(PropertyFlag.PERSISTENT)] public partial PropertyDict<string, int> DeedsThen { get; set; } = [];
    [Property(PropertyFlag.PERSISTENT)] public partial PropertyDict<string, int> ThingsThen { get; set; } = [];
    [Property(PropertyFlag.PERSISTENT)] public partial PropertyDict<string, string> TextsThen { get; set; } = [];

    // What else other players see of it.
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial string Who { get; set; } = "hero";
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial string Title { get; set; } = "";
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial string Called { get; set; } = "";
    [Property(PropertyFlag.OTHER_CLIENTS)] public partial float Speed { get; set; }

    public override uint GetSaveIntervalSeconds() => 10;
    public override string GetClientName() => nameof(TownspersonOnClient);
    public override string GetOwnClientName() => nameof(GuestOnClient);

    /// <summary>Whether the town notes something by that name.</summary>
    public static bool IsName(string? name) => name is { Length: > 0 and <= LongestName };

    /// <summary>Whether the town keeps such a text.</summary>
    public static bool IsText(string? text) => text is { Length: <= LongestText };

    public override void OnLogin() {
        base.OnLogin();
        Title = Shortened(GetUsername());
        bytes = Deeds.Concat(Things).Sum(static one => SizeOf(one.Key, one.Value)) + Texts.Sum(static one => SizeOf(one.Key, one.Value));
        float[] place = Place.Count == 4 ? [.. Place] : new float[4];
        Town town = GameServer.GetEntity<Town>(nameof(Town))!;
        town.Enter(this, place[0], place[1], place[2], 0, place[3], 0);
        seenFrom = Position;
        AddAOI("primary", town.Sight);
        Welcome(town);
    }

    /// <summary>The line was lost and is there again.</summary>
    public override void OnRelogin(bool reconnect) {
        base.OnRelogin(reconnect);
        if (Space<Town>() is { } town) Welcome(town);
    }

    /// <summary>Whoever has gone isn't seen standing there for long. It finds everything again, however late it comes back.</summary>
    public override void OnLoseClient(ref LoseConnectionBehavior behavior) {
        behavior.DelayDestroySeconds = StaysSeconds;
        Speed = 0;
    }

    void Welcome(Town town) {
        game = null;
        town.Tell(this);
        this.CallClient(nameof(GuestOnClient.Arrive));
        this.CallClient(nameof(GuestOnClient.Mend), town.Hotfix);       // also none: it may have been taken back while she was away
    }

    static string Shortened(string name) {
        if (name.Length <= LongestTitle) return name;
        return name[..(char.IsHighSurrogate(name[LongestTitle - 1]) ? LongestTitle - 1 : LongestTitle)];
    }

    // What its player does. Games can say anything: what can't be is not noted.

    /// <summary>
    /// Whoever goes farther than anybody can walk has taken a ride, and there are only so many: until the next one it stays where it was. Games say ten times a
    /// second where they are and how fast, also when nothing is new: so what was too much comes again.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Go(float x, float y, float z, float face, float speed) {
        if (!Step(new(x, y, z), face, speed)) return;
        bool isFirst = !hasGone;
        hasGone = true;
        if (isFirst) NotePlace();
    }

    /// <summary>Its player looks on from there, as in the title, and is seen there. Where it went last stays noted: there it goes on.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Watch(float x, float y, float z, float face) {
        if (hasGone) NotePlace();
        hasGone = false;
        Step(new(x, y, z), face, 0);
    }

    bool Step(Vector3 place, float face, float speed) {
        double now = Now, far = Vector3.Distance(place, Position);
        if (!float.IsFinite(place.X + place.Y + place.Z + face) || !steps.Take(now) || !walks.Take(now, far) && !rides.Take(now)) return false;
        if (!float.IsFinite(speed)) speed = 0;
        if (speed != Speed && paces.Take(now)) Speed = speed;
        Move(place, face, now);
        return true;
    }

    /// <summary>
    /// Whoever comes into sight is told to all there, with all that she wears. So it is only found out now and then who sees her. Whoever goes back to where
    /// others have lost sight of her, again and again, has to wait.
    /// </summary>
    void Move(Vector3 place, float face, double now) {
        Vector3 way = place - seenFrom;
        bool goesBack = Vector3.Dot(way, seenAlong) < 0;
        bool looksRound = way.Length() >= StepOfSight && (!goesBack || returns.Left(now) >= 1) && views.Take(now);
        int watchers = AOIWatcherNum();
        SightStep = looksRound ? 0 : float.MaxValue;
        ChangeTransform(place.X, place.Y, place.Z, 0, face, 0);
        if (looksRound) (seenFrom, seenAlong) = (Position, way);
        if (goesBack && AOIWatcherNum() != watchers) returns.Take(now);
    }

    double Now => GameServer.GetEntity<Town>(nameof(Town))!.Age;

    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Greet(string personId) {
        if (!greetings.Take(Now)) return;
        this.CallOther(nameof(TownspersonOnClient.Wave));
        if (PersonOf(personId) is { } person) person.Answer(this);
    }

    /// <summary>Is on the way to somebody, who waits for it if that isn't far.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Approach(string personId) => PersonOf(personId)?.Wait();

    /// <summary>Whom it can mean from where it stands.</summary>
    Townsperson? PersonOf(string personId) =>
        personId != null && Space<Town>()?.GetEntity(personId) is Townsperson person && Vector3.DistanceSquared(person.Position, Position) < Calls * Calls
            ? person : null;

    /// <summary>
    /// Its player's game says which one it is, and hears from then on what of all that it tells is on the disk. So it knows, also when it has ended meanwhile,
    /// what it has to tell once more.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Begin(string game) {
        if (!IsGame(game)) return;
        (this.game, kept) = (game, -1);
        if (Told.Count == 0 || Told.Keys.Last() != game) Told = With(Told, game, 0);
    }

    /// <summary>The last one stands last, and the one that was away longest goes.</summary>
    static PropertyDict<string, int> With(PropertyDict<string, int> told, string game, int number) {
        var all = new PropertyDict<string, int>();
        foreach ((string other, int its) in told.Where(one => one.Key != game).TakeLast(MostGames - 1)) all.Add(other, its);
        all.Add(game, Math.Max(number, told.GetValueOrDefault(game)));
        return all;
    }

    static bool IsGame(string? name) => name is { Length: > 0 and <= LongestGame };

    /// <summary>
    /// The town has lost its player, or was put back to a time when it didn't know her, and her game does: how far the town had heard each of her games, and
    /// what it kept then. Names and values lie side by side. If another game was quicker, what this one knows more comes on top.
    /// </summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Remember(string[] games, int[] told, string[] deeds, int[] values, string[] things, int[] numbers, string[] texts) {
        (string Game, int Number)[] all = [.. games.Zip(told).Where(static one => IsGame(one.First)).TakeLast(MostGames)];
        if (!all.Any(one => ToldThen.ContainsKey(one.Game))) (DeedsThen, ThingsThen, TextsThen) = ([], [], []);
        int room = MostBytes;
        bool HasRoom(string? name, string text = "") => IsName(name) && IsText(text) && (room -= SizeOf(name!, text)) >= 0;
        DeedsThen = Join(Deeds, DeedsThen, deeds.Zip(values).Where(one => HasRoom(one.First)), 0, static (now, _, its) => Math.Max(now, its), Note);
        ThingsThen = Join(Things, ThingsThen, things.Zip(numbers).Where(one => HasRoom(one.First)), 0, static (now, then, its) => now + its - then, Carry);
        TextsThen = Join(Texts, TextsThen, texts.Chunk(2).Select(static one => (one[0], one[^1])).Where(one => HasRoom(one.Item1, one.Item2)), "",
            static (now, _, _) => now, Write);
        (PropertyDict<string, int> heard, PropertyDict<string, int> brought) = (Told, ToldThen);
        foreach ((string one, int number) in all) (heard, brought) = (With(heard, one, number), With(brought, one, number));
        (Told, ToldThen) = (heard, brought);
    }

    /// <summary>Notes in what "brought" differs from "then", and gives all of it.</summary>
    static PropertyDict<string, T> Join<T>(PropertyDict<string, T> notes, PropertyDict<string, T> then, IEnumerable<(string, T)> brought, T nothing,
        Func<T, T, T, T> both, Action<string, T> note) where T : notnull {
        var all = new PropertyDict<string, T>();
        foreach ((string name, T value) in brought.Take(MostNames)) all[name] = value;
        foreach (string name in all.Keys.Union(then.Keys)) {
            T now = notes.GetValueOrDefault(name) ?? nothing, was = then.GetValueOrDefault(name) ?? nothing, its = all.GetValueOrDefault(name) ?? nothing;
            if (!its.Equals(was)) note(name, now.Equals(was) ? its : both(now, was, its));
        }
        return all;
    }

    /// <summary>Notes how often, or how far, something was done.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Note(string deed, int value) => Keep(Deeds, deed, value, value == 0);

    /// <summary>So many of a thing are with it now.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Carry(string thing, int number) => Keep(Things, thing, Math.Clamp(number, 0, MostOfAThing), number <= 0);

    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Write(string name, string text) => Keep(Texts, name, text, text == "");

    /// <summary>Whoever tries on one thing after another is seen in the last one: all around get each of them.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Wear(string look) {
        if (!IsText(look)) return;
        ChangeSoon();
        nextLook = look;
    }

    /// <summary>What it calls itself, which can be anything. Games show it as it is, so it has no marks. The first one is told at once.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Call(string name) {
        if (!IsText(name)) return;
        string plain = Shortened(string.Concat(name.Where(IsPlain)));
        if (Called == "") {
            Called = plain;
            return;
        }
        ChangeSoon();
        nextName = plain;
    }

    static bool IsPlain(char letter) => letter is not ('<' or '>') && char.GetUnicodeCategory(letter)
        is not (UnicodeCategory.Control or UnicodeCategory.Format or UnicodeCategory.LineSeparator or UnicodeCategory.ParagraphSeparator);

    void ChangeSoon() {
        if (nextLook == null && nextName == null) AddTimer(looks.Take(Now) ? soon : late, _ => PutOn());
    }

    void PutOn() {
        if (nextLook != null) Look = nextLook;
        if (nextName != null) Called = nextName;
        nextLook = nextName = null;
    }

    /// <summary>Opens or closes a door beside it, for all.</summary>
    [RpcMethod(RpcKind.CLIENT_ONLY)]
    public void Swing(int door, bool isOpen) => Space<Town>()?.Swing(door, isOpen, this);

    void Keep<T>(PropertyDict<string, T> notes, string name, T value, bool isNothing) {
        if (game != null) Told[game]++;
        if (!IsName(name) || value is not int && !IsText(value as string)) return;
        int before = notes.TryGetValue(name, out T? old) ? SizeOf(name, old) : 0, more = (isNothing ? 0 : SizeOf(name, value)) - before;
        if (more > 0 && (bytes + more > MostBytes || before == 0 && notes.Count == MostNames)) return;
        if (isNothing) notes.Remove(name);
        else notes[name] = value;
        bytes += more;
    }

    /// <summary>So many of these bytes a note takes.</summary>
    public static int SizeOf<T>(string name, T value) => SizeOf(name) + BytesOfNote + SizeOf(value as string ?? "");

    /// <summary>As the file has it.</summary>
    static int SizeOf(string text) => Encoding.UTF8.GetByteCount(new BsonString(text).ToJson());

    /// <summary>The place is noted at the first step, and whenever it is stored.</summary>
    public override void SaveEntity(Action<bool, string?>? saveCallback) {
        if (hasGone) NotePlace();
        PutOn();
        (string? teller, int told) = (game, game == null ? 0 : Told[game]);
        base.SaveEntity(saveCallback + ((isSaved, _) => {
            if (isSaved && told > kept) GameServer.StoreImpl.AfterWriting(() => Confirm(teller, told));
        }));
    }

    void Confirm(string? teller, int told) {
        if (game != teller || !HasClient) return;       // another one plays with it by now
        kept = told;
        this.CallClient(nameof(GuestOnClient.Keep), told);
    }

    void NotePlace() => Place = [Position.X, Position.Y, Position.Z, Yaw];
}
