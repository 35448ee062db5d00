using Bay;
using Client.Net;
using Client.Scripts;
using Engine;
using Engine.Scenes;
using Kestrix.Common.Entity;
using Kestrix.GameHost;

namespace Client.Bay;

/// <summary>
/// The town as a world with a life of its own, in this process or where <see cref="WorldServer"/> says: who is in sight, the hour,
/// the weather and the doors, and of the player where she was last time, what she has and what she has done. Scripts give the people
/// their bodies, and tell it where the player goes.
/// It ends with the scripts that have made it, with the program, or when they make another one; whatever the player did is noted then.
/// </summary>
public sealed class TownWorld : ITownView {
    const float TellSeconds = 0.1f;                     // the send rate of where the player is; "bay/person.lua" smooths it for others
    const float LongestRest = 10;                       // seconds

    static readonly PerRun<TownWorld?> ofScripts = new();           // their last one
    static readonly PerRun<bool> quits = new();

    /// <summary>Lets the people of a town in this process find their ways.</summary>
    public static Ways? Ways;

    readonly IWorld world;
    readonly Dictionary<TownspersonOnClient, Neighbour> neighbours = [];
    readonly Notebook notes;
    readonly HashSet<int> doors = [];
    readonly ICanEnd? owner = Calls.OwnerOf(null);      // the scripts that have made it
    readonly LuaEnv? scripts;                           // and all that run with these
    readonly string? address = WorldServer.Address;
    (float X, float Y, float Z, float Face)? stands, stood;         // now, and in the town before this one
    bool isOpen, isOver, hasTold;
    float untilTold, rest;                              // rest: seconds for which the next one can still have its line
    int hotfix, frame = Time.Frame;                     // frame: the last one in which scripts have updated it
    GuestOnClient? arrived; // after a lost connection there is another one
    int arrivals;
    (GuestOnClient, int, float, float, float)? watched;             // from where she watches, as the town has heard it

    /// <summary>People, kinds of weather and places of doors as texts of the content have them. A town on a server has its own.</summary>
    public TownWorld(string people, string weather = "", string doors = "") {
        if (owner != null) scripts = LA_LuaManager.Instance.GetLuaGlobalEnv();
        TownWorld? former = scripts == null ? null : ofScripts.Value;
        if (former is { world: JoinedWorld { Line: WorldLine.In or WorldLine.Seeking or WorldLine.Lost or WorldLine.Full } }
            && former.address == address && (!former.isOver || former.rest > 0)) {
            (world, notes, this.doors, arrived, arrivals) = (former.world, former.notes, former.doors, former.arrived, former.arrivals);
            (Hour, Weather, stood, called) = (former.Hour, former.Weather, former.stands ?? former.stood, former.called);
            former.HandOn(neighbours);
        } else {
            former?.End();
            if (former is { rest: > 0 }) former.Release();
            world = address != null ? new JoinedWorld(address, WorldServer.GivenName)
                : Start(Town.Of(people, Ways, weather, doors), Path.Combine(Folders.Persistent, "town.json"));
            notes = new(IsShared && Folders.Persistent != "" ? Path.Combine(Folders.Persistent, "notes", Uri.EscapeDataString(WorldServer.Player)) : null);
            WorldTicket.Closed += notes.Forget;
        }
        world.Client.SetGlobalContext(this);
        if (scripts == null) return;
        if (ofScripts.Value == null) {
            FrameLoop.Add(FrameStage.Update, Tend);
            App.Quitting += Quit;
        }
        ofScripts.Value = this;
        scripts.Closing += End;
    }

    /// <summary>Whoever comes and goes again and again has to wait before the town, and all there see it. So the next one goes on with the same line.</summary>
    void HandOn(Dictionary<TownspersonOnClient, Neighbour> next) {
        foreach ((TownspersonOnClient person, Neighbour neighbour) in neighbours) {
            neighbour.Forget();
            next.Add(person, new(person));
        }
        neighbours.Clear();
        (isOver, rest) = (true, 0);
        scripts!.Closing -= End;
    }

    /// <summary>Nothing that is wrong with the file keeps the player out.</summary>
    static LocalWorld Start(Func<GameServer, IGameServerListener> town, string file) {
        try {
            try {
                return LocalWorld.Start(town, file);
            } catch (FormatException e) when (File.Exists(file)) {
                WholeFile.Replace(file, file + ".unreadable");
                Log.Error($"What was noted of the town can't be read. It lies aside as {file}.unreadable, and the town begins anew. {e.Message}");
                return LocalWorld.Start(town, file);
            }
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Error($"Nothing of the town will be noted: {e.Message}");
            return LocalWorld.Start(town);
        }
    }

    /// <summary>Somebody has come into sight: within 40 metres, or as far as people/town.txt says.</summary>
    public event Action<Neighbour>? Came;

    /// <summary>Somebody is out of sight, or gone.</summary>
    public event Action<Neighbour>? Left;

    /// <summary>The player is in the town, also when she is back after a lost line. Its last place, or none the first time, is there now.</summary>
    public event Action? Arrived;

    /// <summary>
    /// The server has named a script that mends the game; 0 takes it back. The game runs it by itself, unless somebody listens here: who does sees to it.
    /// </summary>
    public event Action<int>? Mended;

    /// <summary>
    /// Others have opened or closed doors, or the town has told how all of them are: at the start, and when it has refused one. What the player herself has
    /// done tells <see cref="Swung"/>.
    /// </summary>
    public event Action? DoorsChanged;

    /// <summary>The player herself has opened or closed a door, and nobody was quicker: what she gets for it, she gets now.</summary>
    public event Action<int, bool>? Swung;

    GuestOnClient? Player => world.Player as GuestOnClient;

    /// <summary>The player, as long as the town hears her.</summary>
    GuestOnClient? Heard => arrived != null && arrived == Player ? arrived : null;

    /// <summary>Shows the other services of the same server who the player is. Empty before it has let her in, and in a town of her own.</summary>
    public string Signature => (world as JoinedWorld)?.Signature ?? "";

    /// <summary>Whether others play here, too. The hour and the weather are then everybody's.</summary>
    public bool IsShared => world is JoinedWorld;

    /// <summary>
    /// How things stand with the server of a town elsewhere: "In", "Seeking", "Lost", "Full", "Refused", "Banned", "Elsewhere" or "SentAway".
    /// In a town of her own she is always in; "Unkept" while nothing of it can be noted.
    /// </summary>
    public string Line => world is LocalWorld { IsKept: false } ? "Unkept" : ((world as JoinedWorld)?.Line ?? WorldLine.In).ToString();

    /// <summary>Milliseconds there and back; -1 while nothing comes.</summary>
    public int Ping => (world as JoinedWorld)?.Ping ?? 0;

    /// <summary>The player wants to come in again after she was refused or sent away.</summary>
    public void Return() => (world as JoinedWorld)?.Return();

    /// <summary>By which name the town and its chat know her; empty in a town of her own. That of a guest is a long number.</summary>
    public string Name => (world as JoinedWorld)?.Name ?? "";

    /// <summary>
    /// What she calls herself, which can be anything of up to 24 letters: others see it as that of their <see cref="Neighbour"/>. Without it, it is her name.
    /// The town doesn't keep it.
    /// </summary>
    public string Called {
        get => called != "" ? called : Name;
        set {
            if (called == value || !IsText(value)) return;
            called = value;
            Heard?.CallServer(nameof(Guest.Call), value);
        }
    }
    string called = "";

    /// <summary>Whether the player has been here before.</summary>
    public bool IsKnown => stood != null || Player?.Place is { Count: 4 };

    // Where it was then; 0 for whoever is new.
    public float X => stood?.X ?? Stood(0);
    public float Y => stood?.Y ?? Stood(1);
    public float Z => stood?.Z ?? Stood(2);
    public float Face => stood?.Face ?? Stood(3);
    float Stood(int which) => Player?.Place is { Count: 4 } place ? place[which] : 0;

    /// <summary>The town's hour, from 0 to 24.</summary>
    public float Hour { get; private set; } = new Sky().Time;

    /// <summary>The town's weather, one of those in people/weather.txt.</summary>
    public string Weather { get; private set; } = new Sky().Weather;

    /// <summary>How often, or how far, the player has done something; 0 for never.</summary>
    public int Done(string deed) => notes.Deeds.Get(deed);

    /// <summary>All that she has done is kept there.</summary>
    internal bool IsKept => notes.IsKept;

    /// <summary>Notes that for the next time.</summary>
    public void Note(string deed, int value) {
        if (IsName(deed) && Done(deed) != value && HasRoom(notes.Deeds, deed, value)) notes.Change(notes.Deeds, deed, value);
    }

    /// <summary>How many of a thing the player has with her.</summary>
    public int Has(string thing) => notes.Things.Get(thing);

    /// <summary>Gives her so many more of it, or takes them: less than none. False when she has too few, or no room for it; nothing has changed then.</summary>
    public bool Give(string thing, int number) {
        long sum = (long)Has(thing) + number;
        if (sum < 0 || number > 0 && Has(thing) == Guest.MostOfAThing || !IsName(thing)) return false;
        int value = (int)Math.Min(sum, Guest.MostOfAThing);
        if (!HasRoom(notes.Things, thing, value)) return false;
        if (number != 0) notes.Change(notes.Things, thing, value);
        return true;
    }

    /// <summary>A text that was kept of the player by that name; empty when there is none.</summary>
    public string Read(string name) => notes.Texts.Get(name);

    /// <summary>Keeps a text of up to 512 letters for the next time.</summary>
    public void Write(string name, string text) {
        if (IsName(name) && IsText(text) && HasRoom(notes.Texts, name, text)) notes.Change(notes.Texts, name, text);
    }

    /// <summary>What the player wears, as her scripts have written it. All who see her get it.</summary>
    public string Look {
        get => notes.Look != "" ? notes.Look : Player?.Look ?? "";
        set { if (Look != value && IsText(value)) notes.Wear(value, Heard); }
    }

    static bool IsName(string name) => Guest.IsName(name) || Refuse($"The town notes nothing by the name of \"{name}\": it has no letters, or more than 64");

    static bool IsText(string text) => Guest.IsText(text) || Refuse($"The town keeps no text of {text.Length} letters, but up to 512");

    bool HasRoom<T>(Notes<T> its, string name, T value) where T : notnull => notes.HasRoom(its, name, value)
        || Refuse($"The town notes no more of a player than {Guest.MostNames} names of a kind, and {Guest.MostBytes} bytes");

    static bool Refuse(string why) {
        Log.Error(why);
        return false;
    }

    /// <summary>Whether a door is open: the same for all, however far away, and also when the town has ended and begins again.</summary>
    public bool IsOpen(int door) => doors.Contains(door);

    /// <summary>
    /// Opens or closes a door, for all. Doors have numbers from 0 to 255, and can be anything that is so or not. It counts once <see cref="Swung"/> tells
    /// so: one that the town refuses, or hasn't heard of, goes back.
    /// </summary>
    public void Swing(int door, bool opens) {
        if (opens ? doors.Add(door) : doors.Remove(door)) Heard?.CallServer(nameof(Guest.Swing), door, opens);
    }

    /// <summary>The player is on the way to somebody, who may wait.</summary>
    public void Approach(Neighbour neighbour) => Player?.CallServer(nameof(Guest.Approach), neighbour.Id);

    /// <summary>The player greets somebody.</summary>
    public void Greet(Neighbour neighbour) => Player?.CallServer(nameof(Guest.Greet), neighbour.Id);

    /// <summary>
    /// Once a frame: the town's time goes on, and it hears where the player is. If she only watches from there, as in the title, she sees who is there, and the
    /// place where she went last stays hers.
    /// </summary>
    public void Update(float seconds, float x, float y, float z, float face, float speed, bool watches = false) {
        if (isOver) {
            if (!hasTold) Log.Warning("This town has ended, with the scripts that made it or because there is a newer one: it hears nothing more");
            hasTold = true;
            return;
        }
        if (!watches) stands = (x, y, z, face);
        frame = Time.Frame;
        if (!isOpen) Open();
        untilTold -= seconds;
        if (untilTold <= 0 && (watches || stands != null) && Heard is { } heard) {
            untilTold = TellSeconds;
            var from = (heard, heard.Arrivals, x, y, z);
            if (!watches) heard.CallServer(nameof(Guest.Go), x, y, z, face, speed);
            else if (watched != from) heard.CallServer(nameof(Guest.Watch), x, y, z, face);         // only once: older towns complain of each
            watched = watches ? from : null;
        }
        GoOn(seconds);
        if (isOver) return;                             // a listener has made another one
        if (Player is { Arrivals: > 0 } player && (player != arrived || player.Arrivals != arrivals)
            && notes.Arrive(player, (world as JoinedWorld)?.Account ?? "", Name.StartsWith(Guest.Nameless, StringComparison.Ordinal))) Arrive(player);
        notes.Update(seconds, Heard);
        if (Player is { Hotfix: >= 0 } mended && mended.Hotfix != hotfix) Mend(hotfix = mended.Hotfix);
        foreach (Neighbour neighbour in neighbours.Values) neighbour.Glide(seconds);
    }

    void Mend(int number) {
        if (Mended != null) Mended.Tell(number); else HotFixManager.ReqHotFixFile(number);
    }

    void GoOn(float seconds) {
        Hour = (Hour + seconds / Sky.Hour) % 24;
        world.Update(seconds);
    }

    /// <summary>Scripts that go on in the same town find it as it is.</summary>
    void Open() {
        isOpen = true;
        foreach (Neighbour neighbour in neighbours.Values.ToArray()) Came.Tell(neighbour);
        if (doors.Count > 0) DoorsChanged.Tell();
        if (Heard != null) TellArrived();
    }

    /// <summary>Only now she goes to where she was last time: what was said of her place before isn't noted.</summary>
    void TellArrived() {
        stands = null;
        Arrived.Tell();
    }

    /// <summary>What the town has lost, or not heard while the line was away, it hears now.</summary>
    void Arrive(GuestOnClient player) {
        (arrived, arrivals, stood) = (player, player.Arrivals, null);
        if (called != "") player.CallServer(nameof(Guest.Call), called);
        TellArrived();
    }

    void ITownView.TellSky(float hour, string weather) => (Hour, Weather) = (hour, weather);

    void ITownView.TellDoors(int[] open) {
        if (doors.SetEquals(open)) return;
        doors.Clear();
        doors.UnionWith(open);
        DoorsChanged.Tell();
    }

    void ITownView.TellSwung(int door, bool isOpen) { if (!isOver) Swung.Tell(door, isOpen); }

    void ITownView.Enter(TownspersonOnClient person) {
        var neighbour = new Neighbour(person);
        neighbours.Add(person, neighbour);
        if (isOpen && !isOver) Came.Tell(neighbour);
    }

    void ITownView.Leave(TownspersonOnClient person) {
        if (neighbours.Remove(person, out Neighbour? neighbour) && isOpen && !isOver) Left.Tell(neighbour);
    }

    /// <summary>She leaves the town. Everything is noted before this returns.</summary>
    public void Close() {
        if (isOver) return;
        Neighbour[] all = [.. neighbours.Values];
        End();
        foreach (Neighbour neighbour in all) Left.Tell(neighbour);
    }

    void End() {
        if (isOver) return;
        isOver = true;
        notes.Close(Heard);
        if (scripts != null) scripts.Closing -= End;
        if (scripts != null && IsShared && !quits.Value) rest = LongestRest; else Release();
    }

    void Release() {
        rest = 0;
        WorldTicket.Closed -= notes.Forget;
        try {
            WholeFile.WriteInPeace(world.Dispose);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Error($"The last that happened in the town could not be noted: {e.Message}");
        }
    }

    /// <summary>
    /// Once a frame, after the scripts. When they don't care for it what the player did is noted all the same; when they have ended, others may soon want to go
    /// on there.
    /// </summary>
    static void Tend() {
        if (ofScripts.Value is not { } last) return;
        if (last.owner is { HasEnded: true }) last.End();
        if (!last.isOver && last.frame < Time.Frame) last.notes.Update(Time.Delta, last.Heard);
        if (last.rest <= 0) return;
        last.rest -= Time.RealDelta;
        if (last.rest > 0) last.GoOn(Time.Delta); else last.Release();
    }

    /// <summary>The program ends, and its scripts after this.</summary>
    static void Quit() {
        quits.Value = true;
        if (ofScripts.Value is { rest: > 0 } last) last.Release();
    }
}
