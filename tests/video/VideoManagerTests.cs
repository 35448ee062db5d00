/*
 * Checks VideoManager from the request for a file to the end of the film, along with the bridge
 * that carries a film's sound into the game's mixer and the reader of sample rates in MP4 files. A
 * play request asks the replaced loader for a path; the test answers through Films or later
 * through OnTheirWay, and the callbacks write into Told. Tests that must see or hear a film return
 * early where VideoPlayer isn't available. Waiting goes through Until, which also keeps the audio
 * running.
 */
using System.Buffers.Binary;
using Builder;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Sounds;
using Engine.Videos;
using Vexmoor.Base;

namespace Client.Tests.Video;

public sealed class VideoManagerTests : VideoTest {
    readonly VideoManager films;

    public VideoManagerTests() => (films = VideoManager.Instance).Init();

    /// <summary>
    /// The last argument starts the film as soon as it is ready; with false it waits, paused, for
    /// Resume.
    /// </summary>
    void Play(string name, int channel = 0, bool loop = false) =>
        films.PlayByChannel(channel, name, "", Tell(name + " started"), Tell(name + " finished"), loop, true);

    [Fact]
    public void A_film_is_seen_on_a_mesh_heard_through_the_mixer_and_ends() {
        if (!VideoPlayer.Available) return;
        Begin();
        var wall = new SceneObject("wall");
        wall.Add<MeshRenderer>();
        films.SetDisplayTargetToMeshByChannel(1, wall.Transform);
        // Twenty pictures at ten a second last 2 seconds, the duration asked for at the end.
        Films["a.avi"] = Save("a.avi", Film(20));
        Play("a.avi", 1);
        Assert.True(Until(() => wall.Get<VideoDisplay>()!.Player!.Picture != null));
        Assert.True(Until(() => Sound.Figures.PeakLeft > 0.05f));
        Assert.True(wall.Get<VideoDisplay>()!.Player!.Muted);               // it is heard once
        films.PauseByChannel(1);
        Assert.Equal((true, false), (films.IsPausedByChannel(1), films.IsPlayingByChannel(1)));
        // Waits for silence, so that the next peak can only come from the sound that was resumed.
        Until(() => Sound.Figures.PeakLeft == 0);
        films.ResumeByChannel(1);
        Assert.True(Until(() => Sound.Figures.PeakLeft > 0.05f));           // a pause doesn't end its sound
        Assert.True(Until(() => Told.Contains("a.avi finished")));
        Assert.Equal(["a.avi started", "a.avi finished"], Told);
        Assert.Equal(2, films.GetDurationByChannel(1), 0.1);
    }

    /// <summary>Else it would be heard too fast or too slow.</summary>
    [Fact]
    public void A_film_is_heard_once_its_rate_is_known() {
        if (!VideoPlayer.Available) return;
        Begin();
        var player = new SceneObject("film").Add<VideoPlayer>();
        var bridge = player.SceneObject.Add<KinoraWwiseBridge>();
        player.Open(Save("a.avi", Film(30)));
        bridge.StartBridge(player);
        Assert.True(Until(static () => Playing == 2));      // the film's own sound, which is muted, and that of the game
        bridge.StopBridge();
        player.Close();
        Assert.True(Until(static () => Playing == 0));
        // Opened without starting. The bridge must stay silent until Play, though it is already
        // running.
        player.Open(Save("b.avi", Film(30)), false);
        bridge.StartBridge(player);
        // Until has no time limit to pass, so the audio is updated by hand here while nothing is
        // expected for half a second.
        Assert.False(App.RunUntil(static () => { Client.Audio.AudioManager.Update(); return Playing > 0; }, 0.5f));
        player.Play();
        Assert.True(Until(static () => Playing == 2));
    }

    /// <summary>The next one asks for it again.</summary>
    [Fact]
    public void A_film_that_the_games_sounds_cannot_take_is_heard_by_itself() {
        if (!VideoPlayer.Available) return;
        Begin();
        var player = new SceneObject("film").Add<VideoPlayer>();
        var bridge = player.SceneObject.Add<KinoraWwiseBridge>();
        string bank = Banks + "/Play_Amb.bnk";
        // With its bank moved away the game's sound can't start. The film is muted at first, and
        // gets its own sound back once that failure is known.
        File.Move(bank, bank + ".kept");
        player.Open(Save("a.avi", Film(30)));
        bridge.StartBridge(player);
        Assert.True(player.Muted);
        Assert.True(Until(() => !player.Muted));
        Assert.Contains("Play_Amb.bnk", TakeError());
        // One failure must not settle it for later films: with the bank back, the second is muted
        // again and heard through the mixer.
        File.Move(bank + ".kept", bank);
        player.Open(Save("b.avi", Film(30)));
        bridge.StartBridge(player);
        Assert.True(Until(static () => Playing == 2));
        Assert.True(player.Muted);
    }

    [Fact]
    public void A_film_that_waits_is_begun_by_going_on_and_as_fast_as_it_was_made() {
        if (!VideoPlayer.Available) return;
        Films["a.avi"] = Save("a.avi", Film(20));
        Play("a.avi");
        Assert.True(Until(() => Told.Count == 1));
        // The rate belongs to the film that is playing. The next one on this channel begins at 1
        // again, as the last line of the test checks.
        films.SetSpeedRate(8);
        films.PlayByChannel(0, "a.avi", "", Tell("begun"), Tell("ended"), false, false);
        Assert.True(Until(films.IsPaused));
        App.RunFrames(10);
        // The one entry is the start of the first film. Being replaced, it tells no end, and the
        // new one tells nothing while it waits.
        Assert.Single(Told);
        films.Resume();
        Assert.True(Until(() => Told.Count == 2));
        Assert.Equal((true, false), (films.IsPlaying(), films.IsPaused()));
        Assert.Equal(1, films.Transform.Find("VideoChannel_Main")!.SceneObject.Get<VideoPlayer>()!.Speed);
    }

    [Fact]
    public void Only_the_last_request_of_a_channel_counts() {
        Play("a.avi");
        // Two requests within one frame: only the second reaches the loader.
        Play("b.avi");
        App.RunFrames(3);
        Assert.Equal(["Videos/b.avi"], Asked);
        Play("c.avi");
        App.RunFrames(3);
        OnTheirWay["b.avi"]("");                        // too late to tell anybody
        Assert.Empty(Told);
        films.Stop();
        // The answer comes after Stop, so the film must neither begin nor tell anything.
        OnTheirWay["c.avi"](Save("c.avi", Film(10)));
        App.RunFrames(3);
        Assert.False(films.IsPlaying());
        Assert.Empty(Told);
    }

    [Fact]
    public void Who_waits_for_the_end_hears_of_what_cannot_be_played() {
        Films["gone.avi"] = "";
        // An empty path means that the download failed. The end is told without a start, so
        // whoever waits for it can go on.
        Play("gone.avi");
        App.RunFrames(3);
        Assert.Equal(["gone.avi finished"], Told);
        Assert.Contains("下载失败", TakeError());
        Play("x.avi", 7);
        Assert.Equal("x.avi finished", Told[^1]);
        Assert.Contains("非法通道值 '7'", TakeError());
        int ends = 0;
        // An invalid channel tells the end within the call itself. Repeat therefore runs twice at
        // once, and the request made from inside that callback is answered in the next frame,
        // which keeps endless repeats from filling the stack.
        void Repeat() { if (++ends < 3) films.PlayByChannel(7, "x.avi", "", null, Repeat, false, true); }
        Repeat();
        Assert.Equal(2, ends);                          // whoever plays it again there hears of the next end a frame later
        App.RunFrames(1);
        Assert.Equal(3, ends);
        // Drops the errors of the invalid channel, so that the one found below comes from the
        // broken film.
        Errors.Clear();
        Films["text.avi"] = Save("text.avi", "no film"u8.ToArray());
        Play("text.avi", 2);
        Assert.True(Until(() => Told.Count == 3));
        Assert.Contains("[KinoraAdapter] MediaPlayer 错误!", TakeError());
    }

    [Fact]
    public void A_batch_is_complete_once_all_have_come_or_failed() {
        (Films["a"], Films["b"]) = ("there", "");
        // Here a is there, b fails at once and c is still on its way, so the batch waits for c
        // alone.
        films.DownloadMultipleFiles(["a", "b", "c"], ["", "", ""], Tell("all"));
        Assert.Empty(Told);
        OnTheirWay["c"]("there");
        // An empty batch, and one whose lists differ in length, are over at once. Their callbacks
        // still run, just once.
        films.DownloadMultipleFiles([], [], Tell("none"));
        films.DownloadMultipleFiles(["a"], [], Tell("wrong"));
        Assert.Equal(["all", "none", "wrong"], Told);
        TakeError();
    }

    [Fact]
    public void A_frame_without_films_takes_no_memory() => Assert.Equal(0, LeastAllocated(static () => App.RunFrames(20)));

    /// <summary>
    /// Builds one box of an MP4 file: a big-endian length that counts its own 8 byte head, four
    /// letters for the kind, then the content. An empty box is thus 8 long.
    /// </summary>
    static byte[] Box(string kind, params byte[][] content) {
        byte[] all = [.. content.SelectMany(static c => c)], box = new byte[8 + all.Length];
        BinaryPrimitives.WriteInt32BigEndian(box, box.Length);
        System.Text.Encoding.ASCII.GetBytes(kind, box.AsSpan(4));
        all.CopyTo(box, 8);
        return box;
    }

    /// <summary>
    /// A rate of 0 means that none was found. Damaged or unusual lengths must lead there, not to an
    /// error or an endless walk.
    /// </summary>
    [Theory]
    [InlineData("plain", 44100)]
    [InlineData("large data before it", 44100)]
    [InlineData("data to the end", 0)]
    [InlineData("box smaller than its head", 0)]
    [InlineData("cut", 0)]
    public void The_rate_of_a_sound_stands_in_its_file(string kind, int rate) {
        byte[] sound = new byte[28];
        // The rate stands 24 bytes into the content of the sound entry, as the whole part of a
        // 16.16 number.
        BinaryPrimitives.WriteUInt16BigEndian(sound.AsSpan(24), 44100);
        byte[] head = Box("moov", Box("udta"), Box("trak", Box("mdia", Box("minf", Box("stbl", Box("stsd", new byte[8], Box("mp4a", sound)))))));
        // A length of 1 says that the real one follows in 64 bits: 8 for the head, 8 for that
        // length and 4 of data make 20.
        byte[] large = [0, 0, 0, 1, .. "mdat"u8, 0, 0, 0, 0, 0, 0, 0, 20, 1, 2, 3, 4];
        // A length of 0 reaches to the end of the file, so the moov behind it counts as data. A
        // length of 4 can't even hold the head. Cutting 6 bytes leaves 22 of the entry's 28, too
        // few to reach the rate.
        byte[] file = kind switch {
            "large data before it" => [.. large, .. head],
            "data to the end" => [0, 0, 0, 0, .. "mdat"u8, .. head],
            "box smaller than its head" => [0, 0, 0, 4, .. "free"u8, .. head],
            "cut" => head[..^6],
            _ => head
        };
        Assert.Equal(rate, Mp4SampleRate.Read(Save("a.mp4", file)));
    }
}
