/*
 * Fetches a file or a byte range over HTTP and writes it to a path, going on to the next server
 * when one fails or is slow to answer. The outer Save picks the server and sets the time limit.
 * The inner one asks, lifts the limit once an answer is there, and checks the status and, for a
 * range, the byte count.
 */
using System.Net;
using System.Net.Http.Headers;
using ZkAsset;

namespace Client.Content;

/// <summary>The delivery network, whose servers are <see cref="LauncherConfig.ContentServers"/>. They are asked one after the other.</summary>
static class PatchServer {
    const int Block = 1 << 16, Patience = 5000;         // milliseconds until a server begins to answer, while there is another one

    static string[] Addresses => LauncherConfig.ContentServers.Split(' ', StringSplitOptions.RemoveEmptyEntries);

    public static bool IsSet => Addresses.Length > 0;

    /// <summary>Saves a whole file, or a range of it, and throws when that doesn't come.</summary>
    public static async Task Save(string name, string path, long offset, long length, CancellationToken cancel) {
        if (!IsSet) throw new IOException("no content server is set");
        if (length == 0) {                              // no range means nothing
            Directory.CreateDirectory(Path.GetDirectoryName(path)!);
            File.Create(path).Dispose();
            return;
        }
        // Both ends of a range count: offset 100 and length 50 give bytes 100 to 149. A negative
        // length asks for the whole file.
        var range = length < 0 ? null : new RangeHeaderValue(offset, offset + length - 1);
        // Each part is escaped by itself so that the slashes stay: "a b/c" becomes "a%20b/c".
        string place = string.Join('/', name.Split('/').Select(Uri.EscapeDataString));
        string[] addresses = Addresses;
        for (int i = 0; ; i++)
            try {
                using var turn = CancellationTokenSource.CreateLinkedTokenSource(cancel);
                if (i + 1 < addresses.Length) turn.CancelAfter(Patience);
                await Save($"{addresses[i].TrimEnd('/')}/{place}", name, path, range, length, turn).ConfigureAwait(false);
                return;
            } catch (Exception e) when ((e is IOException or HttpRequestException or OperationCanceledException)
                && i + 1 < addresses.Length && !cancel.IsCancellationRequested && !FileFault.IsDiskFullError(e)) {
                // Reached only while another server is left. A cancel by the caller or a full disk
                // goes straight up, since another server can't help there.
                AssetLogger.ReleaseLogWarning($"{addresses[i]}: {e.Message}");
            }
    }

    static async Task Save(string address, string name, string path, RangeHeaderValue? range, long length, CancellationTokenSource turn) {
        var cancel = turn.Token;
        using var answer = await MultiCdnGateRouter.SharedInstance.ReqDataAsync(address, range, cancel).ConfigureAwait(false);
        // Switches off the time limit, so that a long body isn't cut off; the caller's cancel
        // still comes through the linked token.
        turn.CancelAfter(Timeout.Infinite);
        // A server that ignores the range answers 200 with the whole file, which must not be saved
        // as the piece.
        if (answer.StatusCode != (range == null ? HttpStatusCode.OK : HttpStatusCode.PartialContent))
            throw new IOException($"{name}: the server answered {(int)answer.StatusCode}");
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        using var from = await answer.Content.ReadAsStreamAsync(cancel).ConfigureAwait(false);
        // Empties what an earlier server may have left, so that each try writes from the first
        // byte.
        using var to = File.Create(path);
        var buffer = new byte[Block];
        long got = 0;
        while (await from.ReadAsync(buffer, cancel).ConfigureAwait(false) is > 0 and int count) {
            if (length >= 0 && got + count > length) throw new IOException($"{name}: more came than was asked for");
            await to.WriteAsync(buffer.AsMemory(0, count), cancel).ConfigureAwait(false);
            got += count;
        }
        if (length >= 0 && got != length) throw new IOException($"{name}: {got} of {length} bytes came");
    }
}
