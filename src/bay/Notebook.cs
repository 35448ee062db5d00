using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using Bay;
using Client.Net;
using Engine;
using Kestrix.Common.Entity;
using Kestrix.Core;

namespace Client.Bay;

/// <summary>
/// What the player has done and has with her. What she changes counts at once, also while the town is away: nothing of it is lost or counts twice, whoever ends
/// in the middle, and wherever else she plays. For that it is an outbox that the town acknowledges, and a three-way merge:
/// <list type="bullet">
/// <item>Each change gets the next number of this game, and lies on her disk with it before the town hears it. One without a number was never told, and a
/// number never means another change.</item>
/// <item>The town stores what it keeps of her together with how far it has heard each of her games. So it has the first so many changes of each, and no
/// others.</item>
/// <item>When they meet, her game merges those that the town hasn't with what that has now, and tells them: again those that it has lost.</item>
/// <item>A change leaves her disk when the town has it on its own. Her game still knows it until it ends, for a town that is put back from a copy. From then on
/// it is the town's alone, so an operator can undo it; but a town that doesn't know her any more gets all.</item>
/// </list>
/// </summary>
sealed class Notebook {
    const string Ending = ".json", Nobody = "nobody";   // before a town has told who she is
    const int MostOnTheWay = 100, GameLetters = 8, Numbered = 1;

    readonly string? folder;                            // none for a town that keeps it all by itself
    readonly TokenBucket writes = new(50, 5);           // some scripts change something in each frame
    readonly Numbering numbers = new();
    Page page = new();
    string figure = Nobody;                             // whose page it is: she has another one in each town, and with each account
    GuestOnClient? host;                                // as which the town has last let her in
    (GuestOnClient, int Arrival) reminded;
    (string Figure, Task<string?> Page)? search;        // for the page that is hers in this town
    bool isNumbered, isChanged, isFailing, hasDressed;
    double time;

    /// <summary>In a folder it begins as it was the last time in the same town, until that has told who she is now.</summary>
    public Notebook(string? folder = null) {
        this.folder = folder;
        if (folder != null) Load(FigureWith(IsHere) ?? Nobody);
    }

    /// <summary>How often, or how far, she has done something.</summary>
    public Notes<int> Deeds { get; } = new(nameof(Guest.Note), 0, static (theirs, _, mine, isOlder) => isOlder ? mine : Math.Max(theirs, mine));

    /// <summary>How many she has of a thing.</summary>
    public Notes<int> Things { get; } =
        new(nameof(Guest.Carry), 0, static (theirs, ancestor, mine, _) => (int)Math.Clamp((long)theirs + mine - ancestor, 0, Guest.MostOfAThing));

    public Notes<string> Texts { get; } = new(nameof(Guest.Write), "", static (theirs, _, mine, isOlder) => isOlder ? mine : theirs);

    /// <summary>What she has put on; empty when that is what the town knows.</summary>
    public string Look => page.Look;

    /// <summary>Done when her disk has what was to be written last.</summary>
    internal Task Writing { get; private set; } = Task.CompletedTask;

    /// <summary>The town has all of it on its own disk.</summary>
    internal bool IsKept => !isChanged && numbers.Kept >= numbers.Last;

    public void Wear(string look, GuestOnClient? player) {
        (page.Look, isChanged, hasDressed) = (look, true, true);
        player?.CallServer(nameof(Guest.Wear), look);
    }

    /// <summary>
    /// Whether the town keeps that, too. What it doesn't would be gone the next time, and take the place of something else if it forgets her.
    /// </summary>
    public bool HasRoom<T>(Notes<T> notes, string name, T value) where T : notnull {
        int before = notes.SizeOf(name, notes.Get(name)), more = notes.SizeOf(name, value) - before;
        return more <= 0 || (before > 0 || notes.Names.Count() < Guest.MostNames) && Deeds.Size + Things.Size + Texts.Size + more <= Guest.MostBytes;
    }

    /// <summary>She has changed something. The town hears it soon, if it hears her.</summary>
    public void Change<T>(Notes<T> notes, string name, T value) where T : notnull {
        notes.Set(name, value);
        isChanged = true;
    }

    /// <summary>Once a frame.</summary>
    public void Update(float seconds, GuestOnClient? player) {
        if (host?.Kept > numbers.Kept) (numbers.Kept, isChanged) = (host.Kept, true);
        if (host?.Kept >= 0 && page.Former != "") (page.Former, isChanged) = ("", true);
        if (player?.Look is { Length: > 0 } worn && worn != page.Worn) (page.Worn, isChanged) = (worn, true);
        time += seconds;
        if (Writing.IsCompleted) {
            numbers.EndWriting();
            if ((isChanged || isFailing) && writes.Take(time, isFailing ? 25 : 1)) {         // a disk that takes nothing is asked less often
                if (Prepare(player) is { } text) {
                    string file = FileOf(figure);
                    Writing = Task.Run(() => Write(file, text));
                } else numbers.EndWriting();
            }
        }
        if (player != null) Tell(player);
    }

    /// <summary>Her game ends.</summary>
    public void Close(GuestOnClient? player = null) {
        Save(player);
        if (player != null) Tell(player);
    }

    // ---- the town

    void Tell(GuestOnClient player) {
        int most = isNumbered ? player.Told!.GetValueOrDefault(page.Game) + MostOnTheWay : int.MaxValue;
        while (numbers.Next(most) is { } number) _ = Deeds.Tell(player, number) || Things.Tell(player, number) || Texts.Tell(player, number);
    }

    /// <summary>She is in the town by that account, for the first time or after a lost line. False while it hasn't taken yet what it has forgotten.</summary>
    public bool Arrive(GuestOnClient player, string account, bool isNameless = false) {
        isNumbered = folder != null && player.Told != null && player.Id.All(char.IsAsciiHexDigit);         // some towns are older
        bool isSame = host != null;
        if (isNumbered) {
            if (player.Id != figure) {
                if (search?.Figure != player.Id) {
                    Save(null);                         // or it wouldn't find the one on which it is
                    search = (player.Id, FindPage(player, account));
                }
                if (!search.Value.Page.IsCompleted) return false;
                isSame = Turn(player, search.Value.Page.Result);
                search = null;
            }
            if (IsReminding(player)) return false;
            Merge(player);
            (page.Town, page.Key, page.Home, page.Account, page.IsNameless) = (WorldServer.Address ?? "", Key, Home, account, isNameless);
            player.CallServer(nameof(Guest.Begin), page.Game);
        } else {
            Deeds.Arrive(player.Deeds ?? []);
            Things.Arrive(player.Things ?? []);
            Texts.Arrive(player.Texts ?? []);
            numbers.Confirm(numbers.Last);
            if (folder != null) Drop(Nobody);
        }
        host = player;
        Dress(player, isSame);
        isChanged = true;
        return true;
    }

    void Merge(GuestOnClient player) {
        int heard = player.Told!.GetValueOrDefault(page.Game);
        // If nobody else has told it anything since she was here, whatever it has otherwise is older.
        bool isOlder = player.Told!.All(one => one.Value <= (one.Key == page.Game ? numbers.Last : page.Heard.GetValueOrDefault(one.Key)));
        // A copy of the page would go on with the same numbers; and a town that was put back may lack changes that nobody knows any more.
        bool countsAnew = page.Home != Home || heard < numbers.First;
        numbers.Confirm(heard, countsAnew);
        Deeds.Arrive(player.Deeds ?? [], heard, isOlder, numbers.First, countsAnew);
        Things.Arrive(player.Things ?? [], heard, isOlder, numbers.First, countsAnew);
        Texts.Arrive(player.Texts ?? [], heard, isOlder, numbers.First, countsAnew);
        if (countsAnew) {
            page.Game = NewName();
            numbers.Renumber();
        }
        page.Heard = player.Told!.Where(one => one.Key != page.Game).ToDictionary();
    }

    /// <summary>
    /// The town has lost her: it was put back to a time before she came, or had no room for her any more. It gets all that it had, and how far it had heard
    /// each of her games, also when another one was quicker that knows less. True until it has that.
    /// </summary>
    bool IsReminding(GuestOnClient player) {
        if (reminded != (player, player.Arrivals)) {
            Page its = page.Former != "" ? Read(page.Former) : Whole;
            Dictionary<string, int> heard = new(its.Heard) { [its.Game] = its.Told };
            bool knowsMore = page.Former != "" && player.ToldThen != null && (player.Told!.GetValueOrDefault(its.Game) < numbers.First
                || player.ToldThen.All(one => heard.GetValueOrDefault(one.Key) >= one.Value));
            var (deeds, things, texts) = (its.Deeds.All, its.Things.All, its.Texts.All);
            if ((player.IsNew || knowsMore) && deeds.Count + things.Count + texts.Count > 0) {
                (reminded, host, numbers.Kept) = ((player, player.Arrivals), null, numbers.First);
                player.CallServer(nameof(Guest.Remember), heard.Keys.ToArray(), heard.Values.ToArray(), deeds.Keys.ToArray(), deeds.Values.ToArray(),
                    things.Keys.ToArray(), things.Values.ToArray(), texts.SelectMany(static one => new[] { one.Key, one.Value }).ToArray());
                player.CallServer(nameof(Guest.Begin), page.Game);
            }
        }
        return reminded == (player, player.Arrivals) && player.Told!.LastOrDefault().Key != page.Game;
    }

    /// <summary>
    /// By whose name her page of this town lies there, if she has one. A town that was lost may have begun again at another address. Nothing else tells it from
    /// a second one with the same keys than that the first one is gone, so it is asked. Whoever is known here already must have told her notes of then.
    /// </summary>
    Task<string?> FindPage(GuestOnClient player, string account) {
        string? known = File.Exists(FileOf(player.Id)) ? player.Id : FigureWith(kept => IsHere(kept) && kept.Account == account);
        List<(string Figure, string Town)> others = known != null ? [] : [
            .. FiguresWith(kept => kept.Account == account && kept.Key == Key && (kept.Heir == "" || kept.Heir == WorldServer.Address)
                && (player.IsNew || kept.Heard.Keys.Append(kept.Game).Any(player.Told!.ContainsKey))).Select(one => (one, Read(one).Town))
        ];
        return others.Count == 0 ? Task.FromResult(known) : Task.Run(() => (string?)others.Find(static one => !PracticeOrigins.IsThere(one.Town)).Figure);
    }

    /// <summary>
    /// She is another figure than her game thought: false when she is somebody else now. Whoever comes for the first time brings along what she has just done,
    /// and whoever has played without a name all that she has, once she takes a new one.
    /// </summary>
    bool Turn(GuestOnClient player, string? known) {
        Save(null);
        string former = figure;
        figure = player.Id;
        if (known == former) {
            if (page.Former == "") page.Former = known;
            return host != null;
        }
        if (known == null && former == Nobody) {
            OnDisk(former, file => WholeFile.Replace(file, FileOf(figure)));
            return true;
        }
        bool comesAlong = former == Nobody || known == null && page.IsNameless && player.IsNew;
        var (deeds, things, texts, look) = (Deeds.Whole(), Things.Whole(), Texts.Whole(), page.Look != "" ? page.Look : page.Worn);
        Load(known ?? figure);
        if (known != null && !IsHere(page)) Write(FileOf(known), Encode(page with { Heir = WorldServer.Address ?? "" }));
        figure = player.Id;
        if (known != null && known != figure && page.Former == "") page.Former = known;
        hasDressed &= comesAlong;
        if (!comesAlong) return false;
        Deeds.Add(deeds);
        Things.Add(things);
        Texts.Add(texts);
        if (look != "") page.Look = look;
        isChanged = true;
        Save(null);
        if (former == Nobody) Drop(Nobody);             // last: if the game ends between, rather twice than never
        return true;
    }

    /// <summary>Her account is closed, with all that was kept of her.</summary>
    public void Forget(string account) {
        Writing.Wait();
        while (FigureWith(kept => IsHere(kept) && kept.Account == account) is { } its && Drop(its)) { }
        if (page.Account != account) return;
        Load(Nobody);
        (host, isChanged) = (null, false);
    }

    // Whoever has just made an account of her own comes in as somebody new, in the clothes that she has.
    void Dress(GuestOnClient player, bool isSame) {
        string now = player.Look ?? "";
        if (!isSame && !hasDressed && now != "" && now != page.Worn) page.Look = "";           // she has dressed elsewhere since
        string wanted = now == "" && page.Look == "" ? page.Worn : page.Look;
        if (wanted != "" && wanted != now) player.CallServer(nameof(Guest.Wear), wanted);
        if (now != "") page.Worn = now;
    }

    // ---- on her disk

    /// <summary>
    /// What has to lie there; nothing in a town that never says what it has on its own. Changes get their numbers as soon as the town hears her.
    /// </summary>
    byte[]? Prepare(GuestOnClient? player) {
        isChanged = false;
        if (player != null) Number();
        numbers.BeginWriting();
        return folder == null || host != null && !isNumbered ? null : Encode(Whole);
    }

    Page Whole => page with {
        Form = Numbered, Told = numbers.Last, Kept = numbers.Kept,
        Deeds = Deeds.After(numbers.Kept), Things = Things.After(numbers.Kept), Texts = Texts.After(numbers.Kept)
    };

    static byte[] Encode(Page page) => Encoding.UTF8.GetBytes(Json.Write(page));

    void Number() => numbers.Last = Texts.Number(Things.Number(Deeds.Number(numbers.Last)));

    void Save(GuestOnClient? player) {
        Writing.Wait();
        if ((isChanged || isFailing) && Prepare(player) is { } text) Write(FileOf(figure), text);
        numbers.EndWriting();
    }

    void Write(string file, byte[] text) {
        try {
            Directory.CreateDirectory(folder!);
            WholeFile.Write(file, text);
            isFailing = false;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            if (!isFailing) Log.Warning($"What the town hasn't noted yet is lost if the game ends before: {e.Message}");
            isFailing = true;
        }
    }

    bool Drop(string whose) => OnDisk(whose, File.Delete);

    bool OnDisk(string whose, Action<string> work) {
        try {
            if (File.Exists(FileOf(whose))) work(FileOf(whose));
            return true;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Warning($"What she has done before may count once more: {e.Message}");
            return false;
        }
    }

    /// <summary>Where it lies: a page from elsewhere is a copy.</summary>
    string Home => Environment.MachineName + " " + folder;

    static bool IsHere(Page page) => page.Town == WorldServer.Address;

    /// <summary>What all towns of one maker have in common.</summary>
    static string Key => Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(Kestrix.Common.Utils.GatePublicKey)).AsSpan(0, 8));

    string FileOf(string whose) => Path.Combine(folder!, whose + Ending);

    /// <summary>Who she was last, of those whose pages are so.</summary>
    string? FigureWith(Predicate<Page> isSo) => FiguresWith(isSo).FirstOrDefault();

    IEnumerable<string> FiguresWith(Predicate<Page> isSo) => !Directory.Exists(folder) ? []
        : new DirectoryInfo(folder).GetFiles("*" + Ending).OrderByDescending(static file => file.LastWriteTimeUtc)
            .Select(static file => Path.GetFileNameWithoutExtension(file.Name)).Where(one => one != Nobody && isSo(Read(one)));

    /// <summary>Goes on with the page of that figure. What lies in the file goes the same way as all else, so it can say no more than a game could.</summary>
    void Load(string whose) {
        (figure, page) = (whose, Read(whose));
        numbers.Load(page.Told, page.Kept);
        bool isOlder = page.Form != Numbered;
        Deeds.Load(page.Deeds, isOlder);
        Things.Load(page.Things, isOlder);
        Texts.Load(page.Texts, isOlder);
        if (isOlder) Number();                          // older games may have told the town more than they had noted: in this order
    }

    Page Read(string whose) {
        string file = FileOf(whose);
        try {
            if (File.Exists(file) && Json.Read<Page>(File.ReadAllText(file)) is { Game: not (null or ""), Heard: not null } kept
                && kept is { Deeds: not null, Things: not null, Texts: not null }) return kept;
        } catch (Exception e) when (e is JsonException or IOException or UnauthorizedAccessException) {
            Log.Error($"What the town hadn't noted yet can't be read, and lies aside as {file}.unreadable: {e.Message}");
            if (e is JsonException) WholeFile.Replace(file, file + ".unreadable");
        }
        return new();
    }

    static string NewName() => RandomNumberGenerator.GetHexString(GameLetters, lowercase: true);

    sealed record Page {
        public int Form;                                // older games have none
        public bool IsNameless;                         // she plays as a guest
        public string Town = "", Key = "", Heir = "";   // where it is, and where it has begun again
        public string Former = "";                      // whose page has what this town has lost, until it has all of that on its disk
        public string Account = "", Home = "", Game = NewName(), Look = "", Worn = "";
        public int Told, Kept;                          // the last number, and up to which the town had all on its disk when it last said so
        public Dictionary<string, int> Heard = [];      // how far the town had heard each of her other games when she came in
        public Notes<int>.Sheet Deeds = new(), Things = new();
        public Notes<string>.Sheet Texts = new();
    }
}
