/*
 * Follows sound events from the post to their end, and the banks they need on the way. An event
 * whose bank is not there yet gets a small number, waits, and begins when the bank has come. The
 * tests steer this through the base class: HeldBack is set before the request it should catch,
 * Deliver lets the answer come, and Frames moves game time on, since nothing loads, plays or ends
 * without it. Results are read from Playing, from the state and RefCount of a bank, and from the
 * log.
 */
using System.Numerics;
using AK;
using Client.Audio;
using Engine;
using Engine.Scenes;
using Engine.Sounds;

namespace Client.Tests.Audio;

/// <summary>Events wait for their banks, hold them while they play, and can be stopped all the way.</summary>
public sealed class EventTests : AudioTest {
    /// <summary>
    /// The cast to a nullable makes a missing bank null. BankInfo is a value type, so
    /// FirstOrDefault alone would give an empty one, and Assert.Null could not tell that a bank has
    /// gone.
    /// </summary>
    BankInfo? Bank(string name) => Manager.GetAllBankInfos().Cast<BankInfo?>().FirstOrDefault(b => b!.Value.Name == name);

    [Fact]
    public void A_bank_comes_with_its_first_event_and_goes_when_nobody_needs_it() {
        Begin();
        int ends = 0;
        uint waits = AudioManager.PostEvent2D("Bell", () => ends++);
        // Numbers from 1 to 9999 belong to events that wait for a bank. Once the bank is loaded,
        // the next post gets a number above 1,000,000 right away.
        Assert.InRange(waits, 1u, 9999u);
        Assert.Equal(BankLoadState.Downloading, Bank("Town.bnk")!.Value.State);
        Frames(5);
        Assert.True(AudioManager.PostEvent2D("Bell") > 1_000_000);
        // Both bells still sound after 5 frames, and each holds the bank once. Half a second later
        // both are over, but ends is 1, because just the first post had a callback.
        Assert.Equal(2, Bank("Town.bnk")!.Value.RefCount);
        Frames(30);
        Assert.Equal((1, 0, 0), (ends, Playing, Bank("Town.bnk")!.Value.RefCount));
        // Nine seconds without use are not enough to unload the bank. The refused post then starts
        // the time anew: the bank is still there 9 seconds after it and gone after 13.
        Frames(9, 1);
        var gone = new SceneObject("Gone");
        gone.DestroyNow();
        Assert.Equal(0u, Manager.PostEvent("Bell", gone));
        Frames(9, 1);                                   // who asks in vain may ask again
        Assert.NotNull(Bank("Town.bnk"));
        Frames(4, 1);
        Assert.Null(Bank("Town.bnk"));
        // The first bank stays, however long nobody asks for it.
        Assert.NotNull(Bank("Init.bnk"));
        var spark = new SceneObject("Spark");
        AudioManager.PostEvent("Bell", spark.Transform);
        spark.DestroyNow();                             // sooner than its sound could come
        Frames(8);
        Assert.Equal(BankLoadState.Loaded, Bank("Town.bnk")!.Value.State);      // that of the next one can
        Assert.Equal(0u, AudioManager.PostEvent2D("Gong"));
    }

    [Fact]
    public void A_name_that_no_bank_has_is_told_once() {
        Begin();
        var told = new List<string>();
        // Collects warnings alone, since other kinds of messages may come in between. Log.Written
        // is static and outlives the test, so the handler has to be taken off again.
        void Note(string text, string stack, LogKind kind) { if (kind == LogKind.Warning) told.Add(text); }
        Log.Written += Note;
        for (int i = 0; i < 2; i++) Assert.Equal(0u, AudioManager.PostEvent2D("Bel"));
        Log.Written -= Note;
        Assert.Equal(["No bank has the sound event \"Bel\": write \"Bell\""], told);
    }

    [Fact]
    public void What_is_asked_for_before_the_sounds_have_started_is_heard_then() {
        var told = new List<string>();
        void Note(string text, string stack, LogKind kind) { if (kind == LogKind.Warning) told.Add(text); }
        Log.Written += Note;
        // Numbers for waiting are given out even before Init. Of the four events posted here two
        // are heard: both loops. "Gate_Loop" is stopped while it waits, and "Lop" is told as
        // unknown once the lists of names are there.
        Assert.InRange(AudioManager.PostEvent2D("Loop"), 1u, 9999u);
        Assert.InRange(AudioManager.Play3DSound("Loop", new(3, 0, 0)), 1u, 9999u);
        AudioManager.PostEvent2D("Gate_Loop");
        AudioManager.PostEvent2D("Lop");
        AudioManager.StopEvent("Gate_Loop");
        Assert.False(AudioManager.Instance.IsInited);
        Begin();
        Frames(10);
        Log.Written -= Note;
        Assert.True(AudioManager.Instance.IsInited);
        Assert.Equal(2, Playing);
        Assert.Equal(["No bank has the sound event \"Lop\": write \"Loop\""], told);
    }

    [Fact]
    public void Whatever_begins_before_the_first_bank_is_held_and_no_more_than_20() {
        // Has to be set before Begin, which asks for this bank.
        HeldBack = "Init.bnk";
        Begin();
        var order = new List<int>();
        // The numbers count up from 1 in the order of the posts. The 21st event finds no room and
        // gets 0.
        for (uint i = 1; i <= 20; i++) Assert.Equal(i, AudioManager.PostEvent2D(i == 1 ? "Loop" : "Bell"));
        Assert.Equal(0u, AudioManager.PostEvent2D("Bell"));
        // Takes away the 19 bells that wait, so the one loop is left to play after Deliver.
        AudioManager.StopEvent("Bell");                 // it reaches those that wait
        Manager.CallAfterInit(() => order.Add(1));
        // A callback that throws is logged and must not keep the later ones from running, so the
        // order still ends with 2.
        Manager.CallAfterInit(static () => throw new InvalidOperationException("mine"));
        Manager.CallAfterInit(() => order.Add(2));
        Deliver();
        Frames(10);
        Assert.Contains("mine", TakeError());
        Assert.Equal([1, 2], order);
        Assert.Equal(1, Playing);
    }

    [Fact]
    public void A_stop_reaches_an_event_that_still_waits() {
        Begin();
        HeldBack = "Town.bnk";
        var gate = new SceneObject("Gate");
        var gone = new SceneObject("Gone");
        // Four loops wait for one bank. The first is stopped and the third loses its object before
        // the bank comes, so two are heard: the second and the one at a place.
        uint first = AudioManager.PostEvent("Loop", gate.Transform), second = AudioManager.PostEvent("Loop", gate.Transform);
        AudioManager.PostEvent("Loop", gone.Transform);
        uint place = AudioManager.Play3DSound("Loop", new(3, 0, 0));
        Assert.True(AudioManager.StopEventByPlayingId(first));
        Assert.False(AudioManager.StopEventByPlayingId(first));
        // A place can be moved while its sound waits; the sound then begins at X = 5 instead of 3.
        AudioManager.SetObjectPosition(place, new(5, 0, 0));
        AudioManager.StopEvent(0, gate);                // no event at all
        gone.DestroyNow();
        Deliver();
        Frames(6);
        Assert.Equal(2, Playing);
        Assert.Equal(new Vector3(5, 0, 0), Sound.Playback!.Point(1)!.Position);
        Assert.True(AudioManager.StopEventByPlayingId(second));     // the number that it waited with still counts
        Frames(50);
        AudioManager.StopEventByPlayingId(place);
        Frames(50);
        Assert.Equal(0, Playing);
        AudioManager.Play3DSound("Bell", default);
        Assert.NotNull(Sound.Playback.Point(1));        // places are used again
        Assert.Null(Sound.Playback.Point(2));
    }

    [Fact]
    public void Some_events_bring_others_along() {
        Begin();
        var gate = new SceneObject("Gate");
        AudioManager.PostEvent("AMB_Town", gate.Transform);
        Frames(10);
        // "AMB_Town" has started "Play_Amb" too. Each of the two is stopped by its own name, so
        // that "Gate_Loop" is alone afterwards.
        Assert.Equal(2, Playing);
        Assert.True(Manager.StopEvent("AMB_Town", gate));
        Assert.True(Manager.StopEvent("Play_Amb", gate));
        AudioManager.PostEvent("Gate_Loop", gate.Transform);
        Frames(5);
        Assert.Equal(1, Playing);
        // With autoExecute the stop starts the closing sound, so Playing is still 1 two frames
        // later and falls to 0 when that one has ended.
        Assert.True(Manager.StopEvent("Gate_Loop", gate, autoExecute: true));       // "Gate_End" is heard
        Frames(2);
        Assert.Equal(1, Playing);
        Frames(30);
        Assert.Equal(0, Playing);
    }

    /// <summary>
    /// Three ways to fail: the file is told to be missing, it breaks off after 200 bytes, or no
    /// answer comes for 62 seconds. Each time the first answer has to be false, and a later request
    /// has to get the bank.
    /// </summary>
    [Theory]
    [InlineData("missing")]
    [InlineData("cut")]
    [InlineData("late")]
    public void A_bank_that_does_not_come_is_asked_for_anew(string how) {
        Begin();
        string file = Banks + "/Town.bnk", kept = file + ".kept";
        File.Copy(file, kept);
        if (how == "cut") File.WriteAllBytes(file, File.ReadAllBytes(kept)[..200]);
        else HeldBack = "Town.bnk";
        var answers = new List<bool>();
        // At once, inside of the answer.
        void Ask(bool success, string name) {
            answers.Add(success);
            // Asks again after the first answer alone; otherwise a bank that keeps failing would
            // be asked for without end.
            if (answers.Count == 1) Manager.LoadBankAsync(name, null, Ask);
        }
        AudioManager.PostEvent2D("Loop");
        Manager.LoadBankAsync("Town.bnk", null, Ask);
        if (how == "late") Frames(62, 1);
        if (how == "missing") Deliver(exist: false);
        Frames(4);
        Assert.NotEmpty(Errors);
        Assert.False(answers[0]);
        if (how == "cut") File.Copy(kept, file, overwrite: true);
        Deliver();                                      // the first answer of a late file counts for nobody
        Frames(6);
        AudioManager.PostEvent2D("Loop");
        Frames(6);
        // One and not two: the loop that waited for the failed bank is given up, and the one
        // posted afterwards plays.
        Assert.Equal(1, Playing);
        Errors.Clear();
    }

    [Fact]
    public void Samples_of_others_play_until_they_are_stopped() {
        Begin();
        // Returns true each time, so the sound has no end of its own and lasts until it is
        // stopped.
        static bool Fill(uint playing, int channel, float[] samples) { Array.Fill(samples, 0.5f); return true; }
        // The first input is stopped by its number and the second by StopAll, both while the bank
        // is on its way. The RefCount of 1 further down shows that neither of them holds the bank
        // any more.
        uint early = Manager.PostAudioInputEvent("Film", null, Fill);
        Assert.True(Manager.StopAudioInputEvent(early));
        Manager.PostAudioInputEvent("Film", null, Fill);
        AudioManager.StopAll();
        uint film = Manager.PostAudioInputEvent("Film", null, Fill);
        Frames(6);
        Assert.Equal((1, 1), (Playing, Bank("Play_Amb.bnk")!.Value.RefCount));
        Assert.True(Manager.StopAudioInputEvent(film));
        Frames(2);
        // Without a callback that fills in samples there is nothing to play, and the post gives 0.
        Assert.Equal((0, 0, 0u), (Playing, Bank("Play_Amb.bnk")!.Value.RefCount, Manager.PostAudioInputEvent("Film", null, null)));
    }

    [Fact]
    public void Banks_come_from_the_folder_of_the_start() {
        // DeviceGrade is static and shared with the other tests of the process, so it is put back
        // in the finally, also when an assertion fails.
        var grade = AD_WwiseManager.DeviceGrade;
        try {
            Begin(untilReady: false);
            AudioManager.PreloadBank(["Town.bnk"]);     // sooner than the sound engine
            Frames(8);
            Assert.Equal(BankLoadState.Loaded, Bank("Town.bnk")!.Value.State);
            AD_WwiseManager.DeviceGrade = static () => 4;               // the player chooses finer pictures
            // Were the folder chosen anew for each bank, "Play_Amb" would now wait for this held
            // one. It plays, so its bank came from the folder chosen at the start.
            HeldBack = "Android_ExHigh";
            AudioManager.PostEvent2D("Play_Amb");
            Frames(6);
            Assert.Equal(1, Playing);
            AudioManager.Instance.Uninit();             // and begins anew: there are no finer sounds
            Begin();
            Assert.Equal("Android", AD_WwiseManager.GetPlatformFolder());
            AudioManager.PostEvent2D("Loop");
            Frames(6);
            Assert.Equal(1, Playing);
        } finally { AD_WwiseManager.DeviceGrade = grade; }
    }

    [Fact]
    public void Whoever_hears_of_a_late_bank_may_end_everything() {
        Begin();
        HeldBack = ".bnk";
        var answers = new List<string>();
        void Ask(bool success, string name) {
            answers.Add(name);
            // Runs inside the answer for the first bank, while the second still waits for its own.
            // That one must get no answer after the end, so a single name is noted.
            AudioManager.Instance.Uninit();
        }
        Manager.LoadBankAsync("Town.bnk", null, Ask);
        Manager.LoadBankAsync("Voices.bnk", null, Ask);
        Frames(62, 1);
        Assert.Equal(["Town.bnk"], answers);
        Assert.Contains("Town.bnk", TakeError());
    }

    [Fact]
    public void A_restart_in_the_middle_of_a_tune_begins_anew() {
        Begin();
        // Each end posts the next loop. If the end that Uninit brings about did so as well, a loop
        // would wait for the next start, and Playing would not be 0 there.
        AudioManager.PostEvent2D("Loop", static () => AudioManager.PostEvent2D("Loop"));        // again and again
        Frames(6);
        Assert.Equal(1, Playing);
        AudioManager.Instance.Uninit();
        Assert.False(Sound.IsOpen);
        // The second Uninit comes while the start is still under way, and that must leave neither
        // a sound nor a second SoundStarter behind.
        Begin(untilReady: false);
        AudioManager.Instance.Uninit();
        Begin();
        Assert.Equal(0, Playing);
        Assert.Single(Scene.FindAll<SoundStarter>());
        AudioManager.PostEvent2D("Loop");
        Frames(6);
        Assert.Equal(1, Playing);

        AudioManager.ReloadBank();
        AudioManager.PostEvent2D("Bell");               // held until the first bank is back
        // Turns false at once with ReloadBank, before a frame has run, and is true again within 12
        // frames.
        Assert.False(Manager.CheckWwiseInit());
        Frames(12);
        Assert.True(Manager.CheckWwiseInit());
        Assert.Equal(1, Playing);
    }

    [Fact]
    public void A_quiet_frame_makes_no_objects() {
        Begin();
        var on = new SceneObject("Gate");
        AudioManager.PostEvent("Loop", on.Transform);
        // Lets the bank arrive and the loop begin first, since loading does make objects.
        Frames(10);
        Assert.Equal(0, LeastAllocated(static () => { for (int i = 0; i < 100; i++) AudioManager.Update(); }));
    }

    [Fact]
    public void Names_lead_to_ids_and_broken_lists_throw() {
        // The event "AMB_" leads to "Play_Amb", so dataAfterEvents has one entry, from 4294967295
        // to 2. The large Id is the highest that a uint can hold. The empty Media list becomes
        // null, so whoever reads WemInfoList has to expect that.
        WwiseDefine.LoadDefineData("""
            {
                "Events": [
                    { "Id": 4294967295, "Name": "AMB_", "Guid": "", "Bank": 1 },
                    { "Id": 2, "Name": "Play_Amb", "Guid": "", "Bank": 1 }
                ],
                "Banks": [ { "Id": 1, "Name": "A.bnk", "Guid": "", "Bank": 1, "Media": [] } ]
            }
            """u8.ToArray());
        Assert.Equal([2u], WwiseDefine.dataAfterEvents[uint.MaxValue]);
        Assert.Single(WwiseDefine.dataAfterEvents);
        Assert.Null(WwiseDefine.dataBanks[1].WemInfoList);
        // In turn: an Id written as text, an event without a Guid, and one name for two Ids.
        string[] faulty = [
            """{ "Id": "1", "Name": "A", "Guid": "", "Bank": 1 }""",
            """{ "Id": 1, "Name": "A", "Bank": 1 }""",
            """{ "Id": 1, "Name": "A", "Guid": "", "Bank": 1 }, { "Id": 2, "Name": "A", "Guid": "", "Bank": 1 }"""
        ];
        foreach (string events in faulty)
            Assert.ThrowsAny<Exception>(() => WwiseDefine.LoadDefineData(System.Text.Encoding.UTF8.GetBytes($$"""{ "Events": [ {{events}} ] }""")));
        // A list with neither events nor banks is read without an exception, unlike those above.
        WwiseDefine.LoadDefineData("{}"u8.ToArray());
        Assert.Contains("Play_Amb", TakeError());
    }
}
