/*
 * Runs the downloader against small local HTTP servers that play whole, partial, failed and
 * replaced files. A test may plant a leftover in the cache folder, starts Downloader.Download as a
 * coroutine on the runner made in the constructor, and runs frames until the callbacks have come.
 * A callback gets a path on success, or a null path and an error, with the id that was passed in.
 * The last test goes through the events of ZkSDKDownload instead, where the path from the first
 * answer feeds the request for a hash.
 */
using System.Text;
using Engine;
using Engine.Scenes;
using Engine.Tests;
using Zk;

namespace Client.Tests.Sdk;

/// <summary>Files that the platform's services fetch, also after an interruption.</summary>
public sealed class DownloadTests : EngineTest {
    const string Whole = "hello world";

    /// <summary>
    /// Downloads are coroutines, so a runner must exist before any test body begins.
    /// </summary>
    public DownloadTests() => CoroutineRunner.EnsureInitialized(new SceneObject("Services"));

    static TestServer Server(bool knowsRanges) => new(async (question, to) => {
        // Takes the number out of an open range: "bytes=5-" gives 5. It reads the header without a
        // check, so the downloader has to send a range even when it starts from nothing.
        int from = int.Parse(question.Headers["Range"]["bytes=".Length..^1]);
        // With 11 bytes in the whole file, a start at 5 gives "bytes 5-10/11" and the 6 bytes "
        // world". A start at 11 or beyond gives 416 with the full size, from which the client can
        // tell a finished file (11) from one that is too long (24).
        string answer = question.Line.Contains("missing") ? "404 Missing\r\nContent-Length: 0\r\n\r\n"
            : !knowsRanges ? $"200 OK\r\nContent-Length: {Whole.Length}\r\n\r\n{Whole}"
            : from >= Whole.Length ? $"416 Range\r\nContent-Range: bytes */{Whole.Length}\r\nContent-Length: 0\r\n\r\n"
            : $"206 Part\r\nContent-Range: bytes {from}-{Whole.Length - 1}/{Whole.Length}\r\nContent-Length: {Whole.Length - from}\r\n\r\n{Whole[from..]}";
        await to.WriteAsync(Encoding.ASCII.GetBytes("HTTP/1.1 " + answer));
    });

    [Theory]
    [InlineData("", true, true)]
    [InlineData("hello", true, true)]
    [InlineData("hello", false, true)]                  // the server sends everything again
    [InlineData("other", true, false)]
    [InlineData(Whole, true, true)]
    [InlineData(Whole + " of yesterday", true, true)]
    public void What_is_missing_is_fetched(string there, bool knowsRanges, bool useCache) {
        // The row with "other" has as many bytes as "hello" but is asked for without the cache.
        // Were the leftover continued, the file would read "other world".
        using var server = Server(knowsRanges);
        string url = $"http://{server.Address}/file", folder = Folders.Persistent + "/DownLoadCache";
        Directory.CreateDirectory(folder);
        // The cache names a file by the MD5 of its URL, so this leftover is what an interrupted
        // download of the same URL would have left.
        if (there.Length > 0) File.WriteAllText($"{folder}/{CryptoUtil.GetMD5(url)}", there);
        var ends = new List<(string? Path, string? Error, string Id)>();
        foreach (string address in (string[])[$"http://{server.Address}/missing", "nowhere", "", url])
            CoroutineRunner.Instance!.RunCoroutine(Downloader.Download(address, address, useCache, null, (path, error, id) => ends.Add((path, error, id))));
        // Starts while the first download of this URL is under way. It must end with an error, as
        // two writers would spoil one file, and its own id keeps it apart from the first.
        CoroutineRunner.Instance!.RunCoroutine(Downloader.Download(url, "the same once more", useCache, null, (path, error, id) =>
            ends.Add((path, error, id))));
        Assert.True(App.RunUntil(() => ends.Count == 5));
        // The four failures are the 404, the address that is no URL, the empty one and the second
        // request for the same file.
        Assert.Equal(4, ends.Count(static end => end.Path == null && end.Error != null));
        Assert.Equal(Whole, File.ReadAllText(ends.Single(end => end.Id == url).Path!));
    }

    [Fact]
    public void A_failure_can_be_followed_by_another_try_at_once_and_a_file_may_be_empty() {
        int asked = 0;
        // The first request gets 503, later ones a 416 with a total of 0. Zero bytes held of zero
        // is a complete file, so this 416 has to count as success.
        using var server = new TestServer(async (_, to) => await to.WriteAsync(Encoding.ASCII.GetBytes("HTTP/1.1 "
            + (++asked == 1 ? "503 Busy\r\n" : "416 Range\r\nContent-Range: bytes */0\r\n") + "Content-Length: 0\r\n\r\n")));
        string? file = null;
        Fetch();
        Assert.True(App.RunUntil(() => file != null));
        Assert.Equal("", File.ReadAllText(file!));

        // The new try begins inside the callback of the failed one. The downloader must have let
        // go of the URL before it calls back, or the try would be turned away as a second download
        // of the same file.
        void Fetch() => CoroutineRunner.Instance!.RunCoroutine(Downloader.Download($"http://{server.Address}/file", "1", true, null, (path, _, _) => {
            if (path == null) Fetch(); else file = path;
        }));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]                                 // the server doesn't say which version it has
    public void A_pack_that_was_replaced_comes_whole(bool isMarked) {
        string pack = "of yesterday";
        using var server = new TestServer(async (question, to) => {
            // Made of length and first letter: "of yesterday" has the tag "12o", the two later
            // packs "25a" and "25A".
            string tag = $"\"{pack.Length}{pack[0]}\"";
            // A request without If-Range counts as matching, so its range is honoured. With the
            // tag of an older pack the range is dropped and the whole new pack is sent.
            int from = question.Headers.GetValueOrDefault("If-Range", tag) == tag ? int.Parse(question.Headers["Range"]["bytes=".Length..^1]) : 0;
            string head = from == 0 ? "200 OK" : from < pack.Length ? $"206 Part\r\nContent-Range: bytes {from}-{pack.Length - 1}/{pack.Length}"
                : $"416 Range\r\nContent-Range: bytes */{pack.Length}";
            string body = from < pack.Length ? pack[from..] : "";
            if (isMarked) head += $"\r\nETag: {tag}";
            await to.WriteAsync(Encoding.ASCII.GetBytes($"HTTP/1.1 {head}\r\nContent-Length: {body.Length}\r\n\r\n{body}"));
        });
        foreach (string next in (string[])[pack, pack, "and a longer one of today", "AND A LONGER ONE OF TODAY"]) {
            pack = next;
            string? file = null;
            CoroutineRunner.Instance!.RunCoroutine(Downloader.Download($"http://{server.Address}/pack", "1", true, null, (path, _, _) => file = path));
            // A failed download leaves file null, so the wait would run out; success at the first
            // try is required.
            Assert.True(App.RunUntil(() => file != null));
            Assert.Equal(next, File.ReadAllText(file!));
        }
    }

    [Fact]
    public void The_game_hears_of_every_step() {
        using var server = Server(true);
        ZkSDKBaseRet? file = null, sum = null;
        ZkSDKDownload.DownloadRetEvent += result => file = result;
        ZkSDKDownload.GetFileHashRetEvent += result => sum = result;
        ZkSDKDownload.Download($"http://{server.Address}/file", "7");
        Assert.True(App.RunUntil(() => file != null));
        // The answer's data is JSON text, and the path in it is the one under which the file was
        // stored.
        ZkSDKDownload.GetFileSha1(SdkJson.ReadTexts(file!.data!)["filePath"]!, "7");
        Assert.True(App.RunUntil(() => sum != null));
        // This is the SHA-1 of "hello world" in small hex letters, so it proves the content of the
        // file too.
        Assert.Equal((0, "2aae6c35c94fcfb415dbe95f408b9ce91ee846ed"), (sum!.code, SdkJson.ReadTexts(sum.data!)["sha1"]));
    }
}
