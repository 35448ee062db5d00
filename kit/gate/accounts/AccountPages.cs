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
    public async Task<string?> Answer(string path, Dictionary<string, string> query, Dictionary<string, string> form, IPAddress from) => path switch {
        "/game-login" => await SignIn(Read(query, "requestAuth", LoginKey)["lang"]?.ToString() ?? "", query, form, from),
        "/auth" => Ask(query, IsChinese(query, "requestAuth") ? "让另一台设备用你的账号登录吗？" : "Let the other device sign in with your account?",
            "barCodeAuthResult", "confirm"),
        "/log-off" => await LogOff(query, form),
        "/customer-service" => Page(query,
            $"<p>{(IsChinese(query, "info") ? "港务长随时为你服务。" : "The harbour master is glad to help.")}" +
            $"<p>{Escape(Read(query, "info", ServiceKey)["app_info"]?["name"]?.ToString())}"),
        _ => null
    };

    async Task<string> SignIn(string language, Dictionary<string, string> query, Dictionary<string, string> form, IPAddress from) {
        bool isChinese = language.StartsWith("zh");
        string user = form.GetValueOrDefault("user", "").Trim();
        bool isCrowded = false, isIn = false;
        try {
            isIn = user != "" && await book.Open(user, form.GetValueOrDefault("password", ""), address: from);
        } catch (TimeoutException) {
            isCrowded = true;
        }
        if (isIn) {
            await book.Kept(user);
            var login = new JsonObject { ["token"] = book.TicketOf(user), ["user_id"] = user, ["action"] = "login" };
            return Tell(query, "fennixLogin", Write(new JsonObject { ["success"] = true, ["data"] = login }));
        }
        string wrong = form.Count == 0 ? "" : "<p class=wrong>" + (isCrowded
            ? isChinese ? "现在登录或取名的人太多，请过几分钟再试。" : "Too many sign in or take a name at the moment. Try it again in some minutes."
            : isChinese ? "密码不对，或者这个名字不能用。" : "That is not the password, or the name can't be had.");
        return Page(query, $"""
            <h1>{Client.Game.Product.Name}</h1>{wrong}
            <form method=post><input name=user value="{Escape(user)}" placeholder="{(isChinese ? "名字" : "Name")}" autofocus required>
            <input name=password type=password placeholder="{(isChinese ? "密码" : "Password")}" required>
            <button>{(isChinese ? "登录" : "Sign in")}</button></form>
            """);
    }

    async Task<string> LogOff(Dictionary<string, string> query, Dictionary<string, string> form) {
        if (form.Count == 0) {
            var (question, yes) = IsChinese(query, "info")
                ? ("注销账号？", "注销并删除一切")
                : ("Close your account?", "Close it and delete everything");
            return Page(query, $"<h1>{question}</h1><form method=post><button name=sure value=yes>{yes}</button></form>");
        }
        if (book.PlayerWith(Read(query, "info", LoginKey)["token"]?.ToString()) is not { } player)
            return Page(query, $"<p>{(IsChinese(query, "info") ? "没有人登录，所以什么也没有删除。" : "Nobody is signed in, so nothing was deleted.")}");
        await book.Close(player);
        return Tell(query, "logOffSuccess", "");
    }

    static string Ask(Dictionary<string, string> query, string words, string name, string yes) =>
        Page(query, $"<h1>{words}</h1><a href=\"{Back(query, name, yes)}\"><button>OK</button></a>");

    // ---- the game

    // A game listens on this machine, and nowhere else. What is read here is what the browser gets: it may read a strange address otherwise.
    static string Back(Dictionary<string, string> query, string name, string data) =>
        Uri.TryCreate(query.GetValueOrDefault("answer"), UriKind.Absolute, out Uri? game) && game is { Scheme: "http", Host: "127.0.0.1", UserInfo: "" }
            ? Escape($"{game.GetLeftPart(UriPartial.Path)}?funcName={name}&data={Uri.EscapeDataString(data)}") : "about:blank";

    static string Tell(Dictionary<string, string> query, string name, string data) =>
        $"<!DOCTYPE html><meta charset=utf-8><meta http-equiv=refresh content=\"0;url={Back(query, name, data)}\">";

    static bool IsChinese(Dictionary<string, string> query, string field) =>
        (query.GetValueOrDefault("language") ?? Read(query, field, LoginKey)["lang"]?.ToString() ?? "").StartsWith("zh");

    static JsonObject Read(Dictionary<string, string> query, string field, string key) {
        using Aes aes = Cipher(key);
        try {
            return (JsonObject)JsonNode.Parse(aes.DecryptEcb(Convert.FromHexString(query.GetValueOrDefault(field, "")), PaddingMode.PKCS7))!;
        } catch (Exception e) when (e is FormatException or CryptographicException or JsonException or InvalidCastException) {
            throw new BadHttpRequestException($"no game has written \"{field}\"");
        }
    }

    static string Write(JsonObject answer) {
        using Aes aes = Cipher(LoginKey);
        return Convert.ToHexStringLower(aes.EncryptEcb(Encoding.UTF8.GetBytes(answer.ToJsonString()), PaddingMode.PKCS7));
    }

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
        main{background:#1C2333E6;padding:40px 48px;border-radius:12px;width:320px}h1{font-weight:500;margin:0 0 24px}form{display:grid;gap:16px}
        input,button{font:inherit;padding:12px 16px;border:0;border-radius:8px;box-sizing:border-box;width:100%}
        input{background:#2A3349;color:inherit}button{background:#FFB45A;color:#141A28;cursor:pointer}.wrong{color:#FFB45A}</style>
        <main>{{body}}</main>
        <script>let stays=false;addEventListener("submit",()=>stays=true);
        addEventListener("click",e=>stays=stays||!!e.target.closest("a"));
        addEventListener("pagehide",()=>stays||navigator.sendBeacon("{{Back(query, "pageClosed", "").Replace("&amp;", "&")}}"))</script>
        """;

    static string Escape(string? text) => WebUtility.HtmlEncode(text ?? "");
}
