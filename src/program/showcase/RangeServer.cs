using System.Globalization;
using System.Net;
using System.Net.Sockets;
using System.Text;
using System.Text.RegularExpressions;

namespace Client.Showcase;

/// <summary>Serves one file on this computer, range by range and not too fast, so that there is a speed to watch.</summary>
sealed partial class RangeServer : IDisposable {
    const int Block = 32768;

    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly byte[] file;
    readonly int bytesPerSecond;

    public RangeServer(byte[] file, int bytesPerSecond) {
        this.file = file;
        this.bytesPerSecond = bytesPerSecond;
        listener.Start();
        _ = Accept();
    }

    public string Address => $"http://{listener.LocalEndpoint}/harbour.pack";

    public void Dispose() => listener.Dispose();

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
                var range = Range.Match(head.ToString());
                int from = range.Success ? Number(range.Groups[1]) : 0, to = range.Success ? Number(range.Groups[2]) : file.Length - 1;
                string status = range.Success ? "206 Partial Content" : "200 OK";
                await stream.WriteAsync(Encoding.ASCII.GetBytes(
                    $"HTTP/1.1 {status}\r\nContent-Length: {to + 1 - from}\r\nContent-Range: bytes {from}-{to}/{file.Length}\r\n\r\n"));
                for (int at = from; at <= to; at += Block) {
                    await stream.WriteAsync(file.AsMemory(at, Math.Min(Block, to + 1 - at)));
                    await Task.Delay(1000 * Block / bytesPerSecond);
                }
            }
        } catch (IOException) {
            // The other side has hung up.
        }
    }

    static int Number(Group group) => int.Parse(group.ValueSpan, CultureInfo.InvariantCulture);
}
