/*
 * Answers account requests with a JSON envelope of code, message, time and data; refusals are
 * codes in that envelope. Answer passes each request to Handle, which picks by path. Signing in
 * and binding both rely on Who, which turns the form into an identity that has been proven, or
 * null, and the way it came. The AccountBook then says which player an identity belongs to, as
 * several can be bound to one.
 */
using System.Net;
using System.Text.Json.Nodes;

namespace Gate;

/// <summary>What a game asks the platform's services about accounts.</summary>
sealed class GateAccounts(AccountBook book) {
    /// <summary>
    /// These numbers are the channel_id that games send and get back.
    /// </summary>
    const int Guest = 3, PhoneNumber = 11, Account = 15, Publisher = 32;

    /// <summary>
    /// What Ways can offer as still open. A phone number isn't among them, though Who knows it.
    /// </summary>
    static readonly int[] ways = [Guest, Account, Publisher];

    readonly Ages ages = new(book);

    /// <summary>The answer to a request of the platform's services; none when it isn't one.</summary>
    public async Task<JsonObject?> Answer(string path, Dictionary<string, string> form, string token, string language, IPAddress from) {
        try {
            // The await matters: if the task were returned as it is, a TimeoutException in it
            // would pass this catch by.
            return await Handle(path, form, token, language, from);
        } catch (TimeoutException) {
            return Result(503, "too many sign in, or take a name", new JsonObject());
        }
    }

    /// <summary>
    /// Null for a path that isn't listed. Registering is signing in, except that a name the book
    /// already has is answered with 409 first.
    /// </summary>
    async Task<JsonObject?> Handle(string path, Dictionary<string, string> form, string token, string language, IPAddress from) => path switch {
        "/sdk/login" => await SignIn(form, token, from),
        "/sdk/register" => book.Has(form.GetValueOrDefault("identity", "")) ? Result(409, "this name is taken", new JsonObject())
            : await SignIn(form, token, from),
        "/sdk/bind" => await Bind(form, token, from),
        "/sdk/user/login-channels" => Ways(book.PlayerWith(token)),
        "/sdk/region-agreement/check" => Ok(new JsonObject {
            ["need_agree"] = true, ["agreement_id"] = 1, ["region"] = "practice", ["text"] = TownWords.Find("TOWN_AGREEMENT", language)
        }),
        "/sdk/anti-addiction/report/online" => Ok(ages.Of(book.PlayerWith(token) ?? "", language)),
        "/sdk/idcard/check-with-token" => book.PlayerWith(token) is { } user ? await Verify(form, user, language) : Refusal(),
        "/sdk/region-code" => Result(200, "", JsonValue.Create("practice")),
        "/sdk/region-agreement/save" or "/sdk/sms-code" or "/sdk/send-code/forget-pwd" or "/sdk/forget-pwd" or "/sdk/message/token/register" => Ok([]),
        _ => null
    };

    // ---- who it is

    async Task<JsonObject> SignIn(Dictionary<string, string> form, string token, IPAddress from) {
        (string? identity, int way) = await Who(form, token, from);
        if (identity == null) return Refusal();
        // A guest is new when she shows no earlier token; for others the book says so.
        bool isNew = way == Guest ? form.GetValueOrDefault("client_channel_code", "") == "" : book.Begin(identity);
        // For a guest, Who has already given the player's name. Another identity may be bound to a
        // player of a different name, and the ticket must be hers.
        string player = way == Guest ? identity : book.PlayerOf(identity);
        await book.Kept(identity);
        return Ok(new JsonObject {
            ["token"] = book.TicketOf(player), ["account_id"] = LoginTickets.IdOf(player, "account"), ["account_name"] = player,
            ["channel_id"] = way.ToString(), ["is_register"] = isNew ? "true" : "false"
        });
    }

    /// <summary>
    /// The identity is null when it isn't proven; the way is told even then.
    /// </summary>
    async Task<(string? Identity, int Way)> Who(Dictionary<string, string> form, string token, IPAddress from) {
        string identity = form.GetValueOrDefault("identity", ""), proof = form.GetValueOrDefault("channel_token", "");
        // A missing or unreadable channel_id counts as 15. Another unknown number, say 99, stays
        // 99 but is checked by password like 15.
        int way = int.TryParse(form.GetValueOrDefault("channel_id"), out int number) ? number : Account;
        // Holds for guests too, whose name is made from the identity.
        if (identity == "") return (null, way);
        return (way switch {
            // Whoever was signed in before shows the token of then. With another password since, she is nobody, and not a guest without a word.
            Guest when form.GetValueOrDefault("client_channel_code") is var shown =>
                book.PlayerWith(shown) ?? (LoginTickets.NameIn(shown) is { } name && book.Has(name) ? null : AccountBook.GuestOf(identity)),
            PhoneNumber when proof == identity => book.TrustsNames ? identity : null,       // no network vouches for it here
            Publisher => book.CheckTicket(proof) == identity ? identity : null,
            _ => await book.Open(identity, form.GetValueOrDefault("credential", ""), book.CheckTicket(token), from) ? identity : null
        }, way);
    }

    static JsonObject Refusal() => Result(401, "this account has another password", new JsonObject());

    // ---- ways to sign in

    async Task<JsonObject> Bind(Dictionary<string, string> form, string token, IPAddress from) {
        // Two proofs are needed: the token for the player, the form for the account to be added.
        // Who gets an empty token, so that being signed in doesn't count as proof for the second.
        if (book.PlayerWith(token) is not { } player || await Who(form, "", from) is not (not null and var identity, var way)) return Refusal();
        if (!book.Bind(identity, player, way)) return Result(409, "this account belongs to somebody else", new JsonObject());
        await book.Kept(identity);
        return Ok(new JsonObject { ["channel_id"] = way.ToString(), ["account_name"] = identity });
    }

    /// <summary>
    /// Her own name comes first, then what is bound to it. A guest with one account of way 15 has 3
    /// and 15 in "binded", which leaves 32 in "remaining".
    /// </summary>
    JsonObject Ways(string? player) {
        if (player == null) return Refusal();
        (string Name, int Way)[] hers = [(player, AccountBook.IsGuest(player) ? Guest : Publisher), .. book.Bound(player)];
        return Ok(new JsonObject {
            ["binded"] = new JsonArray([.. hers.Select(static way => new JsonObject { ["account_name"] = way.Name, ["channel_id"] = way.Way })]),
            ["remaining"] = new JsonArray([
                .. ways.Except(hers.Select(static way => way.Way)).Select(static way => new JsonObject { ["channel_id"] = way })
            ])
        });
    }

    async Task<JsonObject> Verify(Dictionary<string, string> form, string user, string language) {
        // Must come before Of, which reads the age that this notes.
        bool isReal = await ages.Verify(user, form.GetValueOrDefault("name", ""), form.GetValueOrDefault("id_num", ""));
        // Of asks for a logout while the age is unknown. That is overwritten below, so a mistyped
        // number doesn't throw her out and she can try again.
        JsonObject age = ages.Of(user, language);
        (age["status"], age["pi"], age["force_logout"]) = (isReal ? 0 : 1, "", false);
        // The code is 200 either way; a failure shows in "status" 1 and the message.
        return Result(200, isReal ? "" : TownWords.Find("TOWN_WRONG_NUMBER", language), age);
    }

    static JsonObject Ok(JsonObject data) => Result(200, "", data);

    /// <summary>
    /// The data must be a node of its own for each answer, as a JsonNode can have only one parent.
    /// </summary>
    static JsonObject Result(int code, string message, JsonNode data) => new() {
        ["code"] = code, ["message"] = message, ["current_time"] = DateTimeOffset.UtcNow.ToUnixTimeSeconds(), ["data"] = data
    };
}
