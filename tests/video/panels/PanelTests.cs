/*
 * Plays small films on panels in a running scene and checks what the player, its controls and the
 * shared pool make of them. MakePanel builds the panel and lets the play and stop events write
 * into Told, and the counts in Told add up over a test, so its steps can't be reordered freely.
 * Playback runs on beside the frames, so a test waits with Until for a state before it takes the
 * next step. The tests of film playback return early where VideoPlayer is not available, while
 * those of the pool's owner and of the plain functions run there as well.
 */
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;
using Engine.Videos;
using orvel.libvlc;
using orvel.libvlc.Core;

namespace Client.Tests.Video;

public sealed class PanelTests : VideoTest {
    [Fact]
    public void A_panel_plays_mutes_seeks_and_loops() {
        if (!VideoPlayer.Available) return;
        var (panel, player) = MakePanel();
        var controls = new SceneObject("controls").Add<PlayerController>();
        (controls.mediaPlayer, controls.playUrl, controls.enableLooping) = (player, Save("a.avi", Film(40)), true);
        (controls.progressSlider, controls.volumeSlider) = (new SceneObject("progress").Add<Slider>(), new SceneObject("volume").Add<Slider>());
        (controls.timeDisplayText, controls.resolutionText) = (new SceneObject("time").Add<Label>(), new SceneObject("size").Add<Label>());
        // The labels are filled from a film that is already shown, so the picture comes first and
        // two more frames let the controls catch up.
        Assert.True(Until(() => player.IsSeen));
        App.RunFrames(2);
        Assert.Matches("^[0-9]+", controls.resolutionText.Text);        // it loads no longer
        // The film lasts four seconds, so 0.1 on the slider is 0.4 seconds of real progress,
        // enough to tell playing from merely opened.
        Assert.True(Until(() => Told.Contains("play") && controls.progressSlider.Value > 0.1f));
        Assert.EndsWith("/ 00:04", controls.timeDisplayText.Text);
        controls.volumeSlider.Value = 0.8f;
        // Muting pulls the slider to 0 and the second call brings back 0.8, so the volume from
        // before has to be kept somewhere other than in the slider.
        controls.ToggleMute();
        Assert.Equal(0, controls.volumeSlider.Value);
        controls.ToggleMute();
        Assert.Equal(0.8f, controls.volumeSlider.Value);
        controls.ToggleMute();
        controls.volumeSlider.Value = 0.5f;             // she wants to hear it again
        // Asks the native player itself, since the slider alone would not prove that the sound is
        // back: 0.5 on the slider is 50 there, and moving it has ended the mute.
        var query = new ExtendedVlcPlayer(player.m_Player!);
        Assert.Equal((50, false), (query.GetVolume(), query.IsMuted()));
        // 0.9 of four seconds leaves 0.4 seconds to the end. Looping then tells one stop and a
        // second play.
        controls.SeekToPosition(0.9f);
        Assert.True(Until(() => Told.Contains("stop")));
        Assert.True(Until(() => Told.Count(static t => t == "play") == 2));
        // One stop came from the loop and one comes from here. The second call must add none, and
        // the count is read without waiting, so the event has to be told within Stop.
        controls.Stop();
        controls.Stop();
        Assert.Equal(2, Told.Count(static t => t == "stop"));
        // Stopping sets the time back to zero but keeps the length of the film.
        Assert.EndsWith("00:00 / 00:04", controls.timeDisplayText.Text);
        player.Play();
        Assert.True(Until(() => Told.Count(static t => t == "play") == 3));
        player.Pause();
        Assert.True(Until(() => player.CurrentMediaState == libvlc_state_t.libvlc_Paused));
        player.Stop();                                  // one that is held ends, too
        Assert.Equal(3, Told.Count(static t => t == "stop"));
        player.Play();
        Assert.True(Until(() => Told.Count(static t => t == "play") == 4));
        // Clearing the pool takes the native player away from a panel that is using it. The panel
        // must tell this as a stop and be able to play again afterwards.
        MediaPlayerPool.Instance.ClearPool();
        Assert.True(Until(() => Told.Count(static t => t == "stop") == 4));
        Assert.Equal(libvlc_state_t.libvlc_Stopped, player.CurrentMediaState);
        player.Play();
        Assert.True(Until(() => Told.Count(static t => t == "play") == 5));
        // A hidden panel hands its player back, so none is active and one waits. The numbers hold
        // because the pool was emptied a few steps before.
        panel.Active = false;
        Assert.Equal("活动播放器: 0, 池中播放器: 1", MediaPlayerPool.Instance.GetPoolStats());
    }

    /// <summary>What becomes of a film is told anew for each one, however quickly it goes; what the user has set stays for the next one.</summary>
    [Fact]
    public void Each_film_of_a_panel_is_told_of_and_heard_as_the_last_one() {
        if (!VideoPlayer.Available) return;
        var (panel, player) = MakePanel();
        var controls = new SceneObject("controls").Add<PlayerController>();
        controls.mediaPlayer = player;
        controls.volumeSlider = new SceneObject("volume").Add<Slider>();
        controls.progressSlider = new SceneObject("progress").Add<Slider>();
        // With no film yet the controls put the slider at 0.5, and waiting for it keeps that start
        // value from overwriting the 0.3 set next.
        Assert.True(Until(() => controls.volumeSlider.Value == 0.5f));
        controls.SetVolume(0.3f);                       // before there is a film
        foreach (int count in new[] { 1, 2 }) {
            // A film that can't be opened still tells a stop, and the same address given twice
            // must tell it twice.
            player.SetUrl(Path.Combine(TemporaryFolder, "missing.avi"), true);
            Assert.True(Until(() => Told.Count(static t => t == "stop") == count));
        }
        foreach (int count in new[] { 1, 2 }) {
            player.SetUrl(Save($"{count}.avi", Film(60)), true);
            Assert.True(Until(() => Told.Count(static t => t == "play") == count));
        }
        var query = new ExtendedVlcPlayer(player.m_Player!);
        // The 0.3 set before any film was there has outlived two failed films and two good ones.
        Assert.Equal(30, query.GetVolume());
        player.Pause();
        Assert.True(Until(() => player.CurrentMediaState == libvlc_state_t.libvlc_Paused));
        controls.SetMediaUrl(Save("other.avi", Film(40)), false);
        controls.TogglePlayPause();                     // begins the other one, not the one that was held
        // Length tells the films apart: 40 pictures last four seconds, the held one has 60 and
        // lasts six.
        Assert.True(Until(() => player.GetDuration() == 4));
        controls.ToggleMute();
        // The drag is never ended by hand. Switching the controls off has to end it, or the slider
        // would stay put and the wait for a value above 0 would fail.
        controls.OnProgressSliderBeginDrag();
        controls.Enabled = panel.Active = false;
        controls.Enabled = panel.Active = true;
        // Reads m_Player again, as the panel may hold another native player after it was off.
        // Volume and mute must have been carried over to it.
        query = new(player.m_Player!);
        Assert.Equal((30, true), (query.GetVolume(), query.IsMuted()));
        Assert.True(Until(() => controls.progressSlider.Value > 0));
        Errors.Clear();                                 // the missing ones
    }

    [Fact]
    public void The_button_shows_what_the_film_does_also_after_a_smooth_switch() {
        if (!VideoPlayer.Available) return;
        var (_, player) = MakePanel();
        var controls = new SceneObject("controls").Add<PlayerController>();
        var image = new SceneObject("button").Add<Image>();
        (controls.mediaPlayer, controls.playPauseButton) = (player, image.SceneObject.Add<Button>());
        (controls.playSprite, controls.pauseSprite) = (new(new Texture2D(1, 1)), new(new Texture2D(1, 1)));
        controls.SetMediaUrl(Save("a.avi", Film(60)), true);
        Assert.True(Until(() => image.Sprite == controls.pauseSprite));
        controls.SmoothSwitchUrl(Save("b.avi", Film(50)));
        // Five seconds is the length of the second film, so this can't be met by the first one
        // still running.
        Assert.True(Until(() => player.IsPlaying && player.GetDuration() == 5));
        Assert.True(App.RunUntil(() => image.Sprite == controls.pauseSprite, 4));
        controls.TogglePlayPause();
        Assert.True(Until(() => !player.IsPlaying && image.Sprite == controls.playSprite));
    }

    /// <summary>
    /// Runs with and without the pool, because a reused panel gets its native player in a different
    /// way in each case.
    /// </summary>
    [Theory, InlineData(true), InlineData(false)]
    public void A_panel_that_is_used_again_knows_nothing_of_the_last_film(bool isPooled) {
        if (!VideoPlayer.Available) return;
        // The template stays inactive while it is put together, and only its copy is switched on.
        var template = new SceneObject("panel") { Active = false };
        template.Add<RawImage>();
        var controls = template.Add<PlayerController>();
        (controls.mediaPlayer, controls.volumeSlider) = (template.Add<MediaPlayer>(), new SceneObject("volume", template.Transform).Add<Slider>());
        controls.mediaPlayer.m_UseObjectPool = isPooled;
        var panel = template.CopyForReuse();
        panel.Active = true;
        App.RunFrames(1);
        controls = panel.Get<PlayerController>()!;
        var player = controls.mediaPlayer!;
        controls.SetMediaUrl(Save("a.avi", Film(60)), true);
        Assert.True(Until(() => player.IsPlaying));
        controls.ToggleMute();
        panel.Active = false;
        // Renew is what makes the panel forget. Merely switching it off and on keeps volume and
        // mute, as the test of successive films shows.
        panel.Renew();
        panel.Active = true;
        Assert.False(App.RunUntil(() => player.IsPlaying, 1));
        controls.SetMediaUrl(Save("b.avi", Film(40)), true);
        Assert.True(Until(() => player.IsPlaying && player.GetDuration() == 4));
        var query = new ExtendedVlcPlayer(player.m_Player!);
        // The mute of the last film is gone and the volume is back at the 0.5 the controls begin
        // with.
        Assert.Equal((50, false), (query.GetVolume(), query.IsMuted()));
    }

    [Fact]
    public void A_film_that_has_ended_begins_again_where_somebody_has_put_the_slider() {
        if (!VideoPlayer.Available) return;
        var (_, player) = MakePanel();
        var controls = new SceneObject("controls").Add<PlayerController>();
        controls.mediaPlayer = player;
        // The first round lets the film run out from 0.99, the second stops it by hand. They end
        // in different states, and the slider must work from both.
        foreach (bool isStopped in (bool[])[false, true]) {
            controls.SetMediaUrl(Save("a.avi", Film(600)), true);           // long enough for a busy machine
            Assert.True(Until(() => player.IsSeen));
            if (isStopped) controls.Stop(); else controls.SeekToPosition(0.99f);
            Assert.True(Until(() => player.CurrentMediaState == (isStopped ? libvlc_state_t.libvlc_Stopped : libvlc_state_t.libvlc_Ended)));
            // Nothing is playing here, so the place has to be remembered until the film begins
            // again.
            controls.SeekToPosition(0.4f);
            controls.TogglePlayPause();
            var query = new ExtendedVlcPlayer(player.m_Player!);
            Assert.True(Until(() => query.GetPosition() > 0 && player.IsPlaying));
            // From 0.4 the film may begin slightly early or have run on a little, but a start from
            // the beginning would be far below 0.35.
            Assert.InRange(query.GetPosition(), 0.35f, 0.9f);
        }
    }

    [Fact]
    public void Nobody_waits_for_the_silent_server_of_a_stream() {
        if (!VideoPlayer.Available) return;
        // Port 0 lets the system pick a free one, which LocalEndpoint then names.
        using var server = new TcpListener(IPAddress.Loopback, 0);
        server.Start();
        var (panel, player) = MakePanel();
        void Open() {
            player.SetUrl($"rtsp://{server.LocalEndpoint}/live", true);
            // Returns once the player has connected, so each way out below is tried while the
            // player waits for an answer that is never sent.
            using var line = server.AcceptSocket();
            App.RunFrames(10);
        }
        long start = Stopwatch.GetTimestamp();
        Open();
        player.Stop();
        Assert.Equal(libvlc_state_t.libvlc_Stopped, player.CurrentMediaState);
        Open();
        player.SetUrl(Save("a.avi", Film(60)), true);
        Assert.True(Until(() => player.IsPlaying && player.IsSeen));
        Open();
        panel.Active = false;
        // The three ways out, by Stop, by another film and by hiding the panel, share these nine
        // seconds, so a long wait in any of them shows.
        Assert.InRange(Stopwatch.GetElapsedTime(start).TotalSeconds, 0, 9);
    }

    [Fact]
    public void The_pool_belongs_to_the_scene_that_comes_while_the_last_one_goes() {
        var before = new SceneObject("pool");
        before.Add<MediaPlayerPoolBootstrap>();
        // Destroy is followed by the next object without a frame between them, so the newcomer
        // meets a predecessor that is on its way out and must not give way to it.
        before.Destroy();
        var next = new SceneObject("pool").Add<MediaPlayerPoolBootstrap>();
        App.RunFrames(2);
        // This one comes while the owner is alive, so it is the one that has to go.
        new SceneObject("pool").Add<MediaPlayerPoolBootstrap>();
        App.RunFrames(2);
        Assert.Equal([next], Scene.FindAll<MediaPlayerPoolBootstrap>());
        Assert.Single(Scene.FindAll<MediaPlayerPoolMonitor>());
    }

    [Fact]
    public void A_film_that_nobody_can_see_waits() {
        if (!VideoPlayer.Available) return;
        var (panel, player) = MakePanel();
        // Without the pool the panel keeps its native player when hidden, so the film is paused
        // and not handed back.
        player.m_UseObjectPool = false;
        player.SetUrl(Save("a.avi", Film(60)), true);
        Assert.True(Until(() => Told.Contains("play")));
        panel.Active = false;
        Assert.True(Until(() => player.CurrentMediaState == libvlc_state_t.libvlc_Paused));
        // Neither another Pause nor a new film may set a hidden panel going. The new film begins
        // once the panel is shown, known by its four seconds.
        player.Pause();
        player.SetUrl(Save("b.avi", Film(40)), true);
        Assert.False(App.RunUntil(() => player.IsPlaying, 1));
        panel.Active = true;
        Assert.True(Until(() => player.IsPlaying && player.GetDuration() == 4));
        panel.DestroyNow();
        player.Play();
        // Play on a destroyed player must not create a native one, which nobody would be left to
        // release.
        Assert.Null(player.m_Player);
    }

    [Fact]
    public void Without_a_slider_for_it_a_film_is_as_loud_as_it_was_made() {
        if (!VideoPlayer.Available) return;
        var (_, player) = MakePanel();
        // No volume slider is given, so the 0.5 that controls with a slider begin with is not
        // applied and the native player stays at 100.
        new SceneObject("controls").Add<PlayerController>().mediaPlayer = player;
        App.RunFrames(2);
        player.SetUrl(Save("a.avi", Film(40)), true);
        Assert.True(Until(() => Told.Contains("play")));
        Assert.Equal(100, new ExtendedVlcPlayer(player.m_Player!).GetVolume());
    }

    [Fact]
    public void A_panorama_that_was_stopped_is_not_begun_anew() {
        if (!VideoPlayer.Available) return;
        var sphere = new SceneObject("sphere");
        sphere.Add<MeshRenderer>();
        var player = sphere.Add<MediaPlayer360>();
        player.OnMediaPlayerRecoveryEvent += Tell("again");
        (player.m_PlayOnStart, player.m_StatusCheckInterval) = (false, 0.05f);
        App.RunFrames(2);
        player.SetUrl(Path.Combine(TemporaryFolder, "missing.avi"), true);
        Assert.True(Until(() => Told.Count == 1));
        player.Stop();
        // The wait spans many check intervals of 0.05, so a recovery that Stop had failed to end
        // would be told here.
        Assert.False(App.RunUntil(() => Told.Count > 1, 1.5f));
        // Refresh takes up the trying again, and the film that is still missing leads to the
        // second recovery.
        player.Refresh();
        Assert.True(Until(() => Told.Count == 2));
        Errors.Clear();
    }

    /// <summary>
    /// Neither scheme nor ending decides alone: two of the http addresses end in m3u8 and differ in
    /// the answer, and so do the two that end in mp4.
    /// </summary>
    [Theory]
    [InlineData("RTSP://here", true)]
    [InlineData("http://here/live.m3u8", true)]
    [InlineData("http://here/film.m3u8", false)]
    [InlineData("http://here/channel/1.mp4", true)]
    [InlineData("harbour.mp4", false)]
    public void Some_addresses_look_like_live_ones(string address, bool isLive) => Assert.Equal(isLive, PlayerController.IsLikelyLiveStream(address));

    /// <summary>
    /// 3,903,000 milliseconds are one hour, five minutes and three seconds. Below an hour the first
    /// part is left out.
    /// </summary>
    [Theory]
    [InlineData(3_903_000, "01:05:03")]
    [InlineData(303_000, "05:03")]
    public void Times_read_like_a_clock(long time, string text) => Assert.Equal(text, PlayerController.Format(time));

    /// <summary>
    /// A step back of 0.03 is taken for jitter and the old value stays, while one of 0.25 is a real
    /// jump, as after a seek or a loop.
    /// </summary>
    [Theory]
    [InlineData(0.65f, 0.62f, 0.65f)]
    [InlineData(0.65f, 0.4f, 0.4f)]
    public void Small_steps_back_are_not_shown(float before, float now, float shown) => Assert.Equal(shown, PlayerController.NextProgress(before, now));

    /// <summary>
    /// A size takes the highest name it fully reaches, so 719 rows fall to 480p, and one too small
    /// for a name is written out.
    /// </summary>
    [Theory]
    [InlineData(320, 200, "320x200")]
    [InlineData(1280, 719, "480p")]
    [InlineData(1920, 1080, "1080p")]
    public void Sizes_have_names(int width, int height, string name) => Assert.Equal(name, ExtendedVlcPlayer.Describe(width, height));

    (SceneObject, MediaPlayer) MakePanel() {
        var panel = new SceneObject("panel");
        panel.Add<UIRect>();
        panel.Add<RawImage>();
        var player = panel.Add<MediaPlayer>();
        // Both events are hooked up before any address is set, so the first film is counted too.
        player.OnPlayEvent.Add(Tell("play"));
        player.OnStopEvent.Add(Tell("stop"));
        return (panel, player);
    }
}
