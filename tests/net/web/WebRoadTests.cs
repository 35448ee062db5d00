/*
 * Sends the game's web requests over TLS to one local server that plays six hosts, and checks the
 * rules for addresses, logins and log texts around them. The constructor writes the signing key's
 * public half into the shipped folder, starts the server and routes the host names to it. Tests
 * fill answers and broken to decide what the server says, and read asked to see which requests
 * reached it and in which order. Ask sends one request and runs frames until its callback has
 * come.
 */
using System.Collections;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Client.Content;
using Client.Net;
using Engine;
using Engine.Tests;
using TQ5.EdgeGuard;
using WebRequest = Engine.Net.WebRequest;

namespace Client.Tests.Net;

/// <summary>The way of the game's own requests, against servers with certificates of their own.</summary>
public sealed class WebRoadTests : EngineTest {
    /// <summary>
    /// One key for the whole class, as making one is slow. Its public half is shipped to the
    /// client, and its private half signs the edge set.
    /// </summary>
    static readonly RSA signer = RSA.Create(3072);
    /// <summary>
    /// Static because the call to the base constructor needs it, where instance fields are out of
    /// reach.
    /// </summary>
    static readonly string shipped = Directory.CreateTempSubdirectory("web").FullName;
    static readonly string[] hosts = ["web1.bay.test", "web2.bay.test", "web3.bay.test", "web4.bay.test", "web5.bay.test", "content.bay.test"];

    readonly TestServer server;
    readonly X509Certificate2 certificate = Certificate();
    readonly List<string> asked = [];
    readonly HashSet<string> broken = [];
    /// <summary>
    /// Keys are paths without their query. The health path is there from the start, so a host
    /// counts as working unless a test puts it into broken.
    /// </summary>
    readonly Dictionary<string, byte[]> answers = new() { ["/sdk/health"] = [] };

    public WebRoadTests() : base(new AppOptions { Mode = AppMode.Headless, ShippedFolder = shipped }) {
        File.WriteAllText(Path.Combine(shipped, "patch-key.pem"), signer.ExportSubjectPublicKeyInfoPem());
        // The fingerprint is taken over the DER form of the same public key that the PEM file
        // holds, so both files have to change together.
        File.WriteAllText(Path.Combine(shipped, "patch-key.sha256"), Convert.ToHexStringLower(SHA256.HashData(signer.ExportSubjectPublicKeyInfo())));
        server = new(Answer, certificate);
        foreach (string host in hosts) WebRequest.Route(host, server.Address, certificate);
        // Guard keeps its state statically, so it is cleared before and after each test; otherwise
        // an edge set taken in one would decide in the next.
        Guard.Forget();
    }

    public override void Dispose() {
        Guard.Forget();
        server.Dispose();
        base.Dispose();
    }

    Task Answer(TestServer.Question question, Stream to) {
        // The port is cut from the host and the query from the path: a request to web2.bay.test
        // for /notices/storm.png?x=1 is noted as web2/notices/storm.png.
        string host = question.Headers["Host"].Split(':')[0], path = question.Line.Split(' ')[1].Split('?')[0];
        // Answers may run at the same time, and a List does not bear that without a lock.
        lock (asked) asked.Add(host[..4] + path);
        if (broken.Contains(host) || !answers.TryGetValue(path, out var body)) return TestServer.Write(to, "503 Busy");
        byte[] head = Encoding.ASCII.GetBytes($"HTTP/1.1 200 OK\r\nContent-Length: {body.Length}\r\nConnection: close\r\n\r\n");
        return to.WriteAsync((byte[])[.. head, .. body]).AsTask();
    }

    static X509Certificate2 Certificate() {
        using var key = ECDsa.Create();
        var wish = new CertificateRequest("CN=bay.test", key, HashAlgorithmName.SHA256);
        var names = new SubjectAlternativeNameBuilder();
        // All hosts share one server, so its certificate has to name each of them.
        foreach (string host in hosts) names.AddDnsName(host);
        wish.CertificateExtensions.Add(names.Build());
        using var made = wish.CreateSelfSigned(DateTimeOffset.Now.AddDays(-1), DateTimeOffset.Now.AddDays(1));
        // Exporting and loading again gives a certificate with a private key of its own, which
        // outlives the two disposed here. Windows also refuses a key that exists only in memory
        // for a TLS server.
        return X509CertificateLoader.LoadPkcs12(made.Export(X509ContentType.Pkcs12), null);
    }

    HttpData Ask(Action<HttpNetworkManager, string> ask) {
        HttpData? answer = null;
        // A fresh key for each request keeps the answers to others away from this callback.
        string key = Guid.NewGuid().ToString();
        HttpNetworkManager.Instance.SetAction(data => answer = data, key);
        ask(HttpNetworkManager.Instance, key);
        Assert.True(App.RunUntil(() => answer != null));
        return answer!;
    }

    [Fact]
    public void Requests_go_to_the_first_service_that_answers() {
        string list = RecoveryServerListAdapter.ServerListUrl;
        broken.Add("web1.bay.test");
        answers["/serverlist/v2/168/serverlist.json"] = "servers"u8.ToArray();
        answers["/notices/storm.png"] = [1, 2, 3];
        string document = $"tq5-edge-set/v1\nregion=na\nkey_id={Guard.NaKeyId}\nversion=7\n" +
            $"published_utc={DateTime.UtcNow.AddDays(-1):yyyy-MM-ddTHH:mm:ssZ}\nexpires_utc={DateTime.UtcNow.AddDays(9):yyyy-MM-ddTHH:mm:ssZ}\n" +
            $"mode=enforce\nedge={EdgeDigest.Of("127.0.0.1", 20000)}\n";
        answers[EdgeSetBootstrap.FeedPath + "edge-set.txt"] = Encoding.ASCII.GetBytes(document);
        // The signature covers the domain text followed by the document, though the document alone
        // is served.
        byte[] signed = Encoding.ASCII.GetBytes(EdgeSetVerifier.Domain + document);
        answers[EdgeSetBootstrap.FeedPath + "edge-set.sig"] = signer.SignData(signed, HashAlgorithmName.SHA256, RSASignaturePadding.Pkcs1);

        // The var pattern always matches; it only keeps the answer, so that one request gives both
        // values of the tuple. The 1 is never chosen.
        Assert.Equal((0, "servers"), (Ask((m, key) => m.Get(list, "", key)) is var got ? got.result : 1, got.JsonData));
        // web1 answers its health question with 503, so web2 is taken. The edge set and its
        // signature are fetched before the list itself.
        Assert.Equal([
            "web1/sdk/health", "web2/sdk/health",
            $"cont{EdgeSetBootstrap.FeedPath}edge-set.txt", $"cont{EdgeSetBootstrap.FeedPath}edge-set.sig",
            "web2/serverlist/v2/168/serverlist.json"
        ], asked);
        Assert.True(Guard.Admit("127.0.0.1", 20000));
        Assert.False(Guard.Admit("127.0.0.1", 20001));
        // The version of the accepted set, 7, has been stored as the floor.
        Assert.Equal(7, EdgeSetBootstrap.ReadFloor(Path.Combine(Folders.Private, "tq5-edge")));

        // Pictures of notices come from the same place, and only as bytes.
        asked.Clear();
        Assert.Equal([1, 2, 3], Ask((m, key) => m.GetBytes("https://content.bay.test/notices/storm.png", null, null, "", key)).BytesData);
        Assert.Equal(1, Ask((m, key) => m.Get("https://content.bay.test/notices/storm.png", "", key)).result);
        // One entry for two requests: the one that wanted text failed before it reached the
        // server. No health question comes again, since web2 is already chosen.
        Assert.Equal(["web2/notices/storm.png"], asked);
    }

    [Fact]
    public void Tickets_are_told_once_and_name_the_reason() {
        answers["/sdk/login"] = """{ "code": 0, "data": { "token": "t1" } }"""u8.ToArray();
        var told = new List<(bool, string?, long)>();
        Log("ann", "secret");
        // This call gets no callback at all, which is why five calls leave four entries in told.
        Log("ann", "again");                            // one at a time
        Assert.True(App.RunUntil(() => told.Count > 0));
        answers["/sdk/login"] = """{ "code": 401, "data": { "token": "t2" } }"""u8.ToArray();
        Log("ann", "wrong");
        Assert.True(App.RunUntil(() => told.Count > 1));
        answers["/sdk/login"] = "<html>"u8.ToArray();
        Log("ann", "secret");
        Assert.True(App.RunUntil(() => told.Count > 2));
        // A blank account is refused within the call: the next line finds its entry without a
        // frame in between.
        Log(" ", "secret");
        Assert.Equal([(true, "t1", 0), (false, null, 401), (false, null, 0), (false, null, 0)], told);

        // Scripts that end in the middle of it leave the way to the next ones.
        told.Clear();
        answers["/sdk/login"] = """{ "code": 0, "data": { "token": "t3" } }"""u8.ToArray();
        var ended = new Scripts();
        HttpNetworkManager.Instance.RequestRecoveryOfficialSdkTicketWithCode("ann", "secret", ended.Hear);
        // The request is still under way here. The next login must start at once all the same, and
        // the answer to this one must reach nobody.
        ended.HasEnded = true;
        Log("bob", "secret");
        Assert.True(App.RunUntil(() => told.Count > 0));
        App.RunFrames(5);
        Assert.Equal((1, 0), (told.Count, ended.Heard));

        void Log(string account, string password) =>
            HttpNetworkManager.Instance.RequestRecoveryOfficialSdkTicketWithCode(account, password,
                (isOk, ticket, code) => told.Add((isOk, ticket, code)));
    }

    /// <summary>
    /// Hear is handed over as a delegate whose target is this object, and through that target
    /// HasEnded can be read before the call.
    /// </summary>
    sealed class Scripts : ICanEnd {
        public bool HasEnded { get; set; }
        public int Heard;
        public void Hear(bool isOk, string? ticket, long code) => Heard++;
    }

    [Fact]
    public void A_callback_that_asks_again_is_answered_once_and_errors_hold_up_nobody() {
        var order = new List<string>();
        var manager = HttpNetworkManager.Instance;
        manager.SetAction(data => {
            order.Add(data.FuncID);
            // Asks from inside a callback, under the same key. Its answer, 3, has to come once,
            // after the others.
            if (data.FuncID == "2") manager.Get("/client/config", "3", "a");
            if (data.FuncID == "1") throw new InvalidOperationException("a fault of the game");
        }, "a");
        manager.Get("/client/config?x=1", "1", "a");
        manager.Get("/elsewhere", "2", "a");
        manager.Post("/client/config", null, "{}", "post", "a");
        Assert.True(App.RunUntil(() => order.Count >= 4));
        // Further frames, so that an answer given twice would show in the order.
        App.RunFrames(5);
        Assert.Equal(["1", "post", "2", "3"], order);
        Assert.Equal("a fault of the game", TakeError());
        Assert.Empty(asked);
    }

    [Fact]
    public void A_callback_may_come_after_its_request_and_one_taken_back_hears_nothing() {
        var heard = new List<string>();
        var manager = HttpNetworkManager.Instance;
        manager.SetAction(_ => heard.Add("taken back"), "a");
        manager.Get("/client/config", "1", "a");
        // Taking the callback back also drops the waiting answer to 1: the callback set later
        // hears only 2, which was asked while none was there.
        manager.SetAction(null, "a");
        manager.Get("/client/config", "2", "a");
        manager.SetAction(data => heard.Add(data.FuncID), "a");
        App.RunFrames(5);
        Assert.Equal(["2"], heard);
    }

    [Fact]
    public void What_cannot_begin_fails_and_holds_up_nobody() {
        const string list = "https://web1.bay.test/notice-list";
        answers["/notice-list"] = "notices"u8.ToArray();
        // A line break in a header's name keeps the request from being built. It must still end
        // with result 1 and leave the way open for the next.
        Assert.Equal(1, Ask((m, key) => m.GetWithParams(list, new() { ["Two\nlines"] = "x" }, null, "", key)).result);
        Assert.Contains("Not a header", TakeError());
        Assert.Equal("notices", Ask((m, key) => m.Get(list, "", key)).JsonData);
    }

    [Fact]
    public void A_wrong_setting_fails_requests_and_logins_but_blocks_neither() {
        LauncherConfig.UpdateBuildConfig("web_origins", "nowhere");
        // The second round shows that the first failure left nothing behind that blocks requests
        // or logins.
        for (int i = 0; i < 2; i++) {
            Assert.Equal(1, Ask((m, key) => m.Get("https://web1.bay.test/notice-list", "", key)).result);
            Assert.Contains("Invalid primary origin", TakeError());
            // Stays null unless the callback comes within the call, and Assert.False fails on null
            // too.
            bool? isIn = null;
            HttpNetworkManager.Instance.RequestRecoveryOfficialSdkTicket("ann", "secret", (isOk, _) => isIn = isOk);
            Assert.False(isIn);
            Assert.Contains("Invalid primary origin", TakeError());
        }
    }

    /// <summary>
    /// A query and the default port are allowed, but the path must match as written. The one with
    /// dots would become a known path once normalised, and web1.bay.test.evil.test begins like a
    /// known host, so neither normalising first nor comparing beginnings would do.
    /// </summary>
    [Theory]
    [InlineData("https://web1.bay.test/notice-list?page=1", true)]
    [InlineData("https://web3.bay.test/notice-detail", true)]               // another place of the same service
    [InlineData("https://web1.bay.test:443/notice-list", true)]
    [InlineData("https://web1.bay.test/notice-list#x", false)]
    [InlineData("https://web1.bay.test/notice-list/", false)]
    [InlineData("https://web1.bay.test/x/../notice-list", false)]
    [InlineData("https://me@web1.bay.test/notice-list", false)]
    [InlineData("https://web1.bay.test.evil.test/notice-list", false)]
    [InlineData("http://web1.bay.test/notice-list", false)]
    [InlineData("https://web1.bay.test/notice-list x", false)]
    public void Only_known_addresses_are_asked(string url, bool isAllowed) =>
        Assert.Equal(isAllowed, RecoveryServerListAdapter.IsAllowedNetworkGet(url, false));

    /// <summary>
    /// Only https with a lower-case name of several labels passes, without a slash at the end. No
    /// label may end in a hyphen, and an IP address is refused although it has dots.
    /// </summary>
    [Theory]
    [InlineData("https://one.test", true)]
    [InlineData("https://one", false)]
    [InlineData("https://One.test", false)]
    [InlineData("https://one.test/", false)]
    [InlineData("https://one-.test", false)]
    [InlineData("https://10.1.2.3", false)]
    [InlineData("http://one.test", false)]
    public void A_place_of_a_service_has_one_form(string origin, bool isRight) => Assert.Equal(isRight, SealedLoginSession.IsCanonicalOrigin(origin));

    /// <summary>
    /// A host becomes host# with its place in the list, counted from 1; its scheme goes too, and
    /// case does not matter. Only whole names are replaced: aweb1 and tests make longer ones, while
    /// a dot at the end is just punctuation.
    /// </summary>
    [Theory]
    [InlineData("look at HTTPS://WEB2.bay.test/x", "look at host#2/x")]
    [InlineData("web1.bay.test.", "host#1.")]
    [InlineData("aweb1.bay.test web1.bay.tests", "aweb1.bay.test web1.bay.tests")]
    public void The_log_names_no_host(string text, string shown) {
        RegionalBootstrap.RewriteUrl("");
        Assert.Equal(shown, SealedFallbackRuntime.RedactDiagnostic(text));
    }

    [Fact]
    public void A_login_can_wait_for_its_place_and_is_let_go_at_its_end() {
        var session = new SealedRuntimeSession("na", "https://login.bay.test", []);
        var story = new List<string>();
        // The body of an iterator starts with its first MoveNext, so the origin must be told
        // before asks. The finally part notes when the login is over.
        IEnumerator Login() { try { story.Add("asks"); yield return "a frame"; story.Add("is in"); } finally { story.Add("is let go"); } }
        var road = session.SelectThenLogin(Login(), origin => story.Add(origin), null);
        // Drives the coroutine by hand, without frames, for at most 20 seconds.
        for (var end = DateTime.UtcNow.AddSeconds(20); road.MoveNext() && DateTime.UtcNow < end;) { }
        Assert.Equal([session.EnsureOrigin(), "asks", "is in", "is let go"], story);
    }
}
