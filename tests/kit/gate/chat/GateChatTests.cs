/*
 * Runs chat clients and a GateServer in one process and lets them talk over 127.0.0.1. The
 * constructor points the client's static settings at the gate, Enter brings a Talker in and joins
 * its groups, and the tests read what the talker has gathered. Until polls the network and the
 * talkers while it waits, so a check of something received has to come after one. Results read
 * "kind:code", where 0 follows a join, 3 a text and 12 a deletion. A gate that is restarted takes
 * the old one's place in the field and keeps its port.
 */
using Client.Chat;
using Client.Net;
using Gate;
using Kestrix.ClientForEngine;
using Kestrix.Core;
using Kestrix.Logging;
using Tencent.IM;

namespace Client.Tests.Chat;

/// <summary>Players of several games talk over a real gate.</summary>
public sealed class GateChatTests : ChatTest {
    /// <summary>
    /// Until polls these and Dispose ends them, so a talker made without Enter has to be added by
    /// hand.
    /// </summary>
    readonly List<Talker> talkers = [];
    /// <summary>
    /// Open before the body of the constructor runs, which needs its port.
    /// </summary>
    GateServer gate = OpenGate(FreePort.Find());

    public GateChatTests() {
        Kestrix.Common.Utils.GatePublicKey = GateKey.PublicPem;
        VexmoorClient.Initialize(true, LogLevel.Error, LogType.None);
        WorldServer.Address = $"127.0.0.1:{gate.Port}";
    }

    /// <summary>
    /// With a file, the next gate that is opened on it still has what was said.
    /// </summary>
    static GateServer OpenGate(int port, string? file = null, Script? script = null) =>
        new(port, new BadNetwork(), new Traffic(TextWriter.Null) { Quiet = true }, null, file) { Script = script };

    /// <summary>
    /// The talkers go first, while the client and the gate they use are still there, and the base
    /// class goes last.
    /// </summary>
    public override void Dispose() {
        foreach (var talker in talkers) talker.Dispose();
        VexmoorClient.Uninitialize();
        gate.Dispose();
        WorldServer.Address = null;
        base.Dispose();
    }

    static string Sign(string user) => Convert.ToBase64String(LoginTickets.Issue(user));

    /// <summary>
    /// Polls until nothing more comes from the network and lets the talkers look afterwards, so
    /// that they see all that has arrived so far.
    /// </summary>
    void Until(Func<bool> so, string what) => Waiting.Until(so, () => {
        while (IOManager.Instance.PollWithoutSleep() > 0) { }
        foreach (var talker in talkers) talker.Poll();
    }, what);

    /// <summary>
    /// Enter hands this to the service it builds, so a test that wants it shorter has to set it
    /// before Enter.
    /// </summary>
    TimeSpan patience = TimeSpan.FromSeconds(10);

    /// <summary>
    /// Waits for the login before it joins, and then for as many good answers as there are groups.
    /// The results are cleared at the end, so that tests count only what they cause themselves.
    /// </summary>
    Talker Enter(string user, params string[] groups) {
        var talker = new Talker(new GateImService { Patience = patience });
        talkers.Add(talker);
        talker.Connect(user, Sign(user));
        Until(() => talker.IsIn, $"{user} is in");
        foreach (string group in groups) talker.Join(group);
        Until(() => talker.Results.Count(static result => result.StartsWith("0:", StringComparison.Ordinal)) == groups.Length, $"{user} is in her groups");
        talker.Results.Clear();
        return talker;
    }

    [Fact]
    public void They_talk_in_the_harbour_in_a_group_and_in_private() {
        Talker mira = Enter("Mira", "harbour", "crew"), jonas = Enter("Jonas", "harbour");
        mira.Say("harbour", 2, "Good evening");
        mira.Say("crew", 2, "Who rows?");
        mira.Say("Jonas", 1, "Only you read this");
        // Mira hears her own lines too: three for her, and two for Jonas, who misses the one for
        // the crew.
        Until(() => jonas.Heard.Count == 2 && mira.Heard.Count == 3, "all is said");
        Assert.Equal(["Mira: Good evening", "Mira: Only you read this"], jonas.Heard);      // he isn't of the crew
        Assert.Equal(["harbour", "Jonas"], jonas.Texts.Select(static text => text.ReceiveId));
        jonas.Say("crew", 2, "Let me in");
        jonas.Say("harbour", 2, "That's a BARNACLE");
        Until(() => jonas.Results.Count(static result => result.StartsWith("3:", StringComparison.Ordinal)) == 2, "both are refused");
        // 5 is the answer for a group he hasn't joined, 80001 the one for a rude word.
        Assert.Equal(["3:5", "3:80001"], jonas.Results.TakeLast(2));

        jonas.AskHistory("Mira", 1);
        Until(() => jonas.History != null, "he has read it again");
        Assert.Equal("Only you read this", Assert.Single(jonas.History!.MsgList).Content);
        jonas.Send(TIMMsgId.DeleteHistoryMessageRequest, new DeleteHistoryMessageRequest { TargetId = "Mira", ChatType = 1 });
        // The wait below relies on AskHistory dropping the earlier History; otherwise the old list
        // with its one message would end it at once.
        jonas.AskHistory("Mira", 1);
        Until(() => jonas.History != null, "there is an answer");
        Assert.Empty(jonas.History!.MsgList);
        mira.AskHistory("harbour", 2, 2);
        Until(() => mira.History != null, "she has read it again");
        Assert.Equal("Good evening", mira.History!.MsgList[^1].Content);
        // The last argument limits the answer to two, the newest at the end, although the harbour
        // holds more lines than that.
        Assert.Equal(2, mira.History.MsgList.Count);
    }

    /// <summary>A word that only has a rude one in it is harmless.</summary>
    [Fact]
    public void Rude_words_are_refused_and_no_others() {
        Talker mira = Enter("Mira", "harbour");
        // Brackets, underscores, digits and a plural s don't hide the word, nor do Chinese letters
        // around it. Other letters that go on with it do make another word, as in Barnacleford,
        // and 藤萝 shares just its first letter with the rude 藤壶.
        string[] rude = ["(Barnacle)", "_BARNACLES_2", "我看见了藤壶吗", "一个barnacle啊"], harmless = ["Barnacleford", "Großbarnacle", "藤萝"];
        foreach (string text in (string[])[.. rude, .. harmless]) mira.Say("harbour", 2, text);
        Until(() => mira.Results.Count(static result => result.StartsWith("3:", StringComparison.Ordinal)) == rude.Length + harmless.Length,
            "each has an answer");
        // An answer to the sender and the line itself are two messages, so having all seven
        // answers doesn't yet mean that the three harmless lines are here.
        Until(() => mira.Heard.Count >= harmless.Length, "the harmless ones are heard");
        Assert.Equal(harmless.Select(static text => "Mira: " + text), mira.Heard);
    }

    /// <summary>In the middle of a sentence; when the service is back she still is where she was, even if it doesn't hear her first login.</summary>
    [Fact]
    public void A_service_that_goes_away_is_found_again() {
        patience = TimeSpan.FromSeconds(2);             // or she would wait long for a login that nobody hears
        Talker mira = Enter("Mira", "harbour");
        gate.Do("die");
        mira.Say("harbour", 2, "Can anybody");
        Until(() => mira.Results.Count == 1, "she knows that nobody has heard it");
        Assert.Equal("3:4", mira.Results[0]);
        int port = gate.Port;
        gate.Dispose();
        var deaf = Script.Parse("on MicroServiceRequest service=\"ChatService\" method=\"login\"");
        // The one command of this block throws the blocks away. The first login is caught by it
        // and gets no answer, and the next one meets an empty script.
        deaf.Blocks[0].Commands.Add(new((_, _, _) => deaf.Blocks.Clear()));
        gate = OpenGate(port, script: deaf);
        Until(() => {
            // Says it again only when the last try has its answer, so one is under way at a time.
            // The "3:4" from above makes said 1, which equals asked; she speaks, asked becomes 2,
            // and nothing more is said until a second answer is there.
            if (mira.Results.Count(static result => result.StartsWith("3:", StringComparison.Ordinal)) is var said && said == asked) {
                mira.Say("harbour", 2, "hear me?");
                asked++;
            }
            return mira.Heard.Contains("Mira: hear me?");
        }, "she is heard again");
        Errors.Clear();                                 // how often it tried in vain is up to the clock
    }

    /// <summary>
    /// Begins at 1 for the line that failed before the gate was replaced.
    /// </summary>
    int asked = 1;

    [Fact]
    public void What_is_said_in_a_group_while_her_line_is_lost_reaches_her_once() {
        void Restart() {
            gate.Dispose();
            gate = OpenGate(gate.Port, Path.Combine(TemporaryFolder, "said"));
        }
        // Replaces the gate of the field initialiser, which has no file, before anybody is in.
        Restart();
        Talker mira = Enter("Mira", "harbour");
        mira.Say("harbour", 2, "Good evening");
        Until(() => mira.Heard.Count == 1, "she has said something");
        // Two rounds, so that the second loss begins from a place she reached by catching up.
        foreach (string text in (string[])["The ferry leaves", "The ferry is back"]) {
            Restart();
            // Posted to the gate's own loop right after the restart, without waiting for Mira to
            // be back.
            gate.Loop.Post(() => gate.Services.Announce(text));
            Until(() => mira.Texts[^1].Content == text, "she hears it");
        }
        // The whole list is compared, so a line that came twice would show.
        Assert.Equal(["Mira: Good evening", "Harbour master: The ferry leaves", "Harbour master: The ferry is back"], mira.Heard);
        Errors.Clear();                                 // how often it tried in vain is up to the clock
    }

    /// <summary>Neither she nor the gate knows at first that her line is dead, and what it tells her then goes nowhere.</summary>
    [Fact]
    public void A_letter_that_is_written_just_after_her_line_died_reaches_her_once() {
        patience = TimeSpan.FromSeconds(2);
        Talker mira = Enter("Mira", "harbour"), jonas = Enter("Jonas", "harbour");
        jonas.Say("Mira", 1, "Are you there?");
        Until(() => mira.Heard.Count == 1, "she has read it");
        // Posted before Jonas writes, so that his letter goes to a line that is already dead.
        gate.Loop.Post(() => gate.Sessions.Single(static one => one.Player == "Mira").FallSilent());
        jonas.Say("Mira", 1, "The ferry leaves");
        Until(() => jonas.Heard.Count == 2, "he has written again");
        // Her own try is what lets her find out: it stays without an answer until her patience of
        // two seconds ends, and then she connects again and gets what she missed.
        mira.Say("Jonas", 1, "I am");                   // nobody answers that
        Until(() => mira.Heard.Count == 2, "she has read that, too");
        // A letter over the new line shows that nothing is left out or repeated after the catching
        // up.
        jonas.Say("Mira", 1, "It is gone");
        Until(() => mira.Heard.Contains("Jonas: It is gone"), "she has read the last one");
        Assert.Equal(["Jonas: Are you there?", "Jonas: The ferry leaves", "Jonas: It is gone"], mira.Heard);
        Errors.Clear();                                 // how often it tried in vain is up to the clock
    }

    /// <summary>Not even when the last line of it goes, here with the account of whoever has said it.</summary>
    [Fact]
    public void What_she_has_deleted_stays_away() {
        Talker mira = Enter("Mira", "harbour"), jonas = Enter("Jonas", "harbour");
        jonas.Say("harbour", 2, "Good evening");
        Until(() => mira.Heard.Count == 1, "she has read it");
        mira.Send(TIMMsgId.DeleteHistoryMessageRequest, new DeleteHistoryMessageRequest { TargetId = "harbour", ChatType = 2 });
        Until(() => mira.Results.Contains("12:0"), "she has deleted it");
        // Takes away the newest line she had deleted. What is older, such as the lines the harbour
        // begins with, must not come back because of that.
        Task.Run(() => gate.Forget("Jonas")).Ends("what he has said");
        mira.AskHistory("harbour", 2);
        Until(() => mira.History != null, "there is an answer");
        Assert.Empty(mira.History!.MsgList);
    }

    /// <summary>Even one that is killed while it writes.</summary>
    [Fact]
    public void What_was_said_outlives_the_gate() {
        string file = Path.Combine(TemporaryFolder, "said");
        void Restart() {
            gate.Dispose();
            gate = OpenGate(gate.Port, file);
        }
        Restart();
        Talker mira = Enter("Mira", "harbour"), jonas = Enter("Jonas", "harbour");
        mira.Say("Jonas", 1, "Forget this");
        Until(() => jonas.Heard.Count == 1, "he has read it");
        jonas.Send(TIMMsgId.DeleteHistoryMessageRequest, new DeleteHistoryMessageRequest { TargetId = "Mira", ChatType = 1 });
        Until(() => jonas.Results.Contains("12:0"), "he has forgotten it");
        mira.Say("Jonas", 1, "Remember this");
        mira.Say("harbour", 2, "Good evening");
        Until(() => jonas.Heard.Count == 3, "he has read all");
        mira.Disconnect();
        jonas.Disconnect();
        // Both are out before the gate closes, so neither tries to connect again while the file is
        // being changed.
        Until(() => !jonas.IsIn && !mira.IsIn, "both have gone");
        gate.Dispose();
        // Three bytes at the end play a record that was cut off. The gate has to be closed before,
        // and Restart then disposes it a second time, which it must bear.
        using (var torn = new FileStream(file, FileMode.Append)) torn.Write([90, 1, 2]);
        Restart();
        // The first restart meets the torn end, the second reads what the first has written.
        // Anything lost in between would be missing from the histories below.
        Restart();                                      // what could be read is written anew
        Assert.Equal([90, 1, 2], File.ReadAllBytes(file + ".damaged")[^3..]);

        Talker again = Enter("Jonas", "harbour");
        again.AskHistory("Mira", 1);
        Until(() => again.History != null, "he can read it again");
        // The deletion has outlived the restarts as well, or "Forget this" would be here too.
        Assert.Equal("Remember this", Assert.Single(again.History!.MsgList).Content);
        again.AskHistory("harbour", 2);
        Until(() => again.History != null, "he can read what all have read");
        // The three lines the harbour begins with are there once, though the gate was opened on
        // this file three times.
        Assert.Equal(["fisher", "keeper", "sailor", "Mira"], again.History!.MsgList.Select(static text => text.SenderId));
        again.Disconnect();
        Errors.Clear();                                 // how often they tried in vain is up to the clock
    }

    [Fact]
    public void Only_who_is_signed_comes_in_and_only_once() {
        // Made without Enter, which would wait in vain for a login that is refused.
        var thief = new Talker(new GateImService());
        talkers.Add(thief);
        thief.Connect("Mira", Sign("Jonas"));
        Until(() => thief.Notices.Count == 1, "there is an answer");
        Assert.Equal([2u], thief.Notices);
        Assert.Equal("[Chat:LoginResult] errorCode=2", TakeError());
        thief.Disconnect();

        Talker mira = Enter("Mira");
        // The same talker, now with the right signature, so being refused before doesn't keep it
        // out.
        thief.Connect("Mira", Sign("Mira"));            // a second game of hers
        Until(() => thief.IsIn && !mira.IsIn, "the first one is sent away");
        Assert.Equal("[Chat:KickedOffline]", TakeError());
        mira.Disconnect();
        thief.Disconnect();
    }

    /// <summary>A voice that somebody sends arrives as a file in the folder for voices, whatever its message is called.</summary>
    [Fact]
    public void Voices_arrive_as_files() {
        Talker mira = Enter("Mira", "harbour"), jonas = Enter("Jonas", "harbour");
        string voice = Path.Combine(TemporaryFolder, "mine.ogg");
        File.WriteAllBytes(voice, [1, 2, 3]);
        mira.Send(TIMMsgId.SendAudioMessageRequest, new SendAudioChatMessageRequest { AudioFile = voice, ReceiveId = "harbour", ChatType = 2 });
        Until(() => jonas.Voice != null && mira.Voice != null, "both have it");
        // The sender keeps the path of her own file, while the others get a copy in the cache.
        Assert.Equal((voice, false), (mira.Voice!.AudioFile, mira.Voice.IsFromServer));
        Assert.StartsWith(Engine.Folders.Cache + "/IMAudioDownloadDir/", jonas.Voice!.AudioFile);
        Assert.Equal([1, 2, 3], File.ReadAllBytes(jonas.Voice.AudioFile));
        jonas.AskHistory("harbour", 2);
        Until(() => jonas.History != null, "he has the history");
        // Texts and voices come in separate lists: the first text is still that of the fisher, and
        // the voice is alone in the other list.
        Assert.Equal("fisher", jonas.History!.MsgList[0].SenderId);
        Assert.Single(jonas.History.AudioMsgList);
    }
}
