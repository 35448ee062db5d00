/*
 * Runs a town behind a gate in the test's own process and speaks to it over TCP as a guest's game
 * would. Enter brings a player in, Call sends a method call without waiting for an answer, and
 * HearUntil reads until a word turns up, so a test has to wait for some sign before it checks.
 * xUnit makes a new object for each test, so each has its own town, gate and accounts.
 */
using System.Buffers;
using System.Net;
using System.Net.Sockets;
using System.Text;
using Bay;
using Gate;
using Kestrix.Common;
using Kestrix.Protocol;
using Kestrix.Tests.Runtime;
using MessagePack;

namespace Kestrix.Tests.Gate;

/// <summary>A town whose guests want more than there is for each of them, and whoever runs it.</summary>
public sealed class TownLimitTests : IDisposable {
    readonly HostedGame town = new(Town.Of("fisher 0 0 0 0 0"), "", new LogCapture(), static _ => { });
    readonly GateServer gate;

    /// <summary>
    /// Port 0 lets the system choose a free one, which Enter reads from the gate. GetRandomFileName
    /// only makes up a name and creates no folder; the console test relies on a list that can't be
    /// written.
    /// </summary>
    public TownLimitTests() => gate = new(0, new BadNetwork(), new Traffic(TextWriter.Null)) {
        Game = town, Accounts = new() { Bans = new(Path.Combine(Path.GetTempPath(), Path.GetRandomFileName(), "banned")) }
    };

    public void Dispose() {
        gate.Dispose();
        town.Dispose();
    }

    /// <summary>Comes in, and is told what the town tells her first.</summary>
    async Task<NetworkStream> Enter(string player) {
        TcpClient tcp = await CrowdRogue.Connect($"127.0.0.1:{gate.Port}", default, new([127, 0, 0, 66]));
        var request = new ConnectServerReq { Type = ConnectServerReq.ReqType.NewConnection, Token = ByteString.CopyFrom(LoginTickets.Issue(player)) };
        await CrowdRogue.Say(tcp.GetStream(), "connectServer", request, default);
        // Whoever gets the line can call at once, as she has arrived by then. Disposing the stream
        // closes the connection too.
        await HearUntil(tcp.GetStream(), nameof(GuestOnClient.Arrive));
        return tcp.GetStream();
    }

    /// <summary>Gives all that the town has told her before that.</summary>
    static async Task<string> HearUntil(NetworkStream line, string word) {
        var heard = new StringBuilder();
        byte[] block = new byte[4096];
        using var patience = new CancellationTokenSource(Waiting.Longest);
        while (!heard.ToString().Contains(word)) {
            int count = await line.ReadAsync(block, patience.Token);
            Assert.True(count > 0, $"the town has hung up before {word}");
            // Latin1 makes one character of each byte, so ASCII words are found among binary data,
            // even when split between two reads.
            heard.Append(Encoding.Latin1.GetString(block, 0, count));
        }
        return heard.ToString();
    }

    static Task Call(NetworkStream line, string method, params object?[] arguments) {
        var buffer = new ArrayBufferWriter<byte>();
        var writer = new MessagePackWriter(buffer);
        Common.Utils.PackVarRpcParameters(ref writer, arguments);
        // Without Flush the last bytes would be missing from WrittenSpan.
        writer.Flush();
        return CrowdRogue.Say(line, "entityMessage",
            new EntityMessage { MethodName = ByteString.CopyFromUtf8(method), Parameters = ByteString.CopyFrom(buffer.WrittenSpan) }, default);
    }

    [Fact]
    public async Task It_hears_all_that_it_keeps_of_a_guest_in_one_call_and_nothing_larger() {
        using NetworkStream line = await Enter("Guest 0000000001");
        // The array alone is as long as a call may be, so the rest takes it over the limit.
        await Call(line, nameof(Guest.Note), "too long", 1, new byte[HostedGame.LongestCall]);
        await Call(line, nameof(Guest.Note), "too many", 1, new int[5000]);
        string[] names = [.. Enumerable.Range(0, 180).Select(static i => $"{i}")], texts = [.. names.SelectMany(static name => new[] { name, name })];
        await Call(line, nameof(Guest.Remember), new[] { "game" }, new[] { 7 }, names, Enumerable.Range(1, 180).ToArray(), names,
            Enumerable.Range(1, 180).ToArray(), texts);
        // This small call comes after the others on the same line, so once it is heard they have
        // had their turn, and a missing "too " means refusal.
        await Call(line, nameof(Guest.Note), "the last", 1);
        string heard = await HearUntil(line, "the last");
        Assert.DoesNotContain("too ", heard);
        Assert.Contains("179", heard);
    }

    /// <summary>A school comes in, however many were new there today; her game knows what a guest has whom the town forgets.</summary>
    [Fact]
    public async Task Guests_for_whom_there_is_no_room_come_in_and_are_not_kept() {
        // All 22 get in, as SendHome finds each of them, but only 20 are known afterwards.
        for (int i = 0; i < 22; i++) {
            string player = $"Guest 00000000{i:00}";
            using NetworkStream line = await Enter(player);
            Assert.True(await town.SendHome(player));
        }
        Waiting.Until(() => town.Known().Result.Length == 20);
    }

    /// <summary>An account may be that of a guest. Here the list of those who are banned can't be written: what is typed counts all the same.</summary>
    [Fact]
    public async Task Whoever_runs_it_finds_a_guest_by_her_account_and_reads_what_has_become_of_her() {
        const string player = "Guest 0000000001";
        await gate.Accounts.Open("Olga", "lantern");
        Assert.True(gate.Accounts.Bind("Olga", player, 1));
        using NetworkStream line = await Enter(player);
        // The sign that reverses the writing direction, the angle brackets and the line break must
        // be gone when the name is shown: "Captain b" is left.
        await Call(line, nameof(Guest.Call), "Captain \u202E<b>\n");
        Waiting.Until(() => town.Called().Result.Count > 0);
        // The rows build on each other and must keep their order: the second "home olga" finds
        // nobody because the first has sent her away.
        foreach ((string typed, string answer, bool isBanned) in ((string, string, bool)[])[
            ("who", $"1 in the town: {player} (Olga) \"Captain b\"\n", false),
            ("home olga", "Olga goes home.", false),
            ("home olga", "Nobody called Olga is in the town.", false),
            ("unban olga", "Olga is not banned.", false),
            ("ban olga", "Olga is banned until the town ends. It can't be noted", true),
            ("unban olga", "Olga can come in again until the town ends. It can't be noted", false)]) {
            var told = new SharedText();
            new TownConsole(gate, town, new Traffic(told), static () => { }).Do(typed);
            Assert.Contains(answer, told.ToString());
            // The ban is typed with the account's name but looked up by the player's, so it must
            // reach the guest bound to it.
            Assert.Equal(isBanned, gate.Accounts.Bans.Has(player));
        }
    }
}
