/*
 * Follows sounds from their source files and bank descriptions to what can be heard. A typical
 * test writes recordings and JSON, builds and loads the bank, posts events, lets time pass with
 * Hear and measures peak and pitch of the left channel. Pitches are chosen so that each possible
 * outcome sounds different. Others damage a recording, a description or a bank and check the
 * message, the result and the silence. Sound is static, so tests stop earlier sounds before they
 * measure anew.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Scenes;
using Engine.Sounds;

namespace Engine.Tests.Sounds;

public class BankTests : SoundTest {
    [Theory, InlineData(""), InlineData(", \"streamed\": true")]
    public void Compressed_recordings_play_at_their_pitch(string how) {
        using var file = typeof(BankTests).Assembly.GetManifestResourceStream("tone.ogg")!;
        var bytes = new byte[file.Length];
        file.ReadExactly(bytes);
        Write("tone.ogg", bytes);
        Load($$"""{ "events": { "Tone": [ { "play": { "file": "tone.ogg"{{how}} } } ] } }""");
        uint ended = 0;
        Post("Tone", ended: id => ended = id);
        Assert.True(App.RunUntil(() => { Hear(1); return Peak(Left) > 0.1f; }));        // streams begin when their first block is read
        Hear(20);
        Assert.Equal(440, Pitch(Left), 1f);
        // The tone's peak is about 0.488; the margin leaves room for lossy compression.
        Assert.Equal(16000 / 32768f, Peak(Left), 0.03f);
        Hear(60);
        Assert.NotEqual(0u, ended);
    }

    [Fact]
    public void A_damaged_recording_takes_no_more_memory_than_a_whole_one() {
        using var file = typeof(BankTests).Assembly.GetManifestResourceStream("tone.ogg")!;
        var bytes = new byte[file.Length];
        file.ReadExactly(bytes);
        // In a Vorbis comment header the signature is followed by the length of the vendor text,
        // the text itself and then the number of comments. With a vendor text of 20 bytes, that
        // number sits 24 bytes after the signature.
        int comments = bytes.AsSpan().IndexOf("\x03vorbis"u8) + 7, count = comments + 4 + BitConverter.ToInt32(bytes, comments);
        BitConverter.TryWriteBytes(bytes.AsSpan(count), 0x0FFFFFFF);    // so many follow, it says
        // Finds the Ogg page around the header. Its fixed part has 27 bytes, the last of which
        // says how many segment sizes follow; the page ends after their sum. Two segments of 255
        // and 45 bytes give 27 + 2 + 300 = 329 bytes.
        int page = bytes.AsSpan(0, comments).LastIndexOf("OggS"u8), end = page + 27 + bytes[page + 26];
        for (int i = 0; i < bytes[page + 26]; i++) end += bytes[page + 27 + i];
        // The checksum field counts as zero while the sum is formed. The sum has to be renewed,
        // since a decoder that verifies it would drop the altered page and not get as far as the
        // false count.
        bytes.AsSpan(page + 22, 4).Clear();
        uint sum = 0;
        foreach (byte b in bytes.AsSpan(page..end)) {
            sum ^= (uint)b << 24;
            // A CRC taken from the highest bit down: the shift comes first, and the polynomial is
            // mixed in only if the bit shifted out was 1, as the factor is either 0 or 1.
            for (int bit = 0; bit < 8; bit++) sum = sum << 1 ^ (sum >> 31) * 0x04C11DB7;
        }
        BitConverter.TryWriteBytes(bytes.AsSpan(page + 22), sum);
        // Counts managed memory of this thread alone. Believing the false count, 268,435,455,
        // would cost about 2 GB for an array of references, far beyond the limit.
        long before = GC.GetAllocatedBytesForCurrentThread();
        Assert.True(Samples.Decode(bytes).Frames > 10_000);
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - before, 0, 50_000_000);
    }

    [Fact]
    public void Any_of_several_sounds_is_another_one_each_time() {
        Write("low.wav", Tone(1, 220));
        Write("high.wav", Tone(1, 880));
        Load("""{ "events": { "Step": [ { "play": { "any": ["low.wav", "high.wav"] } } ] } }""");
        float last = 0;
        for (int i = 0; i < 8; i++) {
            Sound.StopAll();
            App.RunFrames(2);
            Post("Step");
            Hear(10);
            // Arguments are evaluated from left to right, so the old value is read before the new
            // one is stored. 220 Hz becomes 2 and 880 Hz becomes 9, and both differ from the
            // initial 0.
            Assert.NotEqual(last, last = MathF.Round(Pitch(Left) / 100));
        }
    }

    [Fact]
    public void Parameters_choices_and_buses_are_heard() {
        Write("low.wav", Tone(1, 220));
        Write("high.wav", Tone(1, 880));
        // Song passes through Band into Music, whose curve turns Volume_Music from 0 to 100 into a
        // volume from 0 to 1. Starting at 50, it halves the song.
        var project = Load("""
            { "parameters": { "Volume_Music": 50, "Speed": 0 }, "groups": { "Ground": ["Stone", "Grass"] },
              "buses": { "Music": { "curves": [ { "by": "Volume_Music", "volume": [[0, 0], [100, 1]] } ] }, "Band": { "into": "Music" } },
              "events": {
                "Step": [ { "play": { "by": "Ground", "cases": { "Stone": "low.wav", "Grass": "high.wav" } } } ],
                "Song": [ { "play": { "file": "low.wav", "bus": "Band", "loops": true, "curves": [ { "by": "Speed", "pitch": [[0, 1], [1, 2]] } ] } } ],
                "Lost": [ { "play": { "file": "low.wav", "loops": true } } ],
                "Go_Grass": [ { "set": "Ground", "to": "Grass" }, { "set": "Volume_Music", "to": 100 } ] } }
            """);
        Assert.Equal(["Ground", "Stone", "Grass"], project.Groups.Select(static g => g.Name));
        uint ground = Sound.IdOf("Ground"), volume = Sound.IdOf("Volume_Music");
        // Clears away what still sounds, so that the pitch belongs to the new step only.
        float Stepped(SceneObject? on) { Sound.StopAll(); App.RunFrames(2); Post("Step", on); Hear(10); return Pitch(Left); }
        SceneObject a = At(1), b = At(2);
        Assert.Equal(220, Stepped(a), 1f);              // nothing chosen: the first
        // Names match regardless of case. The refused choices below must leave this one as it is,
        // which the 880 then confirms.
        Assert.True(Sound.Choose(ground, Sound.IdOf("grass"), a));
        Assert.False(Sound.Choose(ground, Sound.IdOf("Snow"), a));
        Assert.False(Sound.Choose(Sound.IdOf("Weather"), 1));
        Assert.Equal(880, Stepped(a), 1f);
        Assert.Equal(220, Stepped(b), 1f);

        Sound.StopAll();
        Post("Song", a);
        Hear(2);
        Hear(10);
        // Half of the tone's own 0.5, because the parameter stands at 50. The short Hear before
        // the longer one keeps the start out of the measurement.
        Assert.Equal(0.25f, Peak(Left), 0.005f);
        Post("Go_Grass");
        Hear(3);
        Hear(10);
        Assert.Equal(0.5f, Peak(Left), 0.005f);
        // Go_Grass was posted without an object, so its choice reaches b, which has none of its
        // own.
        Assert.Equal(880, Stepped(b), 1f);
        Post("Song", a);
        Sound.SetParameter(Sound.IdOf("Speed"), 1, a);  // its own value wins
        Sound.SetParameter(Sound.IdOf("Speed"), 0);
        // The step on b would otherwise mix with the song, whose pitch is 220 doubled by the
        // object's own Speed of 1.
        Sound.StopOn(b);
        Hear(3);
        Hear(10);
        Assert.Equal(440, Pitch(Left), 2f);
        Assert.True(Sound.GetParameter(volume, out float common) && common == 100);
        Assert.True(Sound.GetParameter(Sound.IdOf("Speed"), out float own, a) && own == 1);
        Assert.False(Sound.GetParameter(Sound.IdOf("Nothing"), out _));
    }

    [Fact]
    public void What_was_set_before_the_bank_counts_from_its_load_on() {
        Write("low.wav", Tone(1, 220));
        Write("high.wav", Tone(1, 880));
        var thing = At(0);
        // False because no bank knows the group yet, but the choice is kept for later.
        Assert.False(Sound.Choose(Sound.IdOf("Ground"), Sound.IdOf("Grass"), thing));
        Sound.SetParameter(Sound.IdOf("Speed"), 0.5f);
        Assert.False(Sound.GetParameter(Sound.IdOf("Speed"), out _));
        Load("""
            { "parameters": { "Speed": 1 }, "groups": { "Ground": ["Stone", "Grass"] },
              "events": { "Step": [ { "play": { "by": "Ground", "cases": { "Stone": "low.wav", "Grass": "high.wav" }, "curves": [ { "by": "Speed", "pitch": [[0, 0], [1, 1]] } ] } } ] } }
            """);
        Post("Step", thing);
        Hear(10);
        // Grass at 880 Hz times the 0.5 set beforehand. Had the bank's default Speed won, it would
        // be 880; had the choice been lost, 110.
        Assert.Equal(440, Pitch(Left), 1f);
    }

    [Fact]
    public void An_echo_rings_on_and_sends_reach_it() {
        Write("tone.wav", Tone(0.2f));
        Load("""
            {
                "buses": { "Cave": { "reverb": 1 }, "Silent": { "curves": [ { "by": "Off", "volume": [[0, 0]] } ] } },
                "parameters": { "Off": 0 },
                "events": { "Dry": [ { "play": "tone.wav" } ], "Sent": [ { "play": { "file": "tone.wav", "bus": "Silent" } } ] }
            }
            """);
        var thing = At(0);
        Post("Dry", thing);
        // Peak covers the latest Hear, so the tone passes in the first one and the second shows
        // that nothing rings on without a send.
        Hear(14);
        Hear(5);
        Assert.Equal(0, Peak(Left));
        Sound.SetSends(thing, [new(0, 1), new(Sound.IdOf("Cave"), 1)]);
        // The Silent bus has volume 0, so whatever is heard now has come by way of the sends.
        Post("Sent", thing);
        Hear(14);
        float heard = Peak(Left);
        Hear(10);
        float early = Peak(Left);
        Hear(60);
        Hear(10);
        Assert.True(heard is > 0.05f and < 1 && early > 0.01f, $"{heard} {early}");
        // The echo must still be there, but have faded to less than a hundredth of its earlier
        // strength.
        Assert.InRange(Peak(Left), 1e-7f, early / 100);
    }

    [Fact]
    public void Banks_follow_the_language_and_the_patch_folder() {
        foreach (var (language, pitch) in new[] { ("English", 300), ("Korean", 600) }) Write($"{language}/hello.wav", Tone(1, pitch));
        Write("Test.bank.json", """{ "events": { "Play_Hello": [ { "play": "{language}/hello.wav" } ] } }""");
        Write("English/call.wav", Tone());
        Write("More.bank.json", """
            { "events": {
                "Play_Call": [ { "play": "{language}/call.wav" } ],
                "Play_Tune": [ { "play": "tune.wav" } ] } }
            """);
        Write("tune.wav", Tone());
        var project = SoundProject.Build(Path.Combine(TemporaryFolder, "source"), Banks);
        // One spoken file is enough to have the whole More bank built for each language, tune
        // included. That the Korean call is missing gives a note, not a failure.
        Assert.Equal(["English/More.bnk", "Korean/More.bnk", "English/Test.bnk", "Korean/Test.bnk"], project.Banks.Select(static b => b.Path));
        Assert.Collection(project.Notes,
            static note => Assert.StartsWith("More.bank.json(2): \"{language}/call.wav\" is spoken, so all of this bank comes anew", note.Message),
            static note => Assert.StartsWith("More.bank.json(2): there is no \"Korean/call.wav\"", note.Message));
        var order = new List<string>();
        Sound.Language = "Korean";
        var load = Sound.LoadBank("Test.bnk");
        load.Completed += () => { order.Add("loaded"); Post("Play_Hello"); };
        // A second request while the first is under way: it completes after it and reports that
        // the bank is there already.
        var again = Sound.LoadBank("Test.bnk");
        again.Completed += () => order.Add("again");
        Assert.True(App.RunUntil(() => again.IsDone));
        Assert.Equal(["loaded", "again"], order);
        Assert.Equal((SoundResult.Success, SoundResult.AlreadyLoaded), (load.Result, again.Result));
        Hear(10);
        Assert.Equal(600, Pitch(Left), 1f);

        string patch = Path.Combine(TemporaryFolder, "patch");
        Sound.AddFolder(patch);                         // it appears later
        Directory.CreateDirectory(patch);
        // The English bank goes into the patch folder without a language folder. The 300 Hz at the
        // end, with Korean still set, shows that the patch comes first.
        File.Copy(Path.Combine(Banks, "English/Test.bnk"), Path.Combine(patch, "Test.bnk"));
        int ends = 0;
        Post("Play_Hello", null, _ => ends++);
        var unload = Sound.UnloadBank("Test.bnk");
        unload.Finish();
        Hear(2);
        Hear(2);
        // Unloading cuts the sound off, still reports its end once, and makes the event unknown,
        // for which Post returns 0.
        Assert.Equal((0f, 1, 0u), (Peak(Left), ends, Post("Play_Hello")));
        Sound.LoadBank("Test.bnk").Finish();
        Post("Play_Hello");
        Hear(10);
        Assert.Equal(300, Pitch(Left), 1f);
    }

    [Fact]
    public void Streamed_files_play_in_full_and_loop() {
        Write("song.wav", Tone(1.5f, 330, ", \"stereo\": true"));
        var project = Load("""
            {
                "events": {
                    "Song": [ { "play": { "file": "song.wav", "streamed": true } } ],
                    "Loop": [ { "play": { "file": "song.wav", "streamed": true, "loops": true } } ]
                }
            }
            """);
        // Both events use the same recording, which is stored once, as a file beside the bank.
        Assert.True(File.Exists(Path.Combine(Banks, Assert.Single(project.Media).Path)));
        int ends = 0;
        Post("Song", null, _ => ends++);
        // Sixty counts of Hear make up one unit of Tone's length: 1.5 lasts 90 counts, so the song
        // still plays after 89 and is over after 92.
        Hear(89);
        Assert.Equal((330f, 0), (MathF.Round(Pitch(Left)), ends));
        Hear(3);
        Assert.Equal(1, ends);
        uint loop = Post("Loop");
        // More than two rounds of 90 counts, so the sound has gone past its end and begun again.
        Hear(200);
        Assert.Equal(330, Pitch(Left), 1f);
        Sound.Stop(loop);
        Hear(2);
        Hear(2);
        Assert.Equal(0, Peak(Left));
        // Stopping must have closed the file by now, as Windows may refuse to delete one that is
        // open.
        File.Delete(Path.Combine(Banks, project.Media[0].Path));
        Post("Song", null, _ => ends++);                // silent, and over
        App.RunFrames(1);
        Assert.Equal(2, ends);
    }

    /// <summary>
    /// Source text, the line to be blamed and a part of the message. Lines are counted from 1, so
    /// two line breaks before the fault make it 3. The names in the last case differ but hash to
    /// the same id.
    /// </summary>
    public static TheoryData<string, int, string> Faults => new() {
        { "{ \"events\": {\n \"A\": [ { \"play\": \"none.wav\" } ] } }", 2, "there is no sound" },
        { "{ \"events\": { \"A\": [\n\n { \"stop\": \"B\" } ] } }", 3, "no bank has the event" },
        { "{ \"events\": { \"A\": [ { \"play\": \"broken.wav\" } ] } }", 1, "is broken" },
        { "{ \"events\": { \"A\": [ { \"play\": \"../Test.bank.json\" } ] } }", 1, "there is no sound" },
        { "{ \"events\": { \"A\": [ { \"play\": { \"any\": [] } } ] } }", 1, "nothing to choose" },
        { "{ \"events\": { \"costarring\": [], \"liquid\": [] } }", 1, "same id" },
    };

    [Theory, MemberData(nameof(Faults))]
    public void The_builder_names_faults(string text, int line, string part) {
        Write("broken.wav", "RIFF of nothing");
        Write("Test.bank.json", text);
        var fault = Assert.Throws<ContentException>(() => SoundProject.Build(Path.Combine(TemporaryFolder, "source"), Banks));
        Assert.Equal(line, fault.Line);
        Assert.Contains(part, fault.Message);
        // A failed build must not leave even an empty output folder behind.
        Assert.False(Directory.Exists(Banks));
    }

    [Fact]
    public void Bad_banks_and_clips_give_one_line_and_silence() {
        Directory.CreateDirectory(Banks);
        // Packs a bank by hand, because the builder would reject these descriptions. The entry
        // ending in /bank holds the JSON, and the clips follow under the bank's name.
        void Save(string name, string text, params (string Name, byte[] Data)[] clips) {
            var writer = new BundleWriter(name);
            writer.Add(name + "/bank", "bank", typeof(TextAsset), System.Text.Encoding.UTF8.GetBytes(text));
            foreach (var (clip, data) in clips) writer.Add($"{name}/{clip}", $"{name}/{clip}", typeof(SoundClip), data);
            using var file = File.Create(Path.Combine(Banks, name + ".bnk"));
            writer.Save(file);
        }
        var lines = new List<string>();
        Log.Written += (line, _, _) => lines.Add(line);
        SoundResult Try(string file) {
            // Emptied per attempt, so the counts below belong to a single load.
            lines.Clear();
            var request = Sound.LoadBank(file);
            request.Finish();
            return request.Result;
        }
        // Events that lead nowhere: everything else in the bank works.
        Save("Lost", """
            {
                "buses": { "Adrift": { "into": "Nowhere" }, "Round": { "into": "About" }, "About": { "into": "Round" } },
                "events": {
                    "A": [
                        { "stop": "Nobody" }, { "set": "Nothing", "to": "None" }, { "play": "gone.wav" },
                        { "play": { "file": "tone.wav", "bus": "Nowhere" } }
                    ],
                    "B": [ { "play": "tone.wav" } ]
                }
            }
            """, ("tone.wav", Tone()));
        // One line, about the missing recording. The unknown event, group and bus stay
        // unmentioned, and the two buses that lead into each other must not hang the load.
        Assert.Equal((SoundResult.Success, 1), (Try("Lost.bnk"), lines.Count));
        Assert.Contains("gone.wav", lines[0]);
        int ends = 0;
        Assert.NotEqual(0u, Post("A", null, _ => ends++));
        Hear(62);
        // The event still gets an id and ends exactly once, and playing it logs nothing further.
        Assert.Equal((0f, 1, 1), (Peak(Left), ends, lines.Count));
        Post("B");
        Hear(5);
        Assert.True(Peak(Left) > 0.4f);

        Save("Broken", """{ "events": { "C": [ { "play": "bad.ogg" } ] } }""", ("bad.ogg", "OggS and then nothing"u8.ToArray()));
        // A clip that can't be decoded costs one line but doesn't fail the bank, unlike a
        // description of the wrong shape.
        Assert.Equal((SoundResult.Success, 1), (Try("Broken.bnk"), lines.Count));
        Assert.Contains("bad.ogg", TakeError());
        Save("Wrong", "{ \"events\": 5 }");
        Assert.Equal((SoundResult.Failed, 1), (Try("Wrong.bnk"), lines.Count));
        Assert.Contains("Wrong.bnk", TakeError());
        File.WriteAllText(Path.Combine(Banks, "Text.bnk"), "no bank");
        Assert.Equal((SoundResult.Failed, 1), (Try("Text.bnk"), lines.Count));
        TakeError();
        Assert.Equal((SoundResult.Failed, 1), (Try("Missing.bnk"), lines.Count));

        // Bears the marks of a wave file but has neither format nor samples. It must give a clip
        // of length 0 instead of an exception.
        var clip = new SoundClip("RIFF____WAVEdata"u8.ToArray());
        TakeError();
        Assert.Equal(0, clip.Duration);
        Sound.StopAll();
        App.RunFrames(2);
        Sound.Play(clip);
        Hear(2);
        // Everything else was stopped before, so a count above 0 could only be the empty clip
        // failing to end.
        Assert.Equal(0, Sound.Figures.Events);
    }
}
