/*
 * Checks the delivery server, its log and the feeds of its tree from outside, by what a client or
 * an operator gets to see. The tests of files and feeds each fill a temporary folder, start a
 * server on it and ask over real HTTP; the log is given a writer that can be told to refuse.
 * Servers are declared inside the try blocks, so they are disposed before the finally deletes the
 * folder they read from.
 */
using System.Net;
using System.Text.Json.Nodes;
using Client.Content;
using Delivery;

namespace Kit.Tests;

/// <summary>What an operator meets on the first day, and on the day when the disk is full.</summary>
public sealed class ServerTests {
    [Fact]
    public void A_place_that_cannot_be_had_is_told_with_its_port() {
        // No port is given here, so the one in use has to be read from Address. It stays taken
        // while this server lives, which the first of the two places below relies on.
        using var first = new DeliveryServer(Path.GetTempPath());
        int port = new Uri(first.Address).Port;
        foreach (IPAddress place in new[] { IPAddress.Loopback, IPAddress.Parse("192.0.2.1") })          // taken, and another machine's
            Assert.StartsWith($"Port {port} cannot be used: ",
                Assert.Throws<IOException>(() => new DeliveryServer(Path.GetTempPath(), port, place).Dispose()).Message);
    }

    /// <summary>Nobody gets more than a file has, and what can't be answered is told with its reason.</summary>
    [Fact]
    public async Task Strange_requests_cost_nothing_and_files_that_can_not_be_read_are_told() {
        string folder = Directory.CreateTempSubdirectory("offers").FullName, file = folder + "/p-0001.pkg";
        try {
            // The length decides the cases below: with 1000 bytes each single range lies within
            // the file, so a refusal comes from how ranges are combined.
            File.WriteAllBytes(file, new byte[1000]);
            using var server = new DeliveryServer(folder);
            var told = new System.Collections.Concurrent.ConcurrentQueue<string>();
            server.Served += told.Enqueue;
            using var client = new HttpClient();
            // Two separate ranges are answered in either order. "0-9,9-12" shares byte 9 and is
            // refused. "0-" a thousand times would ask for 1,000,000 bytes of 1000. The last case
            // runs from 0-0 to 998-998: nothing overlaps and it is only 500 bytes, so it is the
            // number of ranges that is refused.
            foreach (var (range, status) in new[] {
                ("0-9,20-29", HttpStatusCode.PartialContent), ("20-29,0-9", HttpStatusCode.PartialContent), ("0-9,9-12", HttpStatusCode.RequestedRangeNotSatisfiable),
                (string.Join(',', Enumerable.Repeat("0-", 1000)), HttpStatusCode.RequestedRangeNotSatisfiable),
                (string.Join(',', Enumerable.Range(0, 500).Select(static i => $"{2 * i}-{2 * i}")), HttpStatusCode.RequestedRangeNotSatisfiable)
            }) Assert.Equal(status, await Ask(range));
            // FileShare.None makes another open fail, even within the same process. The line about
            // it must be queued by the time Ask has read the answer, since told is looked at right
            // after.
            using (File.Open(file, FileMode.Open, FileAccess.ReadWrite, FileShare.None)) Assert.Equal(HttpStatusCode.InternalServerError, await Ask("0-9"));
            Assert.Contains("500 p-0001.pkg: The process cannot access the file", told.Last());

            async Task<HttpStatusCode> Ask(string range) {
                using var asked = new HttpRequestMessage(HttpMethod.Get, server.Address + "/p-0001.pkg");
                // The header goes out as written, without the client's own parser judging these
                // odd values first.
                asked.Headers.TryAddWithoutValidation("Range", "bytes=" + range);
                using var answer = await client.SendAsync(asked);
                await answer.Content.ReadAsByteArrayAsync();
                return answer.StatusCode;
            }
        } finally { Directory.Delete(folder, true); }
    }

    [Fact]
    public void A_log_that_takes_nothing_for_a_while_says_so_later() {
        var disk = new Disk();
        var log = new ServerLog(disk);
        log.WriteLine("one");
        disk.IsFull = true;
        log.WriteLine("two");
        log.WriteLine("three");
        disk.IsFull = false;
        log.WriteLine("four");
        log.WriteLine("five");
        // "two" and "three" throw in Disk and are counted. "four" is the first line that can be
        // written, so the notice goes before it, and "five" has none, which shows that the count
        // starts again.
        Assert.Equal(["one", "(2 lines are missing here, since nothing could be written)", "four", "five"],
            disk.ToString().Split(disk.NewLine, StringSplitOptions.RemoveEmptyEntries));
    }

    /// <summary>Who installs a newer release has it all, and those who have the older one go on with patches for that.</summary>
    [Fact]
    public async Task Games_of_several_releases_each_hear_of_their_own_patches() {
        string folder = Directory.CreateTempSubdirectory("offers").FullName, older = new('a', 64), newer = new('b', 64), strange = new('c', 64);
        try {
            var tree = new DeliveryTree(folder);
            // Each feed is written for the digest of one game. The second call must leave the
            // first feed in place, or games with the older content would be told 1.1.2.
            tree.WriteFeed("1.1.1", older);
            tree.WriteFeed("1.1.2", newer);
            using var server = new DeliveryServer(folder);
            string feed = AndroidQaCdnUpdates.FeedOf(AndroidQaCdnUpdates.FolderOf("na"), "na");
            using var client = new HttpClient();
            // The digest in the header chooses the answer. One that no feed was written for gets
            // 1.1.0 with updates turned off, and not an error.
            foreach (var (content, version) in new[] { (older, "1.1.1"), (newer, "1.1.2"), (strange, "1.1.0") }) {
                using var asked = new HttpRequestMessage(HttpMethod.Get, $"{server.Address}/{feed}") {
                    Headers = { { AndroidQaCdnUpdates.BaseHeader, content } }
                };
                using var answer = await client.SendAsync(asked);
                var config = JsonNode.Parse(await answer.Content.ReadAsStringAsync())!["data"]!["client_config"]!;
                Assert.Equal((version, content != strange), ((string?)config["latest_version"], (bool)config["enable_update"]!));
            }
        } finally { Directory.Delete(folder, true); }
    }

    sealed class Disk : StringWriter {
        public bool IsFull;

        /// <summary>
        /// It throws before the base is called, so a refused line leaves no part of itself in the
        /// text.
        /// </summary>
        public override void WriteLine(string? value) {
            if (IsFull) throw new IOException("No space left on device");
            base.WriteLine(value);
        }
    }
}
