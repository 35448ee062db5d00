/*
 * Listens on a free port of the loopback address and serves one request per connection, with TLS
 * if it was given a certificate. The constructor starts Accept, which hands each connection to an
 * Answer of its own; Answer reads head and body, calls the handler and closes the connection.
 * Handlers run off the test's thread and may overlap, so one that waits does not hold up the
 * others. Dispose ends the accepting, not the answers already under way.
 */
using System.Net;
using System.Net.Security;
using System.Net.Sockets;
using System.Security.Cryptography.X509Certificates;
using System.Text;

namespace Engine.Tests;

/// <summary>A web server of a few lines: each request goes to the handler, which writes the raw answer.</summary>
sealed class TestServer : IDisposable {
    readonly TcpListener listener;
    readonly X509Certificate2? certificate;
    readonly Func<Question, Stream, Task> handler;

    public record Question(string Line, Dictionary<string, string> Headers, byte[] Body);

    public string Address => $"127.0.0.1:{((IPEndPoint)listener.LocalEndpoint).Port}";

    public TestServer(Func<Question, Stream, Task> handler, X509Certificate2? certificate = null) {
        (this.handler, this.certificate, listener) = (handler, certificate, new(IPAddress.Loopback, 0));
        listener.Start();
        _ = Task.Run(Accept);                           // not on the main thread, which the test may block
    }

    /// <summary>
    /// The head is the status and any further header lines, without a line break at its end. The
    /// length counts UTF-8 bytes, not characters: "ü" counts as 2.
    /// </summary>
    public static Task Write(Stream to, string head, string body = "") {
        int length = Encoding.UTF8.GetByteCount(body);
        return to.WriteAsync(Encoding.UTF8.GetBytes($"HTTP/1.1 {head}\r\nContent-Length: {length}\r\nConnection: close\r\n\r\n{body}")).AsTask();
    }

    async Task Accept() {
        // The answer is not awaited, so the next connection is taken at once. Disposing the
        // listener makes the pending accept throw, which ends the loop.
        try { while (true) _ = Answer(await listener.AcceptTcpClientAsync()); } catch (Exception e) when (e is SocketException or ObjectDisposedException) { }
    }

    async Task Answer(TcpClient client) {
        using (client)
            try {
                Stream stream = client.GetStream();
                if (certificate != null) {
                    var safe = new SslStream(stream);
                    await safe.AuthenticateAsServerAsync(certificate);
                    stream = safe;
                }
                var head = new StringBuilder();
                var one = new byte[1];
                // Reading byte by byte stops exactly at the empty line; a larger read could
                // swallow the start of the body.
                while (!head.ToString().EndsWith("\r\n\r\n", StringComparison.Ordinal)) {
                    if (await stream.ReadAsync(one) == 0) return;
                    head.Append((char)one[0]);
                }
                var lines = head.ToString().Split("\r\n", StringSplitOptions.RemoveEmptyEntries);
                // Names are found in any case, but each may come just once in a request, as
                // ToDictionary throws on a second.
                var headers = lines.Skip(1).Select(static l => l.Split(": ", 2))
                    .ToDictionary(static l => l[0], static l => l[1], StringComparer.OrdinalIgnoreCase);
                // Without a Content-Length the body is taken as empty.
                var body = new byte[int.Parse(headers.GetValueOrDefault("Content-Length", "0"))];
                await stream.ReadExactlyAsync(body);
                await handler(new(lines[0], headers, body), stream);
                await stream.FlushAsync();
            } catch (IOException) { } catch (System.Security.Authentication.AuthenticationException) { }
    }

    public void Dispose() => listener.Dispose();
}
