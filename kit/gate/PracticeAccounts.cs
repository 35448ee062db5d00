using System.Text.Json.Nodes;

namespace Gate;

/// <summary>
/// The accounts of players: whoever has a name has one, and a password that isn't "wrong". Names that begin with "young" must first tell who
/// they are. What accounts are bound to is known until the gate ends.
/// </summary>
sealed class PracticeAccounts {
    const int Guest = 3, PhoneNumber = 11, Account = 15, Publisher = 32, LongestName = 64;

    static readonly int[] s_ways = [Guest, Account, Publisher];

    readonly Lock _access = new();
    readonly Dictionary<(int Way, string Identity), string> _owners = [];       // ways to sign in that were bound to somebody's account
    readonly HashSet<string> _known = [], _adults = [], _minors = [];

    /// <summary>The answer to a request of the platform's services; none when it isn't one.</summary>
    public JsonObject? Answer(string path, Dictionary<string, string> form, string token, string language) {
        lock (_access) return path switch {
            "/sdk/login" => SignIn(form),
            "/sdk/register" => Register(form),
            "/sdk/bind" => Bind(form, PracticeUsers.CheckTicket(token)),
            "/sdk/user/login-channels" => Ways(PracticeUsers.CheckTicket(token)),
            "/sdk/region-agreement/check" => Ok(new JsonObject { ["need_agree"] = true, ["agreement_id"] = 1, ["region"] = "practice", ["text"] = Agreement(language) }),
            "/sdk/anti-addiction/report/online" => Ok(Age(PracticeUsers.CheckTicket(token) ?? "", language)),
            "/sdk/idcard/check-with-token" => Verify(form, PracticeUsers.CheckTicket(token) ?? "", language),
            "/sdk/region-code" => Answer(200, "", JsonValue.Create("practice")),
            "/sdk/region-agreement/save" or "/sdk/sms-code" or "/sdk/send-code/forget-pwd" or "/sdk/forget-pwd" or "/sdk/message/token/register" => Ok([]),
            _ => null
        };
    }

    /// <summary>The account is gone; the same name gets a new one.</summary>
    public void Close(string user) {
        lock (_access) {
            _known.Remove(user);
            foreach (var way in _owners.Where(pair => pair.Value == user).Select(static pair => pair.Key).ToArray()) _owners.Remove(way);
        }
    }

    /// <summary>Names are kept, so strangers may not fill the memory with them.</summary>
    public static bool IsName(string name) => name.Length is > 0 and <= LongestName;

    public static bool IsPassword(string password) => password is not ("" or PracticeWeb.WrongPassword);

    // ---- who it is

    JsonObject SignIn(Dictionary<string, string> form) => Who(form, out int way) is { } user ? Welcome(_owners.GetValueOrDefault((way, user), user), way) : Refusal();

    // A guest who was signed in before shows the token of then.
    static string? Who(Dictionary<string, string> form, out int way) {
        string identity = form.GetValueOrDefault("identity", ""), token = form.GetValueOrDefault("channel_token", "");
        way = int.TryParse(form.GetValueOrDefault("channel_id"), out int number) ? number : Account;
        return identity == "" ? null : way switch {
            Guest => PracticeUsers.CheckTicket(form.GetValueOrDefault("client_channel_code")) ?? "Guest " + identity[..Math.Min(8, identity.Length)],       // long enough that no two of a full town share a figure
            _ when !IsName(identity) => null,
            PhoneNumber when token == identity => identity,                 // the network vouches for it
            Publisher => PracticeUsers.CheckTicket(token) == identity ? identity : null,
            _ => IsPassword(form.GetValueOrDefault("credential", "")) ? identity : null
        };
    }

    JsonObject Register(Dictionary<string, string> form) =>
        _known.Contains(form.GetValueOrDefault("identity", "")) ? Answer(409, "this name is taken", new JsonObject()) : SignIn(form);

    JsonObject Welcome(string user, int way) => Ok(new JsonObject {
        ["token"] = PracticeUsers.TicketOf(user), ["account_id"] = PracticeUsers.IdOf(user, "account"), ["account_name"] = user, ["channel_id"] = way.ToString(), ["is_register"] = _known.Add(user) ? "true" : "false"
    });

    static JsonObject Refusal() => Answer(401, "this account has another password", new JsonObject());

    // ---- ways to sign in

    JsonObject Bind(Dictionary<string, string> form, string? user) {
        if (user == null || Who(form, out int way) is not { } identity) return Refusal();
        if (_known.Contains(identity) && identity != user) return Answer(409, "this account belongs to somebody else", new JsonObject());
        _owners[(way, identity)] = user;
        return Ok(new JsonObject { ["channel_id"] = way.ToString(), ["account_name"] = identity });
    }

    JsonObject Ways(string? user) {
        if (user == null) return Refusal();
        var bound = _owners.Where(pair => pair.Value == user).Select(static pair => (pair.Key.Way, pair.Key.Identity)).ToList();
        bound.Insert(0, (user.StartsWith("Guest ", StringComparison.Ordinal) ? Guest : Publisher, user));
        return Ok(new JsonObject {
            ["binded"] = new JsonArray([.. bound.Select(static b => new JsonObject { ["account_name"] = b.Identity, ["channel_id"] = b.Way })]),
            ["remaining"] = new JsonArray([.. s_ways.Except(bound.Select(static b => b.Way)).Select(static way => new JsonObject { ["channel_id"] = way })])
        });
    }

    // ---- age

    JsonObject Age(string user, string language) {
        bool isUnknown = user.StartsWith("young", StringComparison.OrdinalIgnoreCase) && !_adults.Contains(user) && !_minors.Contains(user), isMinor = _minors.Contains(user);
        return new JsonObject {
            ["id_card_check"] = !isUnknown, ["is_adult"] = !isUnknown && !isMinor, ["online_minutes"] = 0, ["force_logout"] = isUnknown, ["left_minutes"] = isMinor ? 60 : 0,
            ["msg"] = "", ["left_msg"] = isMinor ? language.StartsWith("zh") ? "今天还可以玩60分钟" : "You can play for 60 minutes today" : ""
        };
    }

    // A number of 18 digits has a birthday in it, from the 7th to the 14th.
    JsonObject Verify(Dictionary<string, string> form, string user, string language) {
        string number = form.GetValueOrDefault("id_num", "");
        bool isReal = form.GetValueOrDefault("name", "") != "" && number.Length == 18 && DateTime.TryParseExact(number.AsSpan(6, 8), "yyyyMMdd", null, 0, out _);
        if (isReal) (DateTime.ParseExact(number.AsSpan(6, 8), "yyyyMMdd", null) <= DateTime.Today.AddYears(-18) ? _adults : _minors).Add(user);
        JsonObject age = Age(user, language);
        (age["status"], age["pi"], age["force_logout"]) = (isReal ? 0 : 1, "", false);
        return Answer(200, isReal ? "" : language.StartsWith("zh") ? "姓名与证件号码不符" : "Name and number don't belong together", age);
    }

    static string Agreement(string language) => language.StartsWith("zh")
        ? "灯笼湾只记住你的名字和你在湾里做过的事，用来让你下次继续。\n\n你可以随时在“账号”里注销，一切都会被删除。"
        : "Lantern Bay keeps your name and what you have done in the bay, so that you can go on the next time.\n\nUnder \"Account\" you can close your account whenever you like. Then all of it is deleted.";

    static JsonObject Ok(JsonObject data) => Answer(200, "", data);

    static JsonObject Answer(int code, string message, JsonNode data) => new() { ["code"] = code, ["message"] = message, ["current_time"] = DateTimeOffset.UtcNow.ToUnixTimeSeconds(), ["data"] = data };
}
