using System.Net;
using System.Net.Http.Headers;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using Client.Content;
using Engine;
using Kit;
using Microsoft.AspNetCore.Http;
using Microsoft.AspNetCore.Http.Features;

namespace Delivery;

/// <summary>Serves the files of a folder: whole, a range, or several ranges in one answer with a part for each.</summary>
sealed class DeliveryServer : IDisposable {
    const string Boundary = "THIS_IS_A_PART";
    const int Block = 1 << 14;                         // many may be slow to take theirs
    const int MostRanges = 100;                        // games ask for ten

    readonly WebServer web;
    readonly string folder;
    readonly Rounds pieces = new();
    readonly CancellationTokenSource end = new();
    int answered, faulty;
    long sent;
    volatile DeliveryFault fault;

    /// <summary>With port 0 it takes one that is free. With a certificate it speaks over TLS only.</summary>
    public DeliveryServer(string folder, int port = 0, IPAddress? listeners = null, X509Certificate2? certificate = null) {
        this.folder = Path.GetFullPath(folder) + Path.DirectorySeparatorChar;
        web = new(listeners ?? IPAddress.Loopback, port, Answer, certificate);
    }

    public string Address => web.Address;

    /// <summary>How fast each answer comes, in bytes a second; 0 for as fast as it can.</summary>
    public int Speed { get; init; }

    /// <summary>Requests so far.</summary>
    public int Answered => Volatile.Read(ref answered);

    /// <summary>Bytes of files so far.</summary>
    public long Sent => Interlocked.Read(ref sent);

    /// <summary>Hears of each file that is asked for, before it comes; any thread.</summary>
    public event Action<string>? Asked;

    /// <summary>Hears of each request and what came of it, which the client may know earlier; any thread.</summary>
    public event Action<string>? Served;

    /// <summary>The next so many requests go wrong in this way.</summary>
    public void Misbehave(DeliveryFault how, int requests = int.MaxValue) {
        fault = how;
        Volatile.Write(ref faulty, requests);
    }

    public void Dispose() {
        end.Cancel();                                   // those that are kept waiting
        web.Dispose();
    }

    async Task Answer(HttpContext context) {
        var (request, response) = (context.Request, context.Response);
        Interlocked.Increment(ref answered);            // before the client has its answer, so that nobody counts too few
        var wrong = Interlocked.Decrement(ref faulty) >= 0 ? fault : DeliveryFault.None;
        string name = request.Path.Value!.TrimStart('/');
        Asked.Tell(name);
        using var gone = CancellationTokenSource.CreateLinkedTokenSource(context.RequestAborted, end.Token);
        try {
            string path = Path.GetFullPath(Path.Combine(folder, name));
            string? feed = null;
            if (request.Headers[AndroidQaCdnUpdates.BaseHeader] is [{ Length: 64 } content] && content.All(char.IsAsciiHexDigit)
                && DeliveryTree.NothingNew(name, content) is { } nothingNew) {
                if (DeliveryTree.FeedOf(path, content) is { } published) path = published;
                else feed = nothingNew;
            }
            if (wrong == DeliveryFault.Silence) await Task.Delay(Timeout.Infinite, gone.Token);
            if (wrong == DeliveryFault.None && feed != null) await response.WriteAsync(feed, gone.Token);
            else if (wrong != DeliveryFault.NotFound && path.StartsWith(folder, StringComparison.Ordinal) && File.Exists(path)
                && !path.EndsWith(".pem", StringComparison.OrdinalIgnoreCase))         // keys, wherever somebody has put them
                await Send(path, request.Headers.Range, response, wrong, gone.Token);
            else response.StatusCode = StatusCodes.Status404NotFound;
            Say($"{DeliveryTree.MeaningOf(name)}: {response.StatusCode} {name} {request.Headers.Range}".TrimEnd());
        } catch (Exception e) when (gone.IsCancellationRequested || response.HasStarted) {
            Say($"{name}: {e.Message}");                // the client went away
            if (response.HasStarted) context.Abort();
        } catch (Exception e) {                         // a file that is damaged, or that this server may not read
            response.StatusCode = StatusCodes.Status500InternalServerError;
            Say($"{response.StatusCode} {name}: {e.Message}");
        }

        void Say(string what) => Served.Tell($"{WebServer.Plain(context.Connection.RemoteIpAddress!)} {what}");
    }

    async Task Send(string path, string? wanted, HttpResponse response, DeliveryFault wrong, CancellationToken gone) {
        IPAddress from = response.HttpContext.Connection.RemoteIpAddress!;
        using var file = File.OpenRead(path);
        var ranges = wrong == DeliveryFault.WholeFile || wanted == null ? [] : Parse(wanted, file.Length);
        if (ranges == null) {
            response.StatusCode = StatusCodes.Status416RangeNotSatisfiable;
            return;
        }
        if (wrong == DeliveryFault.WrongRange) ranges = ranges.ConvertAll(static range => (range.From + 1, range.To + 1));
        var body = new Body(response, wrong, gone);
        if (ranges.Count > 1) {
            var heads = ranges.ConvertAll(range => Encoding.ASCII.GetBytes(
                $"\r\n--{Boundary}\r\nContent-Type: application/octet-stream\r\n" +
                $"Content-Range: bytes {range.From}-{range.To}/{file.Length}\r\n\r\n"));
            byte[] last = Encoding.ASCII.GetBytes($"\r\n--{Boundary}--\r\n");
            response.StatusCode = StatusCodes.Status206PartialContent;
            response.ContentType = $"multipart/byteranges; boundary={Boundary}";
            body.Begin(heads.Sum(static head => head.Length) + ranges.Sum(static range => range.To - range.From + 1) + last.Length);
            for (int i = 0; i < ranges.Count; i++) {
                await body.Write(heads[i], false);
                await Copy(file, ranges[i], body, from, gone);
            }
            await body.Write(last, false);
        } else {
            var range = ranges is [var only] ? only : (From: 0, To: file.Length - 1);
            if (ranges.Count == 1) {
                response.StatusCode = StatusCodes.Status206PartialContent;
                response.Headers.ContentRange = $"bytes {range.From}-{range.To}/{file.Length}";
            }
            body.Begin(range.To - range.From + 1);
            await Copy(file, range, body, from, gone);
        }
        if (wrong == DeliveryFault.Endless) while (true) await body.Write(new byte[Block], true);
    }

    // None when there is nothing to send, or the same twice: no answer is longer than its file.
    static List<(long From, long To)>? Parse(string wanted, long length) {
        if (!RangeHeaderValue.TryParse(wanted, out var all) || all.Ranges.Count > MostRanges) return null;
        var ranges = new List<(long, long)>();
        foreach (var range in all.Ranges) {
            if (range.From is not { } from || from >= length) return null;
            ranges.Add((from, Math.Min(range.To ?? length - 1, length - 1)));
        }
        long end = -1;
        foreach (var (from, to) in ranges.Order()) {
            if (from <= end) return null;
            end = to;
        }
        return ranges;
    }

    /// <summary>Each block has its turn. Else many who are as fast as the machine, or have gone without a word, would have all of its threads.</summary>
    async Task Copy(FileStream file, (long From, long To) range, Body body, IPAddress from, CancellationToken gone) {
        byte[] buffer = new byte[Block];
        for (long left = range.To - range.From + 1; left > 0;) {
            await pieces.Turn(from);
            gone.ThrowIfCancellationRequested();
            int count = RandomAccess.Read(file.SafeFileHandle, buffer.AsSpan(0, (int)Math.Min(left, buffer.Length)), range.To + 1 - left);
            if (count == 0) return;
            await body.Write(buffer.AsMemory(0, count), true);
            Interlocked.Add(ref sent, count);
            if (Speed > 0) await Task.Delay((int)(1000L * count / Speed), gone);
            left -= count;
        }
    }

    /// <summary>What goes out, with the fault that it is to have.</summary>
    sealed class Body(HttpResponse response, DeliveryFault wrong, CancellationToken gone) {
        long half = long.MaxValue, written;

        public void Begin(long length) {
            if (wrong != DeliveryFault.Endless) response.ContentLength = length;
            if (wrong is DeliveryFault.ShortBody or DeliveryFault.SilentBody or DeliveryFault.Trickle) half = length / 2;
        }

        public async Task Write(ReadOnlyMemory<byte> data, bool isContent) {
            if (written + data.Length > half) {
                await response.Body.WriteAsync(data[..(int)(half - written)], gone);
                await response.Body.FlushAsync(gone);
                while (wrong == DeliveryFault.Trickle) {
                    await Task.Delay(100, gone);
                    await response.Body.WriteAsync(data[..1], gone);
                    await response.Body.FlushAsync(gone);
                }
                if (wrong == DeliveryFault.SilentBody) await Task.Delay(Timeout.Infinite, gone);
                await Task.Delay(100, gone);            // or what was sent wouldn't arrive either
                response.HttpContext.Features.Get<IHttpRequestLifetimeFeature>()!.Abort();
                throw new IOException("the rest is kept back");
            }
            if (wrong == DeliveryFault.WrongBytes && isContent) {
                byte[] other = data.ToArray();
                other[0] ^= 1;
                data = other;
            }
            // Among many connections that end together, the writer knows it first.
            if ((await response.BodyWriter.WriteAsync(data, gone)).IsCompleted) throw new IOException("the client has gone");
            written += data.Length;
        }
    }
}
