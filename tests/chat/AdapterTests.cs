/*
 * Checks the chat adapter from both ends: a Talker plays the scripts above it and a HeldService
 * the chat service below. A request stays open until the test calls Answer, AnswerHistory or a
 * download's Done. What comes of it reaches the Talker through Poll, so the tests poll before they
 * look at Results, Heard or Notices. Voice recording goes through the shared VoiceCallAdapter.
 */
using Client.Chat;
using Google.Protobuf;
using Tencent.IM;

namespace Client.Tests.Chat;

/// <summary>The chat over a service that answers when the test wants it to.</summary>
public sealed class AdapterTests : ChatTest {
    readonly HeldService service = new();
    readonly Talker talker;

    public AdapterTests() => talker = new(service);

    public override void Dispose() {
        talker.Dispose();
        // The instance is shared and outlives the test, so what Use has set there must be taken
        // back.
        VoiceCallAdapter.Instance.UnInit();
        base.Dispose();
    }

    static ImMessage Text(string text, string id = "1") => new() {
        message_msg_id = id, message_sender = "Mira", message_conv_id = "harbour", message_conv_type = ImConversation.kTIMConv_Group,
        message_elem_array = [new() { text_elem_content = text }]
    };

    void Poll(int times) { for (int i = 0; i < times; i++) talker.Poll(); }

    /// <summary>Many at once are handed over a few at a time, in order; whoever doesn't listen misses the oldest.</summary>
    [Fact]
    public void A_flood_is_spread_over_frames() {
        // The Talker hands over its callback and slots only with a Send, so one comes first to
        // give the messages somewhere to go.
        talker.Send(TIMMsgId.StopAudioRequest);
        service.RecvNewMsg!([.. Enumerable.Range(0, 1000).Select(static i => Text($"{i}"))]);
        Poll(2);
        // Of 1000 messages the newest 150 are kept, which makes 850 the first. Two polls hand over
        // five of them, and a hundred more are enough for the rest.
        Assert.Equal(["Mira: 850", "Mira: 851", "Mira: 852", "Mira: 853", "Mira: 854"], talker.Heard);
        Poll(100);
        Assert.Equal(150, talker.Heard.Count);
        Assert.Equal("Mira: 999", talker.Heard[^1]);
    }

    [Fact]
    public void The_last_wish_to_be_in_or_out_counts() {
        talker.Connect("Mira", "sign");
        service.Answer(0);
        Poll(1);
        Assert.True(talker.IsIn);
        talker.Disconnect();
        talker.Connect("Jonas", "sign");                // waits for the logout
        Assert.Equal("Mira", service.User);
        // This answers the logout. The service forgets Mira and then reports back, and the adapter
        // logs Jonas in from there, so the next answer is for his login.
        service.Answer(0);
        Assert.Equal("Jonas", service.User);
        service.Answer(0);
        Poll(1);
        // Two logins and one logout have been answered by now, and 9 has been told twice.
        Assert.Equal([9u, 9u], talker.Notices);

        talker.Disconnect();
        talker.Connect("Mira", "sign");
        talker.Disconnect();                            // and thinks better of it
        service.Answer(0);
        // Answer throws when nothing is waiting, so the adapter must have made two requests by
        // here. Whatever they were, she has to end up outside.
        service.Answer(0);
        Poll(1);
        Assert.False(talker.IsIn);
        Assert.Equal("", service.User);
    }

    [Fact]
    public void Only_the_first_failed_logins_are_told() {
        for (int i = 0; i < 4; i++) {
            talker.Connect("Mira", "sign");
            service.Answer(7);
        }
        Poll(1);
        Assert.Equal([2u, 2u, 2u], talker.Notices);
        // All four failures are in the log though only three were told. RemoveAll counts them and
        // takes them out of Errors.
        Assert.Equal(4, Errors.RemoveAll(static error => error == "[Chat:LoginResult] errorCode=7"));
    }

    /// <summary>Twelve messages take three polls, one without a text doesn't hold up the others, and a voice that isn't there is left out.</summary>
    [Fact]
    public void History_waits_for_its_voices() {
        var messages = Enumerable.Range(0, 12).Select(static i => Text($"{i}", $"{i}")).ToList();
        // Number 3 is empty and 7 and 8 are voices, which leaves 9 texts of the 12.
        messages[3] = new();
        messages[7].message_elem_array = [new() { elem_type = ImElementKind.kTIMElem_Sound }];
        // This id has steps out of a folder in it. The file must still lie directly in the
        // download folder, which GetFullPath shows by resolving such steps.
        messages[7].message_msg_id = "../../outside";
        messages[8].message_elem_array = [new() { elem_type = ImElementKind.kTIMElem_Sound }];
        talker.AskHistory("harbour", 2);
        // No count was given, so 0 was sent, and the adapter asks for 20.
        Assert.Equal(20u, service.Count);
        service.AnswerHistory(messages);
        Poll(5);
        Assert.Null(talker.History);
        Assert.Equal(2, service.Downloads.Count);
        Assert.All(service.Downloads, static download =>
            Assert.Equal(Engine.Folders.Cache + "/IMAudioDownloadDir", Path.GetDirectoryName(Path.GetFullPath(download.Path))));
        // Code 0 alone doesn't end a download; the text must be OK as well.
        service.Downloads[0].Done(0, "half of it");
        service.Downloads[0].Done(0, "OK");
        service.Downloads[0].Done(0, "OK");             // once more than it should
        Poll(2);
        // The repeated OK for the first voice must not count for the second, so the history is
        // still held back.
        Assert.Null(talker.History);
        // A failed download ends the waiting too, and its voice is left out, so one of two
        // remains.
        service.Downloads[1].Done(9, "");
        Poll(2);
        Assert.Equal(9, talker.History!.MsgList.Count);
        Assert.Single(talker.History.AudioMsgList);
    }

    [Fact]
    public void What_can_not_be_read_is_said_and_left() {
        talker.Send(TIMMsgId.SendTextMessageRequest);
        Assert.Contains("request 3 can't be done", TakeError());
        talker.Send(TIMMsgId.StartRecordAudioRequest, new StartRecordAudioRequest { ReceiveId = "harbour" });       // there is no voice service
        Poll(1);
        // The text request without a body gave an error in the log but no result.
        Assert.Equal(["5:1"], talker.Results);
    }

    /// <summary>Whoever asked for it never gets it, and can't end it.</summary>
    [Fact]
    public void A_chat_that_can_not_begin_leaves_nothing_behind() {
        string folder = Engine.Folders.Cache + "/IMAudioCache";
        Directory.Delete(folder, true);
        // A file now has the folder's name, so the folder can't be made and the constructor
        // throws. It must have taken back its message handler and shut the service down by then.
        File.WriteAllText(folder, "");
        var other = new HeldService();
        Assert.ThrowsAny<IOException>(() => new Talker(other));
        Assert.Equal((null, true), (other.RecvNewMsg, other.IsOver));
        File.Delete(folder);
    }

    /// <summary>It goes where it was meant to go when it was begun, and the end is told in any case.</summary>
    [Fact]
    public void A_recording_goes_to_whom_it_was_meant_for() {
        var recorder = new VoiceTests.Recorder();
        VoiceCallAdapter.Instance.Use(new VoiceTests.Room { Voices = recorder }, "Mira");
        using var mira = new Talker(service);
        void Start(string to) => mira.Send(TIMMsgId.StartRecordAudioRequest, new StartRecordAudioRequest { ReceiveId = to, ChatType = 2 });
        Start("harbour");
        // The second start is refused with 5, told as "5:5", and must not change the receiver from
        // harbour to crew.
        recorder.Answer = 5;                            // one is under way
        Start("crew");
        // The recording has to exist before Complete, which leads to its being sent. The service
        // then holds that message until Answer.
        File.WriteAllBytes(recorder.Path, [1]);
        recorder.Complete(0);
        service.Answer(0);
        for (int i = 0; i < 3; i++) mira.Poll();
        Assert.Equal(["5:0", "5:5", "6:0", "10:0"], mira.Results);
        Assert.Equal(("harbour", recorder.Path), (mira.Voice!.ReceiveId, mira.Voice.AudioFile));
        // Nothing is being recorded now, yet the code is told both as a notice and as the result
        // of request 6.
        recorder.Complete(4100);
        mira.Poll();
        mira.Poll();
        Assert.Equal([4100u], mira.Notices);
        Assert.Equal("6:4100", mira.Results[^1]);
    }

    [Fact]
    public void A_quiet_frame_takes_no_memory() => Assert.Equal(0, LeastAllocated(talker.Poll));

    /// <summary>Peers know them by these bytes.</summary>
    [Fact]
    public void Schemas_are_as_peers_know_them() {
        // The counts and lengths of the whole descriptions change when a message is added or a
        // field gets a longer name.
        Assert.Equal((40, 3045), (TencentIMReflection.Descriptor.MessageTypes.Count, TencentIMReflection.Descriptor.SerializedData.Length));
        Assert.Equal((34, 2587), (YM.IM.YimReflection.Descriptor.MessageTypes.Count, YM.IM.YimReflection.Descriptor.SerializedData.Length));
        // A changed field number would give other bytes here.
        Assert.Equal("0A022001", Convert.ToHexString(new NotifyNewTextChatMessage { Msg = new() { SendTime = 1 } }.ToByteArray()));
    }
}
