using System.Net;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;
using Kit;
using Microsoft.AspNetCore.Http;

namespace Gate;

/// <summary>
/// The web services of an operator: sign-in, notices with their pictures, settings for clients. What the notices say stands in a folder
/// and is read anew at every request, so a change is seen at once.
/// </summary>
sealed class GateWeb : IDisposable {
    const long MostInHand = 8 << 20;                        // bytes of long requests that are read at the moment
    const int Short = 16 << 10;                             // all but events are, and nobody has to wait with them: players sign in so
    const string Origin = "https://web1.bay.test", Pictures = "https://content.bay.test/notices/";

    readonly WebServer server, ownServer;
    readonly string notices;
    readonly Action<string> note, detail;
    readonly EventPage events = new();
    readonly Rounds reading = new(20);                  // of events: a short text can take a lot of memory
    readonly GateAccounts accounts;
    readonly LineLimit errors = new(5);
    long inHand;

    /// <param name="notices">A folder with notices.json and pictures; none for the ones that come with the gate.</param>
    /// <param name="note">Hears what went wrong.</param>
    /// <param name="detail">Hears of each request and event; the same one without it.</param>
    /// <param name="accounts">Those of the gate that the players go to.</param>
    /// <param name="pages">The port of what only the operator sees; any other one if somebody has it.</param>
    public GateWeb(
        IPAddress address, int port, string? notices, Action<string> note, Action<string>? detail = null, AccountBook? accounts = null, int pages = 0) {
        this.notices = notices ?? Path.Combine(Path.GetDirectoryName(typeof(GateWeb).Assembly.Location)!, "notices");
        (this.note, this.detail) = (note, detail ?? note);
        accounts ??= new();
        (this.accounts, Pages) = (new(accounts), new(accounts));
        server = new WebServer(address, port, Answer, Certificate());
        ownServer = Open(pages);
        CheckNotices();
    }

    /// <summary>Another town may have that port; then it is any that is free.</summary>
    WebServer Open(int port) {
        try {
            return new WebServer(IPAddress.Loopback, port, AnswerOwner);
        } catch (IOException) when (port != 0) {
            return new WebServer(IPAddress.Loopback, 0, AnswerOwner);
        }
    }

    /// <summary>What players see in their browser.</summary>
    public AccountPages Pages { get; }

    /// <summary>What the operator sees. It is always on this machine alone.</summary>
    public string EventsPage => ownServer.Address + "/analytics";

    /// <summary>The port of the game server that stands in the list of servers; none without it.</summary>
    public int GatePort { get; init; }

    /// <summary>The folder in which the delivery tool has put signed lists.</summary>
    public string? Lists { get; init; }

    public int Port => new Uri(server.Address).Port;

    /// <summary>What has happened in games, in the order in which it came.</summary>
    public IReadOnlyList<JsonObject> Events => events.All;

    public void Dispose() {
        server.Dispose();
        ownServer.Dispose();
    }

    // Of the gate's key, which its clients know.
    static X509Certificate2 Certificate() {
        using RSA key = GateKey.Load();
        var wish = new CertificateRequest("CN=bay.test", key, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);
        var names = new SubjectAlternativeNameBuilder();
        names.AddDnsName("*.bay.test");
        names.AddIpAddress(IPAddress.Loopback);                             // for browsers
        wish.CertificateExtensions.Add(names.Build());
        // Games know the key. When it was made says nothing, and clocks may be wrong on either side.
        using X509Certificate2 made = wish.CreateSelfSigned(new(2020, 1, 1, 0, 0, 0, default), new(2100, 1, 1, 0, 0, 0, default));
        return X509CertificateLoader.LoadPkcs12(made.Export(X509ContentType.Pkcs12), null);
    }

    async Task Answer(HttpContext context) {
        HttpRequest request = context.Request;
        string path = request.Path.Value!;
        if (path.StartsWith("/notices/", StringComparison.Ordinal) && new FileInfo(Path.Combine(notices, Path.GetFileName(path))) is { Exists: true } picture) {
            context.Response.ContentLength = picture.Length;
            await context.Response.SendFileAsync(picture.FullName);     // piece by piece, however slowly somebody takes it
            return;
        }
        byte[]? answer;
        try {
            byte[] body = await Read(request.Body, path == "/analytics" ? int.MaxValue : Short);
            answer = path == "/analytics" ? request.Method == "POST" ? await reading.Do(AddressOf(request), () => Take(body)) : null
                : path == "/serverlist/v2/168/serverlist.json" && GatePort > 0 ? Servers(context.Connection.LocalIpAddress!)
                : await Answer(path, Fields(request.QueryString.Value!.TrimStart('?')), Fields(Encoding.UTF8.GetString(body)), request);
        } catch (TimeoutException) {                    // too much at once
            context.Response.StatusCode = StatusCodes.Status503ServiceUnavailable;
            return;
        } catch (Exception e) when (e is not BadHttpRequestException) {     // whoever writes notices.json makes mistakes
            errors.Note(note, $"web: {path} can't be answered: {e.Message}");
            context.Response.StatusCode = StatusCodes.Status500InternalServerError;
            return;
        }
        detail($"web: {request.Method} {path} {(answer == null ? 404 : 200)}");         // values may be secrets
        if (answer == null) context.Response.StatusCode = StatusCodes.Status404NotFound;
        context.Response.ContentLength = answer?.Length ?? 0;
        await context.Response.Body.WriteAsync(answer);
    }

    async Task<byte[]> Read(Stream body, int most) {
        using var read = new MemoryStream();
        var block = new byte[4096];
        try {
            while (await body.ReadAsync(block) is var count and > 0) {
                read.Write(block, 0, count);
                long all = Interlocked.Add(ref inHand, count);
                if (read.Length > most) throw new BadHttpRequestException("the request is too long", StatusCodes.Status413PayloadTooLarge);
                if (all > MostInHand && read.Length > Short) throw new TimeoutException("too much is sent at once");
            }
            return read.ToArray();
        } finally {
            Interlocked.Add(ref inHand, -read.Length);
        }
    }

    async Task<byte[]?> Answer(string path, Dictionary<string, string> query, Dictionary<string, string> form, HttpRequest request) => path switch {
        "/sdk/health" => [],
        "/client/config" => Success(new JsonObject {
            ["features"] = new JsonObject { ["show_open_id"] = false, ["show_tip"] = false },
            ["resources"] = new JsonObject { ["tip_content"] = "" }
        }),
        "/notice-list" => List(query.GetValueOrDefault("language", ""), query.GetValueOrDefault("notice_type", "")),
        "/notice-detail" => Detail(query.GetValueOrDefault("language", ""), query.GetValueOrDefault("id", "")),
        _ when path.EndsWith("/clientconfig.json", StringComparison.Ordinal) =>
            Encoding.ASCII.GetBytes(Convert.ToBase64String(Encoding.UTF8.GetBytes($$"""{ "notice_url": "{{Origin}}" }"""))),
        _ when Path.GetFileName(path) is "edge-set.txt" or "edge-set.sig" => SignedList(path),
        _ when await accounts.Answer(path, form, request.Headers["Token"].ToString(), request.Headers["LangCode"].ToString(), AddressOf(request)) is { } answer
            => Json(answer),
        _ => await Pages.Answer(path, query, form, AddressOf(request), request.Headers.AcceptLanguage.ToString()) is { } page
            ? Encoding.UTF8.GetBytes(page) : null
    };

    static IPAddress AddressOf(HttpRequest request) => request.HttpContext.Connection.RemoteIpAddress!;

    // Whoever reaches this reaches the game server at the same address.
    byte[] Servers(IPAddress here) => Json(new JsonObject {
        ["servers"] = new JsonArray(new JsonObject {
            ["name"] = Client.Game.Product.Name, ["address"] = new IPEndPoint(WebServer.Plain(here), GatePort).ToString(), ["status"] = "ready"
        })
    });

    byte[]? SignedList(string path) {
        if (Lists == null) return null;
        string folder = Path.GetFullPath(Lists) + Path.DirectorySeparatorChar, file = Path.GetFullPath(Path.Combine(folder, path.TrimStart('/')));
        return file.StartsWith(folder, StringComparison.Ordinal) && File.Exists(file) ? File.ReadAllBytes(file) : null;
    }

    byte[] Take(byte[] events) {
        foreach (string line in this.events.Take(events)) detail("event: " + line);
        return Success([]);
    }

    // A page from elsewhere could have its own name lead here.
    async Task AnswerOwner(HttpContext context) {
        bool isThere = context.Request.Path == "/analytics" && context.Request.Host.Host is "127.0.0.1" or "localhost";
        context.Response.StatusCode = isThere ? StatusCodes.Status200OK : StatusCodes.Status404NotFound;
        context.Response.ContentType = "text/html; charset=utf-8";
        if (isThere) await context.Response.WriteAsync(events.Page());
    }

    // ---- notices

    byte[] List(string language, string type) {
        var found = new JsonArray();
        foreach (JsonNode notice in Notices().Where(n => type == "" || n["type"]!.ToString() == type))
            found.Add(new JsonObject {
                ["language"] = language, ["notice_type"] = (int)notice["type"]!, ["channel_code"] = "",
                ["id"] = (long)notice["id"]!, ["priority"] = (long?)notice["priority"] ?? 0, ["auto_show"] = (bool?)notice["opens"] ?? true,
                ["title"] = Words(notice, language)["title"]!.ToString(), ["open_from"] = Seconds(notice["from"]), ["open_to"] = Seconds(notice["to"]),
                ["show_type"] = (bool?)notice["once"] == true ? 1 : 0,
                ["tab_image"] = notice["picture"] is { } picture ? Pictures + picture : "", ["bg_image"] = "", ["resource_list"] = new JsonArray()
            });
        return Success(new JsonObject { ["notice_list"] = found });
    }

    byte[]? Detail(string language, string id) {
        if (Notices().FirstOrDefault(n => n["id"]!.ToString() == id) is not { } notice) return null;
        JsonNode words = Words(notice, language);
        return Success(new JsonObject {
            ["language"] = language, ["id"] = (long)notice["id"]!, ["title"] = words["title"]!.ToString(), ["content"] = words["text"]!.ToString()
        });
    }

    IEnumerable<JsonNode> Notices() {
        string file = Path.Combine(notices, "notices.json");
        try {
            return JsonNode.Parse(File.ReadAllText(file), null, new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true })!.AsArray()!;
        } catch (JsonException e) {
            throw new FormatException($"{file} can't be understood from line {(e.LineNumber ?? 0) + 1} on", e);
        }
    }

    /// <summary>Whoever has made a mistake reads it now, and not when players do.</summary>
    void CheckNotices() {
        try {
            foreach (string language in (string[])["en", "zh"]) _ = List(language, "");
        } catch (Exception e) {
            note($"players read no notices: {e.Message}");
        }
    }

    static long Seconds(JsonNode? day) => day == null ? 0 : DateTimeOffset.Parse(
        day.ToString(), System.Globalization.CultureInfo.InvariantCulture, System.Globalization.DateTimeStyles.AssumeUniversal).ToUnixTimeSeconds();

    static JsonNode Words(JsonNode notice, string language) =>
        notice[language] ?? notice["en"] ?? throw new FormatException($"notice {notice["id"]} has no text in English");

    // ---- forms

    static byte[] Success(JsonObject data) => Json(new JsonObject {
        ["code"] = 200, ["message"] = "", ["current_time"] = DateTimeOffset.UtcNow.ToUnixTimeSeconds(), ["data"] = data
    });

    static byte[] Json(JsonObject answer) => Encoding.UTF8.GetBytes(answer.ToJsonString());

    static Dictionary<string, string> Fields(string form) {
        var fields = new Dictionary<string, string>();
        foreach (string field in form.Split('&', StringSplitOptions.RemoveEmptyEntries)) {
            string[] pair = field.Split('=', 2);
            fields[WebUtility.UrlDecode(pair[0])] = pair.Length == 2 ? WebUtility.UrlDecode(pair[1]) : "";
        }
        return fields;
    }
}
