using System.Collections.Concurrent;
using System.Net;
using System.Net.Http;
using System.Net.Sockets;
using System.Security.Cryptography.X509Certificates;
using System.Text;

namespace Engine.Net;

/// <summary>Asks a server, or reads a file in the same way. It runs off the main thread and needs no frame to end.</summary>
public sealed class WebRequest : Operation, IDisposable {
    // Systems differ about who else may write into an open file, so the requests see to it among themselves.
    static readonly ConcurrentDictionary<string, WebRequest> written = new();

    readonly CancellationTokenSource drop = new();
    readonly List<(string Name, string Value)> headers = [];
    readonly HttpMethod method;
    Task? exchange;
    Dictionary<string, string> answerHeaders = [];
    byte[]? bytes;
    long status, received, expected;

    /// <summary>A request that waits for <see cref="Send"/>. The address is http, https, file or a plain path.</summary>
    public WebRequest(string address, string method = "GET") {
        ArgumentNullException.ThrowIfNull(address);
        Address = address;
        this.method = new(method);
    }

    /// <summary>Where it goes. It can be changed until it is sent.</summary>
    public string Address {
        get;
        set {
            ArgumentNullException.ThrowIfNull(value);
            if (exchange != null) throw new InvalidOperationException("Sent before");
            field = value;
        }
    }

    /// <summary>Adds a header; a later value of the same name replaces the earlier one.</summary>
    public void SetHeader(string name, string value) {
        ArgumentException.ThrowIfNullOrEmpty(name);
        ArgumentNullException.ThrowIfNull(value);
        if (name.AsSpan().ContainsAny('\r', '\n', ':') || value.AsSpan().ContainsAny('\r', '\n', '\0')) throw new ArgumentException($"Not a header: {name}");
        int at = headers.FindIndex(h => h.Name.Equals(name, StringComparison.OrdinalIgnoreCase));
        if (at < 0) headers.Add((name, value)); else headers[at] = (name, value);
    }

    /// <summary>What is sent along.</summary>
    public byte[]? Body { get; set; }

    /// <summary>Where the server is, for a host whose usual look-up fails. The certificate must still be that of the host.</summary>
    public IPAddress? ServerAddress { get; set; }

    /// <summary>For the whole exchange; 0 for no limit, as is all that no clock can count.</summary>
    public int TimeoutSeconds { get; set; }

    /// <summary>How many redirects it follows. With 0 a redirect is a failure with its status.</summary>
    public int RedirectLimit { get; set; } = 10;

    /// <summary>A redirect to another host is a failure with its status.</summary>
    public bool StaysWithHost { get; set; }

    /// <summary>The longest answer that is taken; 0 for any. A longer one is a failure.</summary>
    public long SizeLimit { get; set; }

    /// <summary>A file that takes the answer instead of memory, behind what it holds. Only a success is written. After asking for a
    /// range, the file begins anew when the server sends everything instead. A file that another request is writing into is refused.</summary>
    public string? AppendTo { get; set; }

    /// <summary>Begins.</summary>
    public void Send() {
        MainThread.Check();
        if (exchange != null) throw new InvalidOperationException("Sent before");
        if (IsDone) return;
        if (TimeoutSeconds is > 0 and < (int)(uint.MaxValue / 1000)) drop.CancelAfter(TimeSpan.FromSeconds(TimeoutSeconds));
        exchange = Task.Run(Exchange);
        Begin();
    }

    /// <summary>Drops the request if it is running; it then counts as failed. At any time.</summary>
    public void Dispose() {
        if (IsDone) return;
        Error ??= "The request was dropped";
        drop.Cancel();
        if (exchange != null) return;
        IsDone = true;
        MainThread.Post(Begin);                         // whoever waits for it is told, as after any other end
    }

    /// <summary>True when it was answered with a status below 400, and everything has arrived.</summary>
    public bool Succeeded => IsDone && Error == null;

    /// <summary>It failed because <see cref="TimeoutSeconds"/> were over.</summary>
    public bool TimedOut { get; private set; }

    /// <summary>The status of the answer from the moment its head is there; 0 before.</summary>
    public long Status => Volatile.Read(ref status);

    /// <summary>A header of the answer, from the moment its head is there.</summary>
    public string? GetHeader(string name) => Volatile.Read(ref answerHeaders).GetValueOrDefault(name);

    /// <summary>How much of the answer has arrived.</summary>
    public long BytesReceived => Volatile.Read(ref received);

    /// <inheritdoc/>
    public override float Progress => IsDone ? 1 : Volatile.Read(ref expected) is > 0 and var all ? Math.Min(1, BytesReceived / (float)all) : 0;

    /// <summary>The answer once it is done, also for an error status; none when a file took it.</summary>
    public byte[]? Bytes => IsDone ? bytes : null;

    /// <summary>The answer as UTF-8 text.</summary>
    public string? Text => Bytes is not { } all ? null : Encoding.UTF8.GetString(all.AsSpan().StartsWith(Encoding.UTF8.Preamble) ? all.AsSpan(3) : all);

    /// <summary>Sends a message of one's own over the connections of all requests, and gives the answer as soon as its head is there. It
    /// follows no redirect. The certificate must be that of the Host header, whatever the address says. Any thread.</summary>
    public static Task<HttpResponseMessage> SendMessage(HttpRequestMessage question, CancellationToken cancelled) =>
        Connections.Send(question, cancelled);

    /// <summary>
    /// A machine of our own: from now on a certificate with this public key, or one that was signed with its other half, shows that a server is the host. It is
    /// reached past a proxy that refuses it, or that is there no more.
    /// </summary>
    public static void TrustKey(string host, byte[] publicKey) => Connections.TrustKey(host, publicKey);

    /// <summary>For whoever has clients of his own: they find their ways, and judge certificates, as all requests do.</summary>
    public static HttpMessageHandler NewHandler(Action<SocketsHttpHandler>? prepare = null) => Connections.NewHandler(prepare);

    /// <summary>
    /// For a host that exists nowhere: it leads to this place, such as "play.example.org:8443", past any proxy. A certificate is accepted that is this one or
    /// was issued by it.
    /// </summary>
    public static void Route(string host, string to, X509Certificate2 trusted) => Connections.Route(host, to, trusted);

    /// <summary>A connection for whoever speaks on one of his own, to whichever address of the host answers first. Any thread.</summary>
    public static async Task<Socket> Connect(string host, int port, CancellationToken cancelled) =>
        await Reach.Connect(await Reach.Find(host, cancelled).ConfigureAwait(false), port, cancelled).ConfigureAwait(false);

    internal override bool IsFileWork => FilePath() != null;

    /// <inheritdoc/>
    protected override bool Advance(bool wait) {
        if (exchange == null) return wait ? throw new InvalidOperationException("Not sent") : false;
        if (wait) exchange.Wait();
        return exchange.IsCompleted;
    }

    // Everything from here on runs on other threads.

    async Task Exchange() {
        string? error = null;
        try {
            if (FilePath() is { } path) await ReadFile(path).ConfigureAwait(false);
            else if (Uri.TryCreate(Address, UriKind.Absolute, out var address) && address.Scheme is "http" or "https")
                await Ask(address!).ConfigureAwait(false);
            else error = "Not an address";
            if (Status >= 400) error = $"The answer was {Status}";
        } catch (OperationCanceledException) {
            error = $"No answer within {TimeoutSeconds} s";             // a drop has its own text
            TimedOut = Error == null;
        } catch (Exception e) {
            error = e.InnerException == null ? e.Message : $"{e.Message} {e.InnerException.Message}";
        }
        if (error != null) Error ??= error;
        drop.CancelAfter(Timeout.Infinite);
        IsDone = true;
    }

    string? FilePath() =>
        !Address.Contains("://") ? Address
        : Address.StartsWith("file:", StringComparison.OrdinalIgnoreCase)
            && Uri.TryCreate(Address.Replace("#", "%23").Replace("?", "%3F"), UriKind.Absolute, out var address) ? address.LocalPath : null;

    async Task ReadFile(string path) {
        if (!File.Exists(path)) {
            Volatile.Write(ref status, 404);
            return;
        }
        using var file = new FileStream(path, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete, 1, FileOptions.Asynchronous);
        expected = file.Length;
        Volatile.Write(ref status, 200);
        await Take(file, append: true, most: expected > 0 ? expected : long.MaxValue).ConfigureAwait(false);        // it may be growing: by this very copy
    }

    async Task Ask(Uri address) {
        var method = this.method;
        byte[]? body = Body;
        for (int redirects = 0; ; redirects++) {
            using var question = Question(address, method, body, sameHost: redirects == 0 || address.Authority == new Uri(Address).Authority);
            using var answer = await Connections.Send(question, drop.Token).ConfigureAwait(false);
            int code = (int)answer.StatusCode;
            if (code is 301 or 302 or 303 or 307 or 308 && answer.Headers.Location is { } location) {
                var next = new Uri(address, location);
                bool isSafe = next.Scheme == "https" || next.Scheme == "http" && address.Scheme == "http";
                isSafe &= !StaysWithHost || next.Host == address.Host;
                if (redirects < RedirectLimit && isSafe) {
                    if (code == 303 && method != HttpMethod.Head || code < 303 && method == HttpMethod.Post) (method, body) = (HttpMethod.Get, null);
                    address = next;
                    continue;
                }
                Error ??= $"Redirected to {next}";
            }

            var head = new Dictionary<string, string>(StringComparer.OrdinalIgnoreCase);
            foreach (var (name, values) in answer.Headers.NonValidated) head[name] = values.ToString();
            foreach (var (name, values) in answer.Content.Headers.NonValidated) head[name] = values.ToString();
            expected = answer.Content.Headers.ContentLength ?? 0;
            Volatile.Write(ref answerHeaders, head);
            Volatile.Write(ref status, code);

            bool append = true;
            if (question.Headers.Range is { } range && AppendTo != null && code < 400) {
                // Only the part that was asked for may follow what the file holds.
                append = code == 206;
                long? from = answer.Content.Headers.ContentRange?.From, wanted = range.Ranges.First().From;
                if (append && from != wanted) throw new IOException($"The server sent the part from {from} on instead of {wanted}");
            }
            using var content = await answer.Content.ReadAsStreamAsync(drop.Token).ConfigureAwait(false);
            await Take(content, append).ConfigureAwait(false);
            return;
        }
    }

    HttpRequestMessage Question(Uri address, HttpMethod verb, byte[]? body, bool sameHost) {
        var question = new HttpRequestMessage(verb, address);
        if (body != null) question.Content = new ByteArrayContent(body);
        if (sameHost && ServerAddress != null) question.Options.Set(Connections.ServerAddress, ServerAddress);
        foreach (var (name, value) in headers) {
            // Meant for the first server only.
            if (!sameHost && name.ToLowerInvariant() is "authorization" or "cookie" or "host" or "token" or "sign") continue;
            if (!question.Headers.TryAddWithoutValidation(name, value) && body != null) question.Content!.Headers.TryAddWithoutValidation(name, value);
        }
        return question;
    }

    async Task Take(Stream content, bool append, long most = long.MaxValue) {
        if (AppendTo == null || Status >= 400 || Error != null) {
            using var memory = new MemoryStream((int)Math.Clamp(expected, 0, 1 << 24));
            await Copy(content, memory, most).ConfigureAwait(false);
            bytes = memory.Length == memory.Capacity ? memory.GetBuffer() : memory.ToArray();
            return;
        }
        string path = Path.GetFullPath(AppendTo);
        if (!written.TryAdd(path, this)) throw new IOException($"Another request is writing into {path}");
        try {
            using var file = new FileStream(
                path, append ? FileMode.Append : FileMode.Create, FileAccess.Write, FileShare.ReadWrite | FileShare.Delete, 1, FileOptions.Asynchronous);
            await Copy(content, file, most).ConfigureAwait(false);
        } finally { written.TryRemove(path, out _); }
    }

    async Task Copy(Stream from, Stream to, long most) {
        var buffer = new byte[1 << 16];
        while (received < most) {
            int count = await from.ReadAsync(buffer.AsMemory(0, (int)Math.Min(buffer.Length, most - received)), drop.Token).ConfigureAwait(false);
            if (count == 0) return;
            if (SizeLimit > 0 && received + count > SizeLimit) throw new IOException($"The answer is longer than {SizeLimit} bytes");
            await to.WriteAsync(buffer.AsMemory(0, count), drop.Token).ConfigureAwait(false);
            Volatile.Write(ref received, received + count);
        }
    }
}
