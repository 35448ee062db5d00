/*
 * Answers the pages a game opens in a browser, keeping no state of its own: whatever a page needs
 * comes from the query, the posted form and the AccountBook. Answer decrypts the JSON that the
 * game put into a query field, then builds the page for the path. A form posts to its own address,
 * query included, so the second request is read just as the first was. Results travel back through
 * Tell and Back, which send the browser to the address in the query's "answer" field.
 */
using System.Net;
using System.Security.Cryptography;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using Microsoft.AspNetCore.Http;

namespace Gate;

/// <summary>The pages that players see in their browser: sign-in, end of an account, help. They answer to the game that has opened them.</summary>
sealed class AccountPages(AccountBook book) {
    // What the settings of a game say unless told otherwise.
    const string LoginKey = "00000000000000000000000000000003", ServiceKey = "00000000000000000000000000000001";

    /// <summary>None when there is no such page.</summary>
    /// <param name="languages">Those of the browser, for a game that doesn't tell its own.</param>
    public async Task<string?> Answer(
        string path, Dictionary<string, string> query, Dictionary<string, string> form, IPAddress from, string languages = "") {
        // Decides both whether the page exists and which key opens its field. Read throws on a
        // field it can't open, so the switch further down meets known paths only, and its last arm
        // is the help page.
        JsonObject? told = path switch {
            "/game-login" or "/auth" => Read(query, "requestAuth", LoginKey),
            "/log-off" => Read(query, "info", LoginKey),
            "/customer-service" => Read(query, "info", ServiceKey),
            _ => null
        };
        if (told == null) return null;
        // The query goes before what the game told, and the browser's languages stay if neither
        // says anything. An empty "language" in the query counts as present: it hides "lang" and
        // leaves the browser's.
        if ((query.GetValueOrDefault("language") ?? told["lang"]?.ToString()) is { Length: > 0 } language) languages = language;
        return path switch {
            "/game-login" => await SignIn(Words, query, form, from),
            "/auth" => Page(query, $"""
                <h1>{Words("TOWN_OTHER_DEVICE")}</h1>
                <a href="{Back(query, "barCodeAuthResult", "confirm")}"><button>{Words("TOWN_OTHER_DEVICE.yes")}</button></a>
                """),
            "/log-off" => await LogOff(Words, query, form, told["token"]?.ToString()),
            _ => Page(query, $"<p>{Words("TOWN_HELP")}<p>{Escape(told["app_info"]?["name"]?.ToString())}")
        };

        // Escaped here, so that callers can put the words straight into HTML. It reads languages
        // when called, after the choice above.
        string Words(string key) => Escape(TownWords.Find(key, languages));
    }

    /// <summary>
    /// Serves the first view and the posted form alike. Without a form the name is empty, the book
    /// isn't asked, and the page comes without a complaint.
    /// </summary>
    async Task<string> SignIn(Func<string, string> words, Dictionary<string, string> query, Dictionary<string, string> form, IPAddress from) {
        string user = form.GetValueOrDefault("user", "").Trim();
        bool isCrowded = false, isIn = false;
        try {
            isIn = user != "" && await book.Open(user, form.GetValueOrDefault("password", ""), address: from);
        } catch (TimeoutException) {
            // Told apart from a refusal, so that the player reads that it is crowded and not that
            // her password is wrong.
            isCrowded = true;
        }
        if (isIn) {
            // Awaited before a ticket is made: if keeping fails, the game gets none.
            await book.Kept(user);
            var login = new JsonObject { ["token"] = book.TicketOf(user), ["user_id"] = user, ["action"] = "login" };
            return Tell(query, "fennixLogin", Write(new JsonObject { ["success"] = true, ["data"] = login }));
        }
        string wrong = form.Count == 0 ? "" : $"<p class=wrong>{words(isCrowded ? "TOWN_CROWDED" : "TOWN_REFUSED")}";
        // The name is filled in again after a failure, the password is not.
        return Page(query, $"""
            <h1>{Client.Game.Product.Name}</h1>{wrong}
            <form method=post><input name=user value="{Escape(user)}" placeholder="{words("TOWN_NAME")}" autofocus required>
            <input name=password type=password placeholder="{words("TOWN_PASSWORD")}" required>
            <button>{words("TOWN_SIGN_IN")}</button></form>
            """);
    }

    async Task<string> LogOff(Func<string, string> words, Dictionary<string, string> query, Dictionary<string, string> form, string? token) {
        // Asks first. The button needs its name and value, for they are all that the form posts:
        // without them the form would arrive empty and the question would come again.
        if (form.Count == 0) return Page(query,
            $"<h1>{words("TOWN_CLOSE_ACCOUNT")}</h1><form method=post><button name=sure value=yes>{words("TOWN_CLOSE_ACCOUNT.yes")}</button></form>");
        if (book.PlayerWith(token) is not { } player) return Page(query, $"<p>{words("TOWN_CLOSED_NOTHING")}");
        // The game hears of success only once this is done; if it throws, nothing is told.
        await book.Close(player);
        return Tell(query, "logOffSuccess", "");
    }

    // ---- the game

    // A game listens on this machine, and nowhere else. What is read here is what the browser gets: it may read a strange address otherwise.
    static string Back(Dictionary<string, string> query, string name, string data) =>
        Uri.TryCreate(query.GetValueOrDefault("answer"), UriKind.Absolute, out Uri? game) && game is { Scheme: "http", Host: "127.0.0.1", UserInfo: "" }
            ? Escape($"{game.GetLeftPart(UriPartial.Path)}?funcName={name}&data={Uri.EscapeDataString(data)}") : "about:blank";

    /// <summary>
    /// Goes on at once, after 0 seconds. Back has escaped the address already, so it fits into the
    /// quoted attribute. It isn't built by Page, whose script would report the page as closed on
    /// leaving.
    /// </summary>
    static string Tell(Dictionary<string, string> query, string name, string data) =>
        $"<!DOCTYPE html><meta charset=utf-8><meta http-equiv=refresh content=\"0;url={Back(query, name, data)}\">";

    static JsonObject Read(Dictionary<string, string> query, string field, string key) {
        using Aes aes = Cipher(key);
        try {
            // Hex, then AES, then JSON, and each step fails in its own way: FormatException for
            // bad hex, CryptographicException for a wrong key or length, JsonException for other
            // text, InvalidCastException for JSON that is no object, such as an array.
            return (JsonObject)JsonNode.Parse(aes.DecryptEcb(Convert.FromHexString(query.GetValueOrDefault(field, "")), PaddingMode.PKCS7))!;
        } catch (Exception e) when (e is FormatException or CryptographicException or JsonException or InvalidCastException) {
            throw new BadHttpRequestException($"no game has written \"{field}\"");
        }
    }

    /// <summary>
    /// The way back from Read, with the key of the sign-in page. Padding fills up to the next 16
    /// bytes, so 20 bytes of JSON become 32, or 64 hex digits.
    /// </summary>
    static string Write(JsonObject answer) {
        using Aes aes = Cipher(LoginKey);
        return Convert.ToHexStringLower(aes.EncryptEcb(Encoding.UTF8.GetBytes(answer.ToJsonString()), PaddingMode.PKCS7));
    }

    /// <summary>
    /// The characters themselves are the key's bytes, not hex to be decoded, so a key must have 16,
    /// 24 or 32 of them; others throw when it is set. The caller disposes of the result.
    /// </summary>
    static Aes Cipher(string key) {
        Aes aes = Aes.Create();
        aes.Key = Encoding.ASCII.GetBytes(key);
        return aes;
    }

    // A page that is closed without an answer says so.
    static string Page(Dictionary<string, string> query, string body) => $$"""
        <!DOCTYPE html><meta charset=utf-8><meta name=viewport content="width=device-width"><title>{{Client.Game.Product.Name}}</title>
        <style>body{margin:0;min-height:100vh;display:grid;place-content:center;font:20px sans-serif;color:#F4EFE6;
        background:linear-gradient(#5C6AA8,#A9708A 60%,#FFB45A)}
        main{background:#1C2333E6;padding:40px min(48px,8vw);border-radius:12px;box-sizing:border-box;width:min(416px,100vw);overflow-wrap:anywhere}
        h1{font-weight:500;margin:0 0 24px}form{display:grid;gap:16px}
        input,button{font:inherit;padding:12px 16px;border:0;border-radius:8px;box-sizing:border-box;width:100%}
        input{background:#2A3349;color:inherit}button{background:#FFB45A;color:#141A28;cursor:pointer}.wrong{color:#FFB45A}</style>
        <main>{{body}}</main>
        <script>let stays=false;addEventListener("submit",()=>stays=true);
        addEventListener("click",e=>stays=stays||!!e.target.closest("a"));
        addEventListener("pagehide",()=>stays||navigator.sendBeacon("{{Back(query, "pageClosed", "").Replace("&amp;", "&")}}"))</script>
        """;

    /// <summary>
    /// Encodes quotes too, so the result can stand in a quoted attribute. Null becomes empty text.
    /// </summary>
    static string Escape(string? text) => WebUtility.HtmlEncode(text ?? "");
}
