using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using Bay;
using Client.Net;
using Engine;
using Kestrix.Common.Entity;

namespace Client.Bay;

/// <summary>
/// What the player has done and has with her. What she changes counts at once; the town hears it as soon as it can be reached. Until the town has it on its
/// disk it lies on hers, so nothing is lost when her game ends before. Her game numbers what it tells, and the town notes how far it has heard: so it is known
/// what was lost on the way, also when she has played elsewhere meanwhile.
/// </summary>
sealed class Notebook {
    const string Ending = ".json", Nobody = "nobody";   // before a town has told who she is
    const int MostOnTheWay = 100, GameLetters = 8;
    const float WriteSeconds = 5;

    readonly string? folder;                            // none for a town that keeps it all by itself
    Page page = new();
    string figure = Nobody;                             // whose page it is: she has another one in each town, and with each account
    bool isNumbered, isIn, isChanged;
    float untilWritten;
    Task writing = Task.CompletedTask;

    /// <summary>In a folder it begins as it was the last time in the same town, until that has told who she is now.</summary>
    public Notebook(string? folder = null) {
        this.folder = folder;
        if (folder == null || !Directory.Exists(folder)) return;
        foreach (var file in new DirectoryInfo(folder).GetFiles("*" + Ending).OrderByDescending(static file => file.LastWriteTimeUtc)) {
            Turn(Path.GetFileNameWithoutExtension(file.Name), carries: false);
            if (page.Town == WorldServer.Address) return;
        }
        if (figure != Nobody) Turn(Nobody, carries: false);
    }

    /// <summary>How often, or how far, she has done something.</summary>
    public Notes<int> Deeds { get; } = new(nameof(Guest.Note), 0, static (now, _, value) => Math.Max(now, value));

    /// <summary>How many she has of a thing.</summary>
    public Notes<int> Things { get; } =
        new(nameof(Guest.Carry), 0, static (now, before, value) => (int)Math.Clamp((long)now + value - before, 0, Guest.MostOfAThing));

    public Notes<string> Texts { get; } = new(nameof(Guest.Write), "", static (now, _, _) => now);

    /// <summary>What she has put on; empty when that is what the town knows.</summary>
    public string Look => page.Look;

    public void Wear(string look, GuestOnClient? player) {
        (page.Look, isChanged) = (look, true);
        player?.CallServer(nameof(Guest.Wear), look);
    }

    /// <summary>She has changed something. The town hears it now, if it hears her.</summary>
    public void Change<T>(Notes<T> notes, string name, T value, GuestOnClient? player) where T : notnull {
        notes.Set(name, value);
        isChanged = true;
        if (player != null) Tell(player);
    }

    void Tell(GuestOnClient player) {
        int most = isNumbered ? player.Told!.GetValueOrDefault(page.Game) + MostOnTheWay : int.MaxValue, before = page.Told;
        page.Told = Texts.Tell(player, Things.Tell(player, Deeds.Tell(player, before, most), most), most);
        int kept = isNumbered ? player.Kept : page.Told;
        if (kept > page.Kept) {
            page.Kept = kept;
            Deeds.Keep(kept);
            Things.Keep(kept);
            Texts.Keep(kept);
        } else if (page.Told == before) return;
        isChanged = true;
    }

    /// <summary>She is in the town, for the first time or after a lost line.</summary>
    public void Arrive(GuestOnClient player) {
        isNumbered = folder != null && player.Told != null && player.Id.All(char.IsAsciiHexDigit);         // some towns are older
        bool isSame = isIn;
        if (isNumbered && player.Id != figure) {
            bool isNew = player.Place is not { Count: 4 };           // whoever makes an account while she plays brings along what she has just done
            isSame = figure == Nobody || isIn && isNew;
            Turn(player.Id, carries: isSame);
        } else if (!isNumbered) Forget();
        isIn = true;
        int heard = isNumbered ? player.Told!.GetValueOrDefault(page.Game) : 0;
        if (heard > page.Told) {
            Deeds.Settle();
            Things.Settle();
            Texts.Settle();
        }
        // Else it has lost something, or was put back from a copy: she has what is newer.
        int? known = isNumbered && heard >= page.Kept ? heard : null;
        Deeds.Arrive(player.Deeds ?? [], known);
        Things.Arrive(player.Things ?? [], known);
        Texts.Arrive(player.Texts ?? [], known);
        (page.Town, page.Told, page.Kept) = (WorldServer.Address ?? "", heard, heard);
        if (isNumbered) player.CallServer(nameof(Guest.Begin), page.Game);
        Tell(player);
        Dress(player, isSame);
        (isChanged, untilWritten) = (true, 0);
    }

    // Whoever has just made an account of her own comes in as somebody new, in the clothes that she has.
    void Dress(GuestOnClient player, bool isSame) {
        string now = player.Look ?? "";
        if (!isSame && now != "" && now != page.Worn) page.Look = "";           // she has dressed elsewhere since
        string wanted = now == "" && page.Look == "" ? page.Worn : page.Look;
        if (wanted != "" && wanted != now) player.CallServer(nameof(Guest.Wear), wanted);
        if (now != "") page.Worn = now;
    }

    // ---- on her disk ----

    /// <summary>Once a frame.</summary>
    public void Update(float seconds, GuestOnClient? player) {
        if (player != null) Tell(player);
        untilWritten -= seconds;
        if (!isChanged || untilWritten > 0 || !writing.IsCompleted || Written() is not { } text) return;
        (isChanged, untilWritten) = (false, WriteSeconds);
        string file = FileOf(figure);
        writing = Task.Run(() => Write(file, text));
    }

    /// <summary>Her game ends.</summary>
    public void Close() {
        writing.Wait();
        if (isChanged && Written() is { } text) Write(FileOf(figure), text);
    }

    // An older town never says what it has on its disk.
    byte[]? Written() => folder == null || isIn && !isNumbered ? null
        : Encoding.UTF8.GetBytes(Json.Write(page with { Deeds = Deeds.State, Things = Things.State, Texts = Texts.State }));

    string FileOf(string figure) => Path.Combine(folder!, figure + Ending);

    static void Write(string file, ReadOnlySpan<byte> text) {
        try {
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            WholeFile.Write(file, text);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            Log.Warning($"What the town hasn't noted yet is lost if the game ends before: {e.Message}");
        }
    }

    /// <summary>Goes on with the page of that figure. What lies in the file goes the same way as all else, so it can say no more than a game could.</summary>
    void Turn(string figure, bool carries) {
        Close();
        Page former = page;
        string file = FileOf(figure);
        page = new() { Game = RandomNumberGenerator.GetHexString(GameLetters, lowercase: true), Town = WorldServer.Address ?? "" };
        try {
            if (File.Exists(file) && Json.Read<Page>(File.ReadAllText(file)) is { Game: not "", Deeds: not null, Things: not null, Texts: not null } kept)
                page = kept;
        } catch (Exception e) when (e is JsonException or IOException or UnauthorizedAccessException) {
            Log.Error($"What the town hadn't noted yet can't be read, and lies aside as {file}.unreadable: {e.Message}");
            if (e is JsonException) WholeFile.Replace(file, file + ".unreadable");
        }
        if (carries) (page.Look, page.Worn) = (former.Look, former.Worn);
        Deeds.Load(page.Deeds, carries);
        Things.Load(page.Things, carries);
        Texts.Load(page.Texts, carries);
        if (carries) Forget();
        (this.figure, isChanged) = (figure, carries);
    }

    // What she had done before a town knew her is that town's now.
    void Forget() { if (folder != null && File.Exists(FileOf(Nobody))) Write(FileOf(Nobody), "{}"u8); }

    sealed record Page {
        public string Town = "", Game = "", Look = "", Worn = "";
        public int Told, Kept;                          // the last number that the town was told, and up to which it had all when it last said so
        public Notes<int>.Sheet Deeds = new(), Things = new();
        public Notes<string>.Sheet Texts = new();
    }
}
