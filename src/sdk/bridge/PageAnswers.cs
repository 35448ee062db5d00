using System.Net;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;
using Client.Base;

namespace Zk;

/// <summary>
/// Hears what a page in the system's browser tells. The page is given an address of this machine with a secret in it, so no other page can
/// speak for it. It is gone when the same page is opened anew.
/// </summary>
sealed class PageAnswers : IDisposable {
    const int LongestHead = 64 << 10;

    static readonly TimeSpan patience = TimeSpan.FromSeconds(5);
    static readonly Dictionary<string, PageAnswers> current = [];

    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly string path = "/" + CryptoUtil.RandomBase64Url(16);
    readonly string words = WebUtility.HtmlEncode(StartWords.Find("TOWN_GO_BACK")!);
    readonly Action<string, string> heard;

    PageAnswers(Action<string, string> heard) {
        this.heard = heard;
        listener.Start();
        _ = Task.Run(Accept);
    }

    string Address => $"http://127.0.0.1:{((IPEndPoint)listener.LocalEndpoint).Port}{path}";

    /// <summary>The page's address with the one to which it answers. The action gets the name of each message and its data, on any thread.</summary>
    public static string Expect(string page, Action<string, string> heard) {
        var answers = new PageAnswers(heard);
        lock (current) {
            if (current.Remove(PlaceOf(page), out var before)) before.Dispose();
            current.Add(PlaceOf(page), answers);
        }
        return $"{page}{(page.Contains('?') ? '&' : '?')}answer={Uri.EscapeDataString(answers.Address)}";
    }

    /// <summary>Which page it is, whatever it is told.</summary>
    public static string PlaceOf(string page) => page.Split('?')[0];

    public void Dispose() => listener.Dispose();

    async Task Accept() {
        try { while (true) _ = Answer(await listener.AcceptTcpClientAsync()); } catch (Exception e) when (e is SocketException or ObjectDisposedException) { }
    }

    async Task Answer(TcpClient client) {
        using (client)
        using (var limit = new CancellationTokenSource(patience))
            try {
                var stream = client.GetStream();
                var message = Read(await ReadHead(stream, limit.Token));
                byte[] body = Encoding.UTF8.GetBytes(message == null ? "" : $"<!DOCTYPE html><meta charset=utf-8><title>{words}</title>"
                    + $"<body style=\"font:24px sans-serif;background:#1C2333;color:#F4EFE6;text-align:center;padding-top:20vh\">{words}");
                byte[] head = Encoding.ASCII.GetBytes($"HTTP/1.1 {(message == null ? "404 Missing" : "200 OK")}\r\n"
                    + $"Content-Type: text/html\r\nReferrer-Policy: no-referrer\r\nContent-Length: {body.Length}\r\nConnection: close\r\n\r\n");
                await stream.WriteAsync((byte[])[.. head, .. body], limit.Token);
                if (message is { } told) heard(told.Name, told.Data);
            } catch (Exception e) when (e is IOException or OperationCanceledException or SocketException) { }         // whoever called has gone
    }

    // Browsers send all that is needed in the first line.
    static async Task<string> ReadHead(NetworkStream stream, CancellationToken cancelled) {
        var (head, piece) = (new StringBuilder(), new byte[4096]);
        while (head.Length < LongestHead && !head.ToString().Contains("\r\n\r\n")) {
            int count = await stream.ReadAsync(piece, cancelled);
            if (count == 0) break;
            head.Append(Encoding.ASCII.GetString(piece, 0, count));
        }
        return head.ToString();
    }

    (string Name, string Data)? Read(string head) {
        string[] target = head.Split(' ', 3) is [_, var wanted, _] ? wanted.Split('?', 2) : [];
        if (target.Length != 2 || !CryptographicOperations.FixedTimeEquals(Encoding.ASCII.GetBytes(target[0]), Encoding.ASCII.GetBytes(path))) return null;
        var fields = target[1].Split('&').Select(static field => field.Split('=', 2))
            .Where(static pair => pair.Length == 2)
            .ToLookup(static pair => pair[0], static pair => Uri.UnescapeDataString(pair[1]));
        return fields["funcName"].FirstOrDefault() is { Length: > 0 } name ? (name, fields["data"].FirstOrDefault() ?? "") : null;
    }
}
