using System.Globalization;
using System.Net;
using System.Security.Cryptography;
using System.Text;
using Kit;
using MongoDB.Bson;

namespace Gate;

/// <summary>
/// Who somebody is. A guest is whoever has the secret of her game: her name is made from it by a keyed hash, so what all others read lets nobody in.
/// The name of an account belongs to whoever took it first, by a password. A name alone is enough only where nobody else can reach the gate.
/// For any thread.
/// </summary>
sealed class AccountBook {
    /// <summary>The password that no account has, to try what a game says then.</summary>
    public const string WrongPassword = "wrong";

    const string GuestName = Bay.Guest.Nameless, Letters = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";
    const int GuestLetters = 10, LongestName = 24, MostTries = 10, KeySize = 12, NewPassword = 10;
    static readonly string[] masters = [.. ChatServer.MastersNames.SelectMany(Faces.Of).Distinct()];
    static readonly TimeSpan afterTries = TimeSpan.FromSeconds(10);

    readonly Lock access = new();
    readonly Dictionary<string, Account> all = [];
    readonly Dictionary<string, string> seals = [];     // of players whose accounts have other names, once one of these has a new password
    readonly HashSet<string> faces = [], reserved = []; // what others see of these names, and of those by which others speak
    readonly Shares newNames = new(most: 900, inASecond: 0.05);          // each is kept until it is closed, and so is all that is done by it
    readonly Passwords passwords = new();
    readonly IPlayerStore? store;

    /// <summary>Without a store all accounts are gone with the gate.</summary>
    public AccountBook(IPlayerStore? store = null) {
        this.store = store;
        foreach (BsonDocument kept in store?.Accounts ?? []) {
            var account = Account.Read(kept);
            all[account.Name] = account;
            faces.UnionWith(Faces.Of(account.Name));
        }
        foreach (var account in all.Values) if (account.Seal != "") Seal(account.Player!);
    }

    /// <summary>Whether players are who they say they are. Only for gates that this machine alone can reach.</summary>
    public bool TrustsNames { get; init; } = true;

    /// <summary>By these names others speak, such as the people of a town.</summary>
    public IEnumerable<string> Reserved { init => reserved.UnionWith(value.SelectMany(Faces.Of)); }

    /// <summary>Deletes what else is kept of a player, before the store forgets her.</summary>
    public Func<string, Task>? Forgets { get; set; }

    /// <summary>Whoever is on it is nobody here, but can still close her account.</summary>
    public BanList Bans { get; init; } = new();

    public static bool IsGuest(string player) => player.StartsWith(GuestName, StringComparison.OrdinalIgnoreCase);

    /// <summary>The same name for the same secret, always. Nobody can try enough secrets to find one that gives somebody else's.</summary>
    public static string GuestOf(string secret) {
        byte[] hash = LoginTickets.Hash("guest", secret);
        return GuestName + string.Concat(Enumerable.Range(0, GuestLetters).Select(i => Letters[hash[i] % Letters.Length]));
    }

    // ---- accounts

    /// <summary>
    /// Whether the name is hers: by its password, which is the one with which it was first taken. A name by which somebody has played before there were
    /// passwords is only given to whoever can show that she is this player. Without an address she is at this machine. Ends with a
    /// <see cref="TimeoutException"/> when nobody can look at it now, or no new name is left for those who come from there.
    /// </summary>
    public async Task<bool> Open(string name, string password, string? shown = null, IPAddress? address = null) {
        if (password is "" or WrongPassword) return false;
        IPAddress from = address ?? IPAddress.Loopback;
        Account? account;
        lock (access) all.TryGetValue(name, out account);
        if (account == null) {
            bool isHers = shown == name;
            if (!IsFit(name) || !isHers && (IsLikeOthers(name) || store != null && await store.Knows(name))) return false;
            if (!newNames.Take(from)) throw new TimeoutException("too many names are taken");
            var fresh = new Account(name, NewKey(), await passwords.Keep(password, from));
            lock (access) {
                if (!all.TryGetValue(name, out account)) {
                    if (!isHers && IsLikeOthers(name)) return false;
                    faces.UnionWith(Faces.Of(name));
                    all.Add(name, fresh);
                    _ = fresh.LetIn(from);
                    Keep(fresh);
                    return true;
                }                                   // somebody was faster
            }
        }
        return await Try(account, password, from);
    }

    async Task<bool> Try(Account account, string password, IPAddress from) {
        lock (access) if (!account.MayTry(from)) return false;          // before the work: else many at once would count as one
        try {
            if (!await passwords.Fits(password, account.Password, from)) return false;
        } catch (TimeoutException) {                // nobody has looked at it
            lock (access) account.GiveBack(from);
            throw;
        }
        lock (access) {
            account.GiveBack(from);
            if (account.LetIn(from) && all.GetValueOrDefault(account.Name) == account) _ = store?.Keep(account.Write());
        }
        return true;
    }

    static bool IsFit(string name) =>
        name.Length is > 0 and <= LongestName && name.Trim() == name && !name.Any(static letter => letter == '|' || IsUnseen(letter) || IsOld(letter))
            && name.EnumerateRunes().Any(Rune.IsLetterOrDigit) && !Faces.IsMixed(name)
            && !IsLikeGuest(Faces.Plain(name)) && !Faces.Of(name).Any(static face => masters.Any(face.Contains));

    /// <summary>Also with one wrong letter in front of so many others: nobody compares two such names to their end.</summary>
    static bool IsLikeGuest(string name) => IsGuest(name)
        || name.Length == GuestName.Length + GuestLetters
            && GuestName.Zip(name).Count(static pair => char.ToUpperInvariant(pair.First) != char.ToUpperInvariant(pair.Second)) == 1;

    bool IsLikeOthers(string name) {
        lock (access) return Faces.Of(name).Any(face => reserved.Contains(face) || faces.Contains(face));
    }

    static bool IsUnseen(char letter) =>
        char.GetUnicodeCategory(letter) is UnicodeCategory.Control or UnicodeCategory.Format
            or UnicodeCategory.LineSeparator or UnicodeCategory.ParagraphSeparator || "\u115F\u1160\u3164\uFFA0".Contains(letter);

    /// <summary>Second copies of Chinese letters, and Latin ones for sounds or abbreviations: nobody types them, and they look like others.</summary>
    static bool IsOld(char letter) =>
        letter is (>= '\u2E80' and <= '\u2FDF') or (>= '\uF900' and <= '\uFAFF') or '\uD87E'
            or (>= '\u1D00' and <= '\u1DBF') or (>= '\uA720' and <= '\uA7FF') or (>= '\uAB30' and <= '\uAB6F');

    public bool Has(string name) { lock (access) return all.ContainsKey(name); }

    public string[] Names { get { lock (access) return [.. all.Keys]; } }

    /// <summary>Who is played with that account: the player of its name, unless it was bound to another one.</summary>
    public string PlayerOf(string name) { lock (access) return all.GetValueOrDefault(name)?.Player ?? name; }

    /// <summary>Somebody comes in by that account. The first time it is bound to the player of its name, and the answer is true.</summary>
    public bool Begin(string name) {
        lock (access) {
            if (!all.TryGetValue(name, out Account? account) || account.Player != null) return false;
            Bind(account, name, 0);
            return true;
        }
    }

    /// <summary>Tells of a player whether she is only a guest, as things are now.</summary>
    public Func<string, bool> WhoIsGuest() {
        lock (access) {
            HashSet<string?> known = [.. all.Values.Select(static account => account.Player)];
            return player => IsGuest(player) && !known.Contains(player);
        }
    }

    /// <summary>One more way to be that player. False when the account has a player already.</summary>
    public bool Bind(string name, string player, int way) {
        lock (access) {
            if (!all.TryGetValue(name, out Account? account) || account.Player != null && account.Player != player) return false;
            Bind(account, player, way);
            return true;
        }
    }

    void Bind(Account account, string player, int way) {
        (account.Player, account.Way) = (player, way);
        Keep(account);
    }

    void Keep(Account account) => account.Kept = store?.Keep(account.Write()) ?? Task.CompletedTask;

    /// <summary>Done when that account, its password and whose it is outlive the gate. Nobody is told before that she has it.</summary>
    public Task Kept(string name) { lock (access) return all.GetValueOrDefault(name)?.Kept ?? Task.CompletedTask; }

    /// <summary>Whether she is a minor, as she has proved; none when she hasn't yet.</summary>
    public bool? IsMinor(string player) { lock (access) return all.GetValueOrDefault(player)?.IsMinor; }

    public void NoteAge(string player, bool isMinor) {
        lock (access) {
            if (!all.TryGetValue(player, out Account? account)) return;
            account.IsMinor = isMinor;
            Keep(account);
        }
    }

    /// <summary>The accounts that were bound to a player, and by which way each.</summary>
    public (string Name, int Way)[] Bound(string player) {
        lock (access)
            return [.. all.Values.Where(account => account.Player == player && account.Name != player).Select(static account => (account.Name, account.Way))];
    }

    /// <summary>Nothing is left of her when this is done. Whoever takes her name then is somebody else.</summary>
    public async Task Close(string player) {
        string[] accounts;
        lock (access) accounts = [.. all.Values.Where(account => account.Player == player || account.Name == player).Select(static account => account.Name)];
        if (Forgets != null) await Forgets(player);
        if (store != null) await store.Forget(player, accounts);
        lock (access) {
            foreach (string account in accounts) all.Remove(account);
            seals.Remove(player);
            faces.IntersectWith(all.Keys.SelectMany(Faces.Of));
        }
    }

    /// <summary>
    /// Gives the account another password and tells it; none when nobody has that name. Whoever has signed in before has to do it anew.
    /// </summary>
    public async Task<string?> Renew(string name) {
        string password = RandomNumberGenerator.GetString("abcdefghijkmnpqrstuvwxyz23456789", NewPassword);
        string kept = await passwords.Keep(password, IPAddress.Loopback);
        lock (access) {
            if (!all.TryGetValue(name, out Account? old)) return null;
            bool isOfAnother = old.Player != null && old.Player != name;
            var account = new Account(name, NewKey(), kept) {
                Player = old.Player, Way = old.Way, Seal = isOfAnother ? NewKey() : "", Home = old.Home, IsMinor = old.IsMinor
            };
            Keep(account);
            all[name] = account;
            if (isOfAnother) Seal(account.Player!);
        }
        await Kept(name);
        return password;
    }

    void Seal(string player) {
        var its = all.Values.Where(account => account.Player == player).Select(static account => account.Seal);
        seals[player] = string.Concat(its.Order(StringComparer.Ordinal));
    }

    static string NewKey() => Convert.ToHexStringLower(RandomNumberGenerator.GetBytes(KeySize));

    // ---- what shows that one is a player; it is worth nothing any more when her account is closed

    string KeyOf(string player) { lock (access) return all.GetValueOrDefault(player)?.Key + seals.GetValueOrDefault(player); }

    /// <summary>See <see cref="LoginTickets.Issue"/>.</summary>
    public byte[] Issue(string player) => LoginTickets.Issue(player, KeyOf(player));

    /// <summary>Whose login it is; none if it is nobody's, or too old.</summary>
    public string? Check(ReadOnlyMemory<byte> login) => LoginTickets.Check(login, KeyOf) is { } player && !Bans.Has(player) ? player : null;

    /// <summary>See <see cref="LoginTickets.TicketOf"/>.</summary>
    public string TicketOf(string player) => LoginTickets.TicketOf(player, KeyOf(player));

    /// <summary>Whose ticket it is; none if it is nobody's.</summary>
    public string? CheckTicket(string? ticket) => ticket == LoginTickets.PracticeTicket && !TrustsNames ? null : LoginTickets.CheckTicket(ticket, KeyOf);

    /// <summary>Who is played with that ticket; none if it is nobody's.</summary>
    public string? PlayerWith(string? ticket) => CheckTicket(ticket) is { } name ? PlayerOf(name) : null;

    /// <summary>Whoever guesses has to wait. A try is wrong until it has turned out right.</summary>
    sealed class Tries {
        int wrong;
        DateTime next;

        public bool Take() {
            if (wrong >= MostTries && DateTime.UtcNow < next) return false;
            (wrong, next) = (wrong + 1, DateTime.UtcNow + afterTries);
            return true;
        }

        public void GiveBack() => wrong = Math.Max(0, wrong - 1);

        public void Clear() => (wrong, next) = (0, default);
    }

    /// <summary>A name that somebody has taken.</summary>
    sealed class Account(string name, string key, string password) {
        readonly Tries own = new();
        readonly Shares fromElsewhere = new(Shares.Small * MostTries, 1 / afterTries.TotalSeconds);

        public string Name => name;
        public string Key => key;
        public string Password => password;

        /// <summary>Who is played with it; none until then.</summary>
        public string? Player;

        /// <summary>The last time that it was written for more than where she is at home.</summary>
        public Task Kept = Task.CompletedTask;

        /// <summary>How it was bound to another player.</summary>
        public int Way;

        /// <summary>New with each new password, if it was bound to one.</summary>
        public string Seal = "";

        /// <summary>None until she has told how old she is.</summary>
        public bool? IsMinor;

        /// <summary>Where she has signed in last. It is kept, or after a restart whoever guesses would keep her out.</summary>
        public string? Home;

        /// <summary>Nobody has to wait for those who guess elsewhere: least of all where she has signed in last.</summary>
        public bool MayTry(IPAddress from) => IsHome(from) ? own.Take() : fromElsewhere.Take(from);

        public void GiveBack(IPAddress from) {
            if (IsHome(from)) own.GiveBack();
            else fromElsewhere.GiveBack(from);
        }

        bool IsHome(IPAddress from) => LoginTickets.HomeOf(from)[^1] == Home;

        /// <summary>Whether there is something new to be kept.</summary>
        public bool LetIn(IPAddress from) {
            own.Clear();
            (string? before, Home) = (Home, LoginTickets.HomeOf(from)[^1]);
            return Home != before;
        }

        public BsonDocument Write() => new() {
            { "_id", name }, { "key", key }, { "password", password }, { "player", (BsonValue?)Player ?? BsonNull.Value }, { "way", Way }, { "seal", Seal },
            { "home", (BsonValue?)Home ?? BsonNull.Value }, { "minor", (BsonValue?)IsMinor ?? BsonNull.Value }
        };

        public static Account Read(BsonDocument kept) => new(kept["_id"].AsString, kept["key"].AsString, kept["password"].AsString) {
            Player = kept["player"].IsBsonNull ? null : kept["player"].AsString, Way = kept["way"].ToInt32(), Seal = kept.GetValue("seal", "").AsString,
            Home = (kept.GetValue("home", null) as BsonString)?.Value, IsMinor = (kept.GetValue("minor", null) as BsonBoolean)?.Value
        };
    }
}
