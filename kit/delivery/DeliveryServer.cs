using System.Net;
using System.Net.Http.Headers;

namespace Delivery;

/// <summary>Serves the files of a folder to this machine, whole or in ranges.</summary>
sealed class DeliveryServer : IDisposable {
    readonly HttpListener listener = new();
    readonly string folder;
    int answered;

    public DeliveryServer(string folder, int port) {
        this.folder = Path.GetFullPath(folder) + Path.DirectorySeparatorChar;
        Address = $"http://127.0.0.1:{port}";
        listener.Prefixes.Add(Address + "/");
        listener.Start();
        _ = Task.Run(Serve);
    }

    public string Address { get; }

    /// <summary>Requests so far.</summary>
    public int Answered => Volatile.Read(ref answered);

    /// <summary>Hears of each request and what came of it; any thread.</summary>
    public event Action<string>? Served;

    public void Dispose() => listener.Close();

    async Task Serve() {
        while (listener.IsListening)
            try { _ = Answer(await listener.GetContextAsync()); } catch (Exception e) when (e is HttpListenerException or ObjectDisposedException) { return; }       // closed
    }

    async Task Answer(HttpListenerContext context) {
        var (request, response) = (context.Request, context.Response);
        Interlocked.Increment(ref answered);            // before the client has its answer, so that nobody counts too few
        try {
            string name = Uri.UnescapeDataString(request.Url!.AbsolutePath.TrimStart('/')), path = Path.GetFullPath(Path.Combine(folder, name));
            if (path.StartsWith(folder, StringComparison.Ordinal) && File.Exists(path)) await Send(path, request.Headers["Range"], response);
            else response.StatusCode = 404;
            Served?.Invoke($"{response.StatusCode} {name} {request.Headers["Range"]}");
            response.Close();
        } catch (Exception e) when (e is HttpListenerException or IOException or ObjectDisposedException) { Served?.Invoke($"{request.Url}: {e.Message}"); }      // the client went away
    }

    static async Task Send(string path, string? wanted, HttpListenerResponse response) {
        using var file = File.OpenRead(path);
        long from = 0, to = file.Length - 1;
        if (wanted != null) {
            if (!RangeHeaderValue.TryParse(wanted, out var ranges) || ranges.Ranges.Count != 1 || ranges.Ranges.First() is not { From: { } first } range || first >= file.Length) {
                response.StatusCode = 416;
                return;
            }
            (from, to) = (first, Math.Min(range.To ?? to, to));
            response.StatusCode = 206;
            response.Headers["Content-Range"] = $"bytes {from}-{to}/{file.Length}";
        }
        response.ContentLength64 = to - from + 1;
        file.Position = from;
        var buffer = new byte[1 << 16];
        for (long left = to - from + 1; left > 0;) {
            int count = await file.ReadAsync(buffer.AsMemory(0, (int)Math.Min(left, buffer.Length)));
            if (count == 0) return;
            await response.OutputStream.WriteAsync(buffer.AsMemory(0, count));
            left -= count;
        }
    }
}
