/*
 * The constructor starts listening, and Accept then gives each connection its own Serve task
 * without waiting for it, so several are served side by side. Serve answers one request after
 * another on its connection until the other side closes it. Dispose closes the listener, which
 * ends Accept.
 */
using System.Globalization;
using System.Net;
using System.Net.Sockets;
using System.Text;
using System.Text.RegularExpressions;

namespace Client.Showcase;

/// <summary>Serves one file on this computer, or several by name, range by range and not too fast, so that there is a speed to watch.</summary>
sealed partial class RangeServer : IDisposable {
    const int Block = 32768;

    /// <summary>
    /// Port 0 lets the system choose a free one, so Root holds the real port only after Start.
    /// </summary>
    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly Func<string, byte[]?> files;
    /// <summary>
    /// Must be above zero, as the pause between blocks divides by it.
    /// </summary>
    readonly int bytesPerSecond;

    public RangeServer(byte[] file, int bytesPerSecond) : this(_ => file, bytesPerSecond) { }

    /// <summary>The function gets the last part of an address.</summary>
    public RangeServer(Func<string, byte[]?> files, int bytesPerSecond) {
        this.files = files;
        this.bytesPerSecond = bytesPerSecond;
        listener.Start();
        _ = Accept();
    }

    public string Root => $"http://{listener.LocalEndpoint}";
    public string Address => Root + "/harbour.pack";

    public void Dispose() => listener.Dispose();

    /// <summary>
    /// In this mode $ stands only before \n, so the \r that ends each line of the head has to be
    /// matched too. Both ends must be given: "bytes=0-99" matches, "bytes=100-" gets the whole
    /// file.
    /// </summary>
    [GeneratedRegex(@"^Range: bytes=(\d+)-(\d+)\r$", RegexOptions.Multiline | RegexOptions.IgnoreCase)]
    private static partial Regex Range { get; }

    async Task Accept() {
        try {
            while (true) _ = Serve(await listener.AcceptTcpClientAsync());
        } catch (Exception e) when (e is SocketException or ObjectDisposedException) {
            // Closed: nobody asks any more.
        }
    }

    async Task Serve(TcpClient client) {
        using var owned = client;
        var stream = client.GetStream();
        var reader = new StreamReader(stream, Encoding.ASCII);
        try {
            while (true) {
                var head = new StringBuilder();
                while (await reader.ReadLineAsync() is { Length: > 0 } line) head.Append(line).Append("\r\n");
                if (head.Length == 0) return;
                string request = head.ToString();
                // "GET /a/b.pack HTTP/1.1" leaves "b.pack".
                if (files(request[..request.IndexOf(" HTTP", StringComparison.Ordinal)].Split('/')[^1]) is not { } file) {
                    await stream.WriteAsync("HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n"u8.ToArray());
                    continue;
                }
                var range = Range.Match(request);
                // Both ends are inclusive: 0-99 is 100 bytes, hence the + 1 in the lengths below.
                int from = range.Success ? Number(range.Groups[1]) : 0, to = range.Success ? Number(range.Groups[2]) : file.Length - 1;
                string status = range.Success ? "206 Partial Content" : "200 OK";
                await stream.WriteAsync(Encoding.ASCII.GetBytes(
                    $"HTTP/1.1 {status}\r\nContent-Length: {to + 1 - from}\r\nContent-Range: bytes {from}-{to}/{file.Length}\r\n\r\n"));
                for (int at = from; at <= to; at += Block) {
                    await stream.WriteAsync(file.AsMemory(at, Math.Min(Block, to + 1 - at)));
                    // At 1,000,000 bytes per second a block is followed by 32 ms of rest. A
                    // shorter last block waits as long.
                    await Task.Delay(1000 * Block / bytesPerSecond);
                }
            }
        } catch (IOException) {
            // The other side has hung up.
        }
    }

    static int Number(Group group) => int.Parse(group.ValueSpan, CultureInfo.InvariantCulture);
}
