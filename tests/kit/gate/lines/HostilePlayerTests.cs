/*
 * Plays misbehaving players against a running gate and checks that the others lose nothing by it.
 * Stranger gives a client that has reached the services without logging in; Call sends it raw
 * requests and runs everything until the answer is there, and Chat wraps Call in the chat's own
 * messages. Tests about what is kept on disk start a GateServer on a file, dispose it and read
 * what it wrote. State inside the running gate is touched by posting to its loop.
 */
extern alias gate;
using Gate;
using gate::GateChat;
using Google.Protobuf;
using Kestrix.Client;
using Kestrix.ClientForEngine;
using Kestrix.Common;
using Kestrix.Common.Micro;
using Kestrix.Common.Micro.Internal;
using Kestrix.Tests.Client;
using MessagePack;

namespace Kestrix.Tests.Gate;

/// <summary>What one player can do to the others through the gate's services: nothing.</summary>
public sealed class HostilePlayerTests : IDisposable {
    /// <summary>
    /// One for each test case, started in the constructor and disposed after it, so logins and
    /// history don't carry over.
    /// </summary>
    readonly RunningClient run = new();

    public HostilePlayerTests() => run.Start();

    public void Dispose() => run.Dispose();

    /// <summary>Somebody who has reached the services, and hasn't said who it is.</summary>
    VexmoorClient Stranger(GateServer? gate = null) {
        // Without a gate the client goes to the one that run has started; otherwise it is sent to
        // the given gate's port.
        VexmoorClient client = run.Client(gate == null ? null : [$"127.0.0.1:{gate.Port}"]);
        NetworkStatus? services = null;
        client.InitNetwork(1, status => services = status);
        // Waits for the services to be reached, so that callers can send a call at once.
        run.Until(() => services == NetworkStatus.Success);
        return client;
    }

    /// <summary>
    /// The answer comes through a callback, so the run has to go on until it is set. A status other
    /// than SUCCESS fails the test here, whereas a refusal by the service itself is inside the body
    /// for the caller to check. A missing body becomes an empty one, which protobuf reads as a
    /// message of default values.
    /// </summary>
    byte[] Call(VexmoorClient client, string service, string method, byte[] request) {
        (RpcStatus Status, byte[]? Body)? answer = null;
        client.CallService(service, method, request, (status, body) => answer = (status, body));
        run.Until(() => answer != null, $"{service}.{method}");
        if (answer!.Value.Status != RpcStatus.SUCCESS) run.Fail($"{service}.{method}: {answer.Value.Status}");
        return answer.Value.Body ?? [];
    }

    Answer Chat(VexmoorClient client, string method, Ask ask) => Answer.Parser.ParseFrom(Call(client, "ChatService", method, ask.ToByteArray()));

    [Fact]
    public void What_the_chat_does_not_know_it_does_not_pass_on() {
        VexmoorClient client = Stranger();
        Assert.Equal(0, Chat(client, "login", new Ask { User = "ada", Sign = Convert.ToBase64String(LoginTickets.Issue("ada")) }).Code);
        Chat(client, "join", new Ask { Target = "harbour" });
        // A text with something more behind it, in a field that no message has.
        byte[] more = [0x9A, 0x06, 0x80, 0x80, 0x04, .. new byte[1 << 16]];
        // 9A 06 is the tag 794, field 99 with a length before its content, and 80 80 04 is that
        // length: 65,536, as many zeros as follow. Protobuf keeps fields it doesn't know and
        // writes them out again, so the gate would hand them to others unless it drops them.
        Part part = Part.Parser.ParseFrom([.. new Part { Text = "hi" }.ToByteArray(), .. more]);
        var ask = new Ask { Message = new Said { Target = "harbour", Kind = 2, Parts = { part } } };
        for (int i = 0; i < 3; i++) Assert.Equal(0, Chat(client, "send", ask).Code);
        Answer history = Chat(client, "history", new Ask { Target = "harbour", Kind = 2, Count = 3 });
        Assert.Equal(["hi", "hi", "hi"], history.Messages.Select(said => said.Parts[0].Text));
        // Three messages with their extra field would take more than 196,608 bytes, so a history
        // below 1000 shows that it was dropped.
        Assert.InRange(history.CalculateSize(), 1, 1000);
        // Empty parts take just a few bytes each, so it is their number that gets the next request
        // refused, not its size.
        ask.Message.Parts.Add(Enumerable.Repeat(new Part(), 1000));
        Assert.Equal(3, Chat(client, "groups", ask).Code);          // which doesn't look at messages: it is refused before it is read
    }

    [Fact]
    public void Whoever_sends_one_voice_after_the_other_drives_out_only_her_own() {
        VexmoorClient ada = Stranger(), eve = Stranger();
        foreach ((VexmoorClient client, string name) in ((VexmoorClient, string)[])[(ada, "ada"), (eve, "eve")]) {
            Assert.Equal(0, Chat(client, "login", new Ask { User = name, Sign = Convert.ToBase64String(LoginTickets.Issue(name)) }).Code);
            Chat(client, "join", new Ask { Target = "pier" });
        }
        // Each voice is a file of a single byte, so the number of voices is what fills the gate,
        // not their size.
        Answer Send(VexmoorClient client, int voices) => Chat(client, "send", new Ask {
            Message = new Said { Target = "pier", Kind = 2, Parts = { Enumerable.Repeat(new Part { Kind = 2, File = ByteString.CopyFrom(1) }, voices) } }
        });
        string url = Send(ada, 1).Messages[0].Parts[0].Url;
        // Counts the accepted messages and tries again after a refusal, so a limit on the pace
        // slows this down but doesn't weaken it. 26 messages with 4 voices are 104, all newer than
        // Ada's.
        for (int sent = 0; sent < 26;) if (Send(eve, 4).Code == 0) sent++;
        Assert.Equal(0, Chat(ada, "fetch", new Ask { Url = url }).Code);
    }

    [Fact]
    public void Whoever_talks_without_end_drives_out_only_her_own_words() {
        string file = Path.GetTempFileName();
        try {
            using (FileStream said = File.OpenWrite(file)) {
                // Ada's words come first and are the oldest. If the gate made room by age alone,
                // they would be the first to go.
                Keep("ada", "Remember this", 0);
                // 200 texts of 100,000 letters are 20,000,000 bytes, more than the 17 MiB
                // (17,825,792) allowed below, so something has to be dropped.
                for (int i = 0; i < 200; i++) Keep("eve", new('e', 100_000), i);

                // Each entry has a target of its own, which spreads Eve's words over 200 groups: a
                // limit for each group wouldn't hold her back.
                void Keep(string sender, string text, int number) => new Entry {
                    Said = new Said { Id = sender + number, Sender = sender, Target = "pier " + number, Kind = 2, Parts = { new Part { Text = text } } }
                }.WriteDelimitedTo(said);
            }
            new GateServer(0, new BadNetwork(), new Traffic(TextWriter.Null), null, file).Dispose();       // writes what it keeps
            // The lower bound of 10 MiB catches a gate that throws away far more than it must.
            Assert.InRange(new FileInfo(file).Length, 10 << 20, 17 << 20);
            Assert.Contains("Remember this", File.ReadAllText(file));
        } finally { File.Delete(file); }
    }

    [Fact]
    public async Task Many_who_write_from_one_place_drive_out_nobody_elses_letters() {
        string file = Path.GetTempFileName();
        try {
            using (var gate = new GateServer(0, new BadNetwork(), new Traffic(TextWriter.Null), null, file)) {
                // Vera logs in and out once, so that the chat knows her and the letters that
                // follow have to wait for her.
                await Say("vera", 1);
                for (int i = 0; i < 5; i++) await Say("ada", 1, "Dear Vera");
                for (int i = 0; i < 220; i++) await Say("eve" + i, 66, "Buy this");

                // Opens a line of its own from 127.0.0.x, where x is the given byte, and logs out
                // before closing it. With no letter the player just shows up.
                async Task Say(string player, byte from, string? letter = null) {
                    using var line = await CrowdRogue.Connect($"127.0.0.1:{gate.Port}", default, new([127, 0, 0, from]));
                    await Ask("login", new() { User = player, Sign = Convert.ToBase64String(LoginTickets.Issue(player)) });
                    if (letter != null) await Ask("send", new() { Message = new Said { Target = "vera", Kind = 1, Parts = { new Part { Text = letter } } } });
                    await Ask("logout", new());

                    async Task Ask(string method, Ask ask) {
                        await CrowdRogue.Say(line.GetStream(), IClientGateMicroServiceStub.MICRO_REQUEST, new Kestrix.Protocol.MsRequest {
                            Rid = 1, Service = "ChatService", Method = method, Params = Kestrix.Protocol.ByteString.CopyFrom(ask.ToByteArray())
                        }, default);
                        // Waits for some answer before the next request goes out, which keeps the
                        // order and lets all requests use the same Rid. What the answer says isn't
                        // looked at.
                        Assert.True(await line.GetStream().ReadAsync(new byte[4096]) > 0);
                    }
                }
            }
            new GateServer(0, new BadNetwork(), new Traffic(TextWriter.Null), null, file).Dispose();       // writes those that it has
            using FileStream written = File.OpenRead(file);
            // Entries stand one after the other, each with its length before it, so they are read
            // until the position reaches the end. Those still waiting are the undelivered letters.
            List<string> waiting = [];
            while (written.Position < written.Length)
                if (Entry.Parser.ParseDelimitedFrom(written) is { IsWaiting: true, Said: { } letter }) waiting.Add(letter.Parts[0].Text);
            Assert.Equal(5, waiting.Count(static text => text == "Dear Vera"));
        } finally { File.Delete(file); }
    }

    [Fact]
    public async Task Whoever_closes_an_account_takes_only_her_own_words_with_her() {
        VexmoorClient client = Stranger();
        Chat(client, "login", new Ask { User = "ada", Sign = Convert.ToBase64String(LoginTickets.Issue("ada")) });
        Chat(client, "join", new Ask { Target = "pier" });
        Chat(client, "send", new Ask { Message = new Said { Target = "pier", Kind = 2, Parts = { new Part { Text = "hi" } } } });
        // Counts the messages still in the group's history, of which there is one at most here.
        int Said() => Chat(client, "history", new Ask { Target = "pier", Kind = 2, Count = 3 }).Messages.Count;
        // Names that belong to a group, or look like it, must not take the group's messages along
        // when they are forgotten as players.
        foreach (string player in (string[])["pier", "#pier"]) await run.Gate.Forget(player);
        Assert.Equal(1, Said());
        await run.Gate.Forget("ada");
        // A refused request for the history would have no messages either, so she logs in and
        // joins again before the zero is believed.
        Chat(client, "login", new Ask { User = "ada", Sign = Convert.ToBase64String(LoginTickets.Issue("ada")) });
        Chat(client, "join", new Ask { Target = "pier" });
        Assert.Equal(0, Said());
    }

    [Fact]
    public async Task Whoever_could_not_be_forgotten_may_ask_again() {
        string folder = Directory.CreateTempSubdirectory().FullName, file = folder + "/chat", inTheWay = file + ".new";
        try {
            using var gate = new GateServer(0, new BadNetwork(), new Traffic(TextWriter.Null), null, file);
            // The first writing has to be over before the directory is put in its way, or that
            // would fail instead of Forget.
            Waiting.Until(() => File.Exists(file), "the chat is on the disk");
            // A directory with the name of the new file can't be opened for writing; .NET answers
            // with UnauthorizedAccessException. So Forget fails at the disk, and the caller has to
            // hear of it.
            Directory.CreateDirectory(inTheWay);
            await Assert.ThrowsAsync<UnauthorizedAccessException>(() => gate.Forget("fisher"));
            Directory.Delete(inTheWay);
            // The same request must now do the whole work again, not take the failed attempt for
            // done.
            await gate.Forget("fisher");
            Assert.DoesNotContain("fisher", File.ReadAllText(file));
        } finally { Directory.Delete(folder, true); }
    }

    /// <summary>Else whoever is in could open any number of lines for players who aren't.</summary>
    [Fact]
    public async Task A_line_that_is_somebody_elses_now_counts_as_hers() {
        VexmoorClient client = Stranger();
        void LogIn(string player) =>
            Assert.Equal(0, Chat(client, "login", new Ask { User = player, Sign = Convert.ToBase64String(LoginTickets.Issue(player)) }).Code);
        LogIn("ada");
        // The gate's state is reached through its loop. Ada is admitted before the login below
        // makes the line Eve's.
        run.Gate.Loop.Post(() => run.Gate.Lines.Admit("ada"));
        LogIn("eve");
        var outside = new TaskCompletionSource<Session?>();
        // The result is carried out of the loop by the task. Finding Eve here shows that Ada's
        // admission didn't stay with the line: it is among those outside again.
        run.Gate.Loop.Post(() => outside.SetResult(run.Gate.Doorstep.Next()));
        Assert.Equal("eve", (await outside.Task)?.Player);
    }

    // They begin as packed values do; some have a length that nothing can have. Ids and times of the chat look like this now and then.
    [Theory]
    [InlineData("DBFFFFFFFF")]
    [InlineData("C6FFFFFFFF")]
    [InlineData("DDFFFFFFFF")]
    [InlineData("DFFFFFFFFF")]
    [InlineData("D9")]
    [InlineData("C1")]
    public void Bytes_that_only_look_like_packed_values_are_told_as_bytes(string bytes) =>
        Assert.Equal("params=0x" + bytes, NotationWriter.Write(new Kestrix.Protocol.MsResponse {
            Params = Kestrix.Protocol.ByteString.CopyFrom(Convert.FromHexString(bytes)),
        }));

    [Fact]
    public void Whoever_cannot_show_who_she_is_hears_nothing_that_is_for_others() {
        VexmoorClient stranger = Stranger();
        var request = new GameClient.ClientBindRequest { Id = "mira", Auth = [1, 2, 3] };
        byte[] answer = Call(stranger, "KestrixGate", "bind", MessagePackSerializer.Serialize(request));
        // The call itself succeeds; the refusal is the first of the returned values.
        Assert.Equal(false, MessagePackSerializer.Deserialize<MicroResponse>(answer).Ret![0]);
        run.Gate.Do("push News \"secret\"");
        // That nothing comes can't be waited for, so the push gets some time to arrive before the
        // list is searched.
        run.For(200);
        Assert.DoesNotContain(run.Heard, line => line.StartsWith("push", StringComparison.Ordinal));
    }

    [Fact]
    public void Only_players_push_and_never_in_the_chats_name() {
        // Ada is in the game and would hear whatever push gets through.
        run.EnterAsAvatar("ada");
        VexmoorClient stranger = Stranger();
        // Tells whether the gate took the push. It uses the variable stranger as it is at the time
        // of the call, so assigning another client to it below sends the pushes to another gate.
        bool Push(string service, string method) {
            byte[] push = MessagePackSerializer.Serialize(new UnreliablePushRequest {
                IsToClient = true, OrgType = PushType.PUSH_ORG_TYPE_WORLD, OrgIds = [], Service = service, Method = method, Params = [],
            });
            return MessagePackSerializer.Deserialize<UnreliablePushResponse>(Call(stranger, "PushService", "unreliablePush", push)).Status;
        }
        Assert.False(Push("News", "lie"));
        bool? verified = null;
        stranger.VerifyWithoutSDK("eve", (success, _) => verified = success);
        run.Until(() => verified == true);
        // Having a name is enough for News but not for ChatService, whose pushes clients would
        // take for the chat's own.
        Assert.False(Push("ChatService", "said"));
        Assert.True(Push("News", "truth"));
        run.Until("push News truth ");
        // The true push was sent last, so by the time it is heard the two refused ones would have
        // been heard too.
        Assert.Single(run.Heard, line => line.StartsWith("push", StringComparison.Ordinal));
        // A second gate with the same player and the same service, where the setting alone makes
        // the difference.
        using var town = new GateServer(0, new BadNetwork(), new Traffic(TextWriter.Null)) { LetsPlayersPush = false };
        stranger = Stranger(town);
        stranger.VerifyWithoutSDK("eve", (success, _) => verified = success);
        run.Until(() => verified == true);
        Assert.False(Push("News", "leave your figure"));
    }

    /// <summary>Anybody can send it as often as he likes, and each of them would fill a page.</summary>
    [Fact]
    public void What_cannot_be_read_is_told_in_a_line() {
        // In MessagePack C0 is nil, and DF begins a map whose next four bytes say how many entries
        // it has, here 4,294,967,295. Neither can become a request.
        foreach (string call in (string[])["LoginService.verifySdk", "LoginService.verifyWithoutSdk", "KestrixGate.bind", "PushService.commitAndPush"])
            foreach (byte[] request in (byte[][])[[0xC0], [0xDF, 255, 255, 255, 255]])
                Stranger().CallService(call.Split('.')[0], call.Split('.')[1], request, static (_, _) => { });
        // Four calls with two requests each make eight lines, one for each and no more.
        run.Until(() => run.Saw("for something that can't be read") == 8);
        Assert.Equal(0, run.Saw("stumbled"));
    }

    /// <summary>Else somebody fills the lines of all others, and they are cut off.</summary>
    [Fact]
    public void What_all_hear_counts_by_its_bytes() {
        VexmoorClient client = Stranger();
        Chat(client, "login", new Ask { User = "ada", Sign = Convert.ToBase64String(LoginTickets.Issue("ada")), Groups = { "pier" } });
        // The character takes three bytes in UTF-8, so a message has 2000 characters but 6000
        // bytes. Counting characters would let three times as much through.
        var ask = new Ask { Message = new Said { Target = "pier", Kind = 2, Parts = { Enumerable.Repeat(new Part { Text = new('灯', 500) }, 4) } } };
        // At least one of the 60 must be refused, and at least ten must pass, so that ordinary
        // talk isn't stopped.
        Assert.InRange(Enumerable.Range(0, 60).Count(_ => Chat(client, "send", ask).Code == 0), 10, 59);             // slow machines let more through
    }
}
