/*
 * Checks web requests against small local servers that play the answers, the failures and the
 * proxies, and against plain files. Sent sets up and sends a request, and Ended blocks until it is
 * over without running a frame, so a test can tell what happens in the background from what waits
 * for App.RunFrames. Where a test needs a request in mid-flight, its server holds back half of the
 * body until the test releases it. Some tests change settings shared by the whole process, such as
 * the default proxy, and put them back in a finally block.
 */
using System.Net;
using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Connections = Engine.Net.Connections;
using Reach = Engine.Net.Reach;
using WebRequest = Engine.Net.WebRequest;

namespace Engine.Tests;

public sealed class WebRequestTests : EngineTest {
    /// <summary>
    /// The change runs before Send, so headers, body and limits are in place when the request
    /// starts.
    /// </summary>
    static WebRequest Sent(string address, Action<WebRequest>? change = null, string method = "GET") {
        var request = new WebRequest(address, method);
        change?.Invoke(request);
        request.Send();
        return request;
    }

    /// <summary>
    /// Gives back the same request, so that a test can read its result in one expression.
    /// </summary>
    static WebRequest Ended(WebRequest request) {
        Waiting.Until(() => request.IsDone);                 // no frame is needed
        return request;
    }

    [Fact]
    public void A_request_carries_its_headers_and_body_and_brings_the_answer() {
        using var server = new TestServer(static (q, to) =>
            TestServer.Write(to, "201 Made\r\nX-Mark: a b", $"{q.Line}|{q.Headers["X-One"]}|{q.Headers["Content-Type"]}|{Encoding.UTF8.GetString(q.Body)}"));
        var request = Ended(Sent($"http://{server.Address}/path?q=1", r => {
            r.SetHeader("X-One", "1");
            // A second value under the same name, whatever its case, replaces the first, so the
            // server sees 2.
            r.SetHeader("x-one", "2");
            r.SetHeader("Content-Type", "text/plain");
            // The body has 7 bytes for 5 characters, so a length counted in characters would cut
            // it.
            r.Body = Encoding.UTF8.GetBytes("grüße");
        }, "PUT"));
        Assert.Equal("PUT /path?q=1 HTTP/1.1|2|text/plain|grüße", request.Text);
        Assert.Equal((true, 201L, "a b", null), (request.Succeeded, request.Status, request.GetHeader("x-mark"), request.Error));
        Assert.Equal(request.Bytes!.Length, request.BytesReceived);

        int told = 0;
        request.Completed += () => told++;                                              // at once, though no frame has run
        Assert.Equal(1, told);
        var other = Sent($"http://{server.Address}/", r => r.Completed += () => told++);
        Ended(other);
        // The request is over but no frame has run, so its handler must still wait; handlers set
        // before the end are called in a frame.
        Assert.Equal(1, told);
        App.RunFrames(2);
        Assert.Equal(2, told);
        // A line break in a value would begin a header of its own, so it is refused when it is
        // set.
        Assert.Throws<ArgumentException>(() => new WebRequest("x").SetHeader("A", "b\r\nC: d"));
    }

    [Fact]
    public void The_servers_address_can_stand_in_for_the_look_up_of_its_name() {
        using var server = new TestServer(static (q, to) => TestServer.Write(to, "200 OK", q.Headers["Host"]));
        string port = server.Address.Split(':')[^1];
        // Names under .invalid are reserved and never resolve, so the answer proves that no
        // look-up was needed. The Host header keeps the name, not the address.
        Assert.Equal($"nowhere.invalid:{port}", Ended(Sent($"http://nowhere.invalid:{port}/", static r => r.ServerAddress = IPAddress.Loopback)).Text);
    }

    [Fact]
    public void Failures_say_what_was_wrong() {
        // For /cut the head promises 100 bytes, but the connection closes after 4.
        using var server = new TestServer(static (q, to) => q.Line.Contains("/cut")
            ? to.WriteAsync("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf"u8.ToArray()).AsTask()
            : TestServer.Write(to, "426 Upgrade", "too old"));
        var request = Ended(Sent($"http://{server.Address}/"));
        // A status that means failure still brings its text along.
        Assert.Equal((false, 426L, "too old"), (request.Succeeded, request.Status, request.Text));
        Assert.Contains("426", request.Error);
        // The answer "too old" has 7 bytes, one more than allowed.
        Assert.Contains("longer than 6", Ended(Sent($"http://{server.Address}/", static r => r.SizeLimit = 6)).Error);
        // In turn: a body cut short, a port where nobody listens, a scheme that is not served, an
        // address without a host, and two files that do not exist. Each must end with an error and
        // not throw from Send.
        string[] addresses = [$"http://{server.Address}/cut", "http://127.0.0.1:1/", "ftp://a/b", "http://", "nothing/here", "file:///nothing/here"];
        foreach (string address in addresses) {
            request = Ended(Sent(address));
            Assert.False(request.Succeeded, address);
            Assert.False(string.IsNullOrEmpty(request.Error), address);
        }
    }

    [Fact]
    public void The_head_is_there_before_the_body_and_a_running_request_can_be_dropped() {
        // Holds the second half of the body for all three requests until the test sets it.
        var go = new TaskCompletionSource();
        using var server = new TestServer(async (_, to) => {
            await to.WriteAsync("HTTP/1.1 200 OK\r\nContent-Length: 10\r\n\r\n12345"u8.ToArray());
            await go.Task;
            await to.WriteAsync("67890"u8.ToArray());
        });
        var kept = Sent($"http://{server.Address}/");
        var dropped = Sent($"http://{server.Address}/");
        var late = Sent($"http://{server.Address}/", static r => r.TimeoutSeconds = 1);
        // Both requests must have got this far before the checks: one with half of its body, the
        // other with its head.
        Waiting.Until(() => kept.BytesReceived == 5 && dropped.Status == 200);
        // Half of the 10 bytes gives a progress of 0.5, while the bytes themselves stay null until
        // the end.
        Assert.Equal(("10", 0.5f, null, false), (kept.GetHeader("Content-Length"), kept.Progress, kept.Bytes, kept.IsDone));
        dropped.Dispose();
        // A second Dispose must do no harm.
        dropped.Dispose();
        Assert.False(Ended(dropped).Succeeded);
        // This has to end before the server is released below, or the request would get its whole
        // answer and not run out of time.
        Assert.Contains("1 s", Ended(late).Error);
        go.SetResult();
        kept.Finish();
        Assert.Equal("1234567890", kept.Text);
        // Disposing a request that has ended does not take its result away.
        kept.Dispose();
        Assert.Equal("1234567890", kept.Text);
    }

    [Fact]
    public void Redirects_are_followed_up_to_the_limit_and_keep_secrets_at_home() {
        using var other = new TestServer(static (q, to) => {
            // Tells which of the secret headers arrived; none are expected on this server, as it
            // has another port and so is another origin.
            var secrets = q.Headers.Keys.Where(static k => k is "Authorization" or "Token" or "Sign");
            return TestServer.Write(to, "200 OK", $"{q.Line} {string.Concat(secrets)} {q.Body.Length}");
        });
        using var server = new TestServer((q, to) => TestServer.Write(to,
            q.Line.Contains("/a") ? "302 Found\r\nLocation: /b" : $"307 There\r\nLocation: http://{other.Address}/c"));
        WebRequest Ask(int limit) => Ended(Sent($"http://{server.Address}/a", r => {
            r.RedirectLimit = limit;
            foreach (string name in new[] { "Authorization", "Token", "Sign" }) r.SetHeader(name, "secret");
            r.Body = [1, 2];
        }, "POST"));
        // The 302 turns the POST into a GET without a body, and the 307 keeps the method it gets,
        // so GET goes on to /c. The two spaces stand around the empty list of secrets.
        Assert.Equal("GET /c HTTP/1.1  0", Ask(2).Text);
        // One step is allowed, so the request ends at the answer of /b. With none it ends at that
        // of /a.
        Assert.Equal((false, 307L), (Ask(1).Succeeded, Ask(1).Status));
        Assert.Equal((false, 302L), (Ask(0).Succeeded, Ask(0).Status));
    }

    [Fact]
    public void An_answer_can_go_on_where_a_file_ends() {
        const string whole = "0123456789";
        string path = Path.Combine(TemporaryFolder, "part");
        string kind = "";
        using var server = new TestServer((q, to) => {
            // Takes the 4 out of "bytes=4-".
            int from = int.Parse(q.Headers["Range"]["bytes=".Length..^1]);
            return kind switch {
                "part" => TestServer.Write(to, $"206 Part\r\nContent-Range: bytes {from}-9/10", whole[from..]),
                "wrong" => TestServer.Write(to, "206 Part\r\nContent-Range: bytes 0-9/10", whole),
                "error" => TestServer.Write(to, "503 Busy", "later"),
                _ => TestServer.Write(to, "200 OK", whole)
            };
        });
        // A part that starts at 4 is added to the file, and a whole answer replaces it. A part
        // that starts at 0 does not fit behind the 4 characters already there, so the file stays
        // as it was, as it does on an error.
        var answers = new[] { ("part", whole, true), ("whole", whole, true), ("wrong", "0123", false), ("error", "0123", false) };
        foreach (var (answer, expected, succeeds) in answers) {
            File.WriteAllText(path, "0123");
            kind = answer;
            var request = Ended(Sent($"http://{server.Address}/", r => { r.AppendTo = path; r.SetHeader("Range", "bytes=4-"); }));
            Assert.Equal((succeeds, expected), (request.Succeeded, File.ReadAllText(path)));
            // What goes into the file is not kept as text, but the body of an error is, and does
            // not touch the file.
            Assert.Equal(answer == "error" ? "later" : null, request.Text);
        }
    }

    [Fact]
    public void A_file_takes_one_answer_at_a_time() {
        string path = Path.Combine(TemporaryFolder, "file");
        File.WriteAllBytes(path, new byte[100_000]);
        Ended(Sent(path, r => r.AppendTo = path));                                      // its own end moves away from it
        // The file is read and appended to at once, so the reading could chase the end forever. It
        // must stop after at most one more copy of the 100,000 bytes.
        Assert.InRange(new FileInfo(path).Length, 100_000, 200_000);

        File.Delete(path);
        var go = new TaskCompletionSource();
        using var server = new TestServer(async (_, to) => {
            await to.WriteAsync("HTTP/1.1 200 OK\r\nContent-Length: 10\r\n\r\n12345"u8.ToArray());
            await go.Task;
            await to.WriteAsync("67890"u8.ToArray());
        });
        var first = Sent($"http://{server.Address}/", r => r.AppendTo = path);
        Waiting.Until(() => first.BytesReceived == 5);
        // The first request holds the file while it waits for its second half. The other one fails
        // at once, and the check below shows that it left no trace in the file.
        Assert.Contains("Another request", Ended(Sent($"http://{server.Address}/", r => r.AppendTo = path)).Error);
        go.SetResult();
        Assert.Equal((true, "1234567890"), (Ended(first).Succeeded, File.ReadAllText(path)));
    }

    [Fact]
    public void A_request_that_was_never_sent_ends_like_others() {
        int told = 0;
        // So many seconds no longer fit an int when counted in milliseconds, and must not make the
        // request fail.
        var request = new WebRequest("nowhere") { TimeoutSeconds = int.MaxValue };
        request.Completed += () => told++;
        request.Dispose();
        request.Dispose();
        App.RunFrames(2);
        // Disposing twice still tells the end just once, and a request that never ran counts as
        // done but not as succeeded.
        Assert.Equal((1, true, false), (told, request.IsDone, request.Succeeded));
        // A missing file gives the same status as a missing page, here also with the longest
        // timeout.
        Assert.Equal(404, Ended(Sent(TemporaryFolder + "/no", static r => r.TimeoutSeconds = int.MaxValue)).Status);
    }

    [Fact]
    public void Files_are_read_in_the_same_way() {
        // The space, #, ? and ü have a meaning of their own in an address or need escaping, so
        // each form below must still lead to the same file.
        string path = Path.Combine(TemporaryFolder, "a #1? ü.txt");
        File.WriteAllBytes(path, [0xEF, 0xBB, 0xBF, (byte)'x']);
        foreach (string address in new[] { path, "file://" + path, "file://" + Uri.EscapeDataString(path).Replace("%2F", "/") }) {
            var request = Sent(address);
            App.RunFrames(1);                                                           // begun in one frame, done in the next
            // The three bytes of the UTF-8 mark at the start are missing from the text but still
            // count among the bytes.
            Assert.Equal((true, 200L, "x", 4), (request.Succeeded, request.Status, request.Text, request.Bytes!.Length));
        }
        // A file that is not there ends with 404 and does not throw.
        Assert.Equal(404, Ended(Sent(path + "x")).Status);
    }

    [Fact]
    public void A_host_that_leads_elsewhere_is_reached_past_the_proxy_at_any_of_its_addresses() {
        using var server = new TestServer(static (q, to) => TestServer.Write(to, "200 OK", q.Headers["Host"]));
        int port = int.Parse(server.Address.Split(':')[1]);
        var usual = HttpClient.DefaultProxy;
        // Nobody listens on this port, so a request that went through the proxy would fail.
        HttpClient.DefaultProxy = new WebProxy("http://127.0.0.1:1");
        try {
            WebRequest.Route("game.example", $"localhost:{port}", null!);                   // maybe ::1 first, where nobody listens
            // The Host header has the name that was asked for, without a port, though the
            // connection goes to another one.
            Assert.Equal("game.example", Ended(Sent("http://game.example/")).Text);
            // A given server address leads past the proxy too, without a route.
            var asked = new WebRequest($"http://nowhere.example:{port}/") { ServerAddress = IPAddress.Loopback };
            asked.Send();
            Assert.Equal($"nowhere.example:{port}", Ended(asked).Text);
        } finally { HttpClient.DefaultProxy = usual; }
        foreach (var other in (IPAddress[])[IPAddress.Parse("127.0.0.9"), IPAddress.Parse("192.0.2.1")])        // refuses; is silent, or out of reach
            using (var socket = Reach.Connect([other, IPAddress.Loopback], port, default).Ends())
                Assert.Equal(port, ((IPEndPoint)socket.RemoteEndPoint!).Port);
        // With no further address to try, the failure reaches the caller.
        Assert.ThrowsAny<Exception>(() => Reach.Connect([IPAddress.Parse("127.0.0.9")], port, default).Ends());
    }

    [Theory]
    [InlineData("HTTP/1.1 403 Forbidden\r\n\r\n")]
    [InlineData("good evening\r\n\r\n")]
    [InlineData("")]                                    // it is silent
    [InlineData(null)]                                  // nobody is there
    public void A_machine_of_our_own_is_reached_past_a_proxy_that_leads_nowhere(string? answer) {
        // The certificate is signed by its own key, so a client accepts it only once that key is
        // trusted.
        using var key = ECDsa.Create();
        using var made = new CertificateRequest("CN=patches.example", key, HashAlgorithmName.SHA256)
            .CreateSelfSigned(DateTimeOffset.Now.AddDays(-1), DateTimeOffset.Now.AddDays(1));
        // Export and reload bring certificate and private key together in a form that SslStream
        // can use; on Windows it cannot serve with a key that lives only in memory.
        using var certificate = X509CertificateLoader.LoadPkcs12(made.Export(X509ContentType.Pkcs12), null);
        using var server = new TestServer(static (_, to) => TestServer.Write(to, "200 OK", "patch"), certificate);
        var asked = new List<string>();
        using var proxy = new TestServer((q, to) => {
            asked.Add(q.Line);
            // The silent case never answers, and so keeps the connection open until the client
            // gives up.
            return answer == "" ? Task.Delay(Timeout.Infinite) : to.WriteAsync(Encoding.UTF8.GetBytes(answer!)).AsTask();
        });
        var (usual, patience) = (HttpClient.DefaultProxy, Connections.PatienceWithProxy);
        // For null the proxy is a port without a listener, so the server above is never asked.
        HttpClient.DefaultProxy = new WebProxy("http://" + (answer == null ? "127.0.0.1:1" : proxy.Address));
        // Shortened so that the test does not wait for the usual time; restored below.
        if (answer == "") Connections.PatienceWithProxy = TimeSpan.FromSeconds(0.5);
        try {
            using var client = new HttpClient(WebRequest.NewHandler());
            Task<string> Patch() => client.GetStringAsync($"https://{server.Address}/");
            // The key is not trusted yet, so the request must fail whatever the proxy does.
            if (answer != "") Assert.ThrowsAny<Exception>(() => Patch().Ends());               // where else she goes is up to whoever has the proxy
            // Counted after the failed attempt, so that the check below covers just the requests
            // made with the trusted key.
            int before = asked.Count;
            WebRequest.TrustKey("127.0.0.1", key.ExportSubjectPublicKeyInfo());
            for (int i = 0; i < 3; i++) Assert.Equal("patch", Patch().Ends());
            // The proxy is asked for the first of the three requests and then left out. The server
            // closes each connection, so this cannot come from a connection that is used again.
            Assert.Equal(answer == null ? 0 : 1, asked.Count - before);
        } finally { (HttpClient.DefaultProxy, Connections.PatienceWithProxy) = (usual, patience); }
    }

    /// <summary>
    /// A route given together with a certificate sends a name to a local server and trusts the key
    /// of that certificate for it, while the name is still checked.
    /// </summary>
    [Fact]
    public void Tests_can_play_a_safe_server() {
        using var key = ECDsa.Create();
        var wish = new CertificateRequest("CN=game.example", key, HashAlgorithmName.SHA256);
        var names = new SubjectAlternativeNameBuilder();
        names.AddDnsName("game.example");
        // The name has to be in the request before Made is called, as each certificate is signed
        // from it.
        wish.CertificateExtensions.Add(names.Build());
        using var certificate = Made();
        using var server = new TestServer(static (q, to) => TestServer.Write(to, "200 OK", q.Headers["Host"]), certificate);

        WebRequest.Route("game.example", server.Address, certificate);
        WebRequest.Route("other.example", server.Address, certificate);
        Assert.Equal("game.example", Ended(Sent("https://game.example/")).Text);
        using (var renewed = Made()) {
            using var again = new TestServer(static (_, to) => TestServer.Write(to, "200 OK", "again"), renewed);
            // The route gets the old certificate while the server shows the renewed one, so it is
            // the key that must match and not the certificate.
            WebRequest.Route("game.example", again.Address, certificate);
            Assert.Equal("again", Ended(Sent("https://game.example/")).Text);           // the same key
        }
        Assert.False(Ended(Sent("https://other.example/")).Succeeded);                  // not the name on the certificate
        Assert.False(Ended(Sent($"https://{server.Address}/")).Succeeded);              // nobody trusts it there

        // Each call gives a new certificate for the same key and name. The caller owns it and has
        // to dispose it.
        X509Certificate2 Made() {
            using var made = wish.CreateSelfSigned(DateTimeOffset.Now.AddDays(-1), DateTimeOffset.Now.AddDays(1));
            return X509CertificateLoader.LoadPkcs12(made.Export(X509ContentType.Pkcs12), null);
        }
    }
}
