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
        var panel = new SceneObject("panel");
        panel.Add<UIRect>();
        panel.Add<RawImage>();
        var player = panel.Add<MediaPlayer>();
        player.OnPlayEvent.Add(Tell("play"));
        player.OnStopEvent.Add(Tell("stop"));
        var controls = new SceneObject("controls").Add<PlayerController>();
        (controls.mediaPlayer, controls.playUrl, controls.enableLooping) = (player, Save("a.avi", Film(40)), true);
        (controls.progressSlider, controls.volumeSlider) = (new SceneObject("progress").Add<Slider>(), new SceneObject("volume").Add<Slider>());
        controls.timeDisplayText = new SceneObject("time").Add<Label>();
        Assert.True(Until(() => Told.Contains("play") && controls.progressSlider.Value > 0.1f));
        Assert.EndsWith("/ 00:04", controls.timeDisplayText.Text);
        controls.volumeSlider.Value = 0.8f;
        controls.ToggleMute();
        Assert.Equal(0, controls.volumeSlider.Value);
        controls.ToggleMute();
        Assert.Equal(0.8f, controls.volumeSlider.Value);
        controls.SeekToPosition(0.9f);
        Assert.True(Until(() => Told.Contains("stop")));
        Assert.True(Until(() => Told.Count(static t => t == "play") == 2));
        controls.Stop();
        controls.Stop();
        Assert.Equal(2, Told.Count(static t => t == "stop"));
        panel.Active = false;
        Assert.Equal("活动播放器: 0, 池中播放器: 1", MediaPlayerPool.Instance.GetPoolStats());
    }

    [Theory]
    [InlineData("RTSP://here", true)]
    [InlineData("http://here/live.m3u8", true)]
    [InlineData("http://here/film.m3u8", false)]
    [InlineData("http://here/channel/1.mp4", true)]
    [InlineData("harbour.mp4", false)]
    public void Some_addresses_look_like_live_ones(string address, bool isLive) => Assert.Equal(isLive, PlayerController.IsLikelyLiveStream(address));

    [Theory]
    [InlineData(3_903_000, "01:05:03")]
    [InlineData(303_000, "05:03")]
    public void Times_read_like_a_clock(long time, string text) => Assert.Equal(text, PlayerController.Format(time));

    [Theory]
    [InlineData(0.65f, 0.62f, 0.65f)]
    [InlineData(0.65f, 0.4f, 0.4f)]
    public void Small_steps_back_are_not_shown(float before, float now, float shown) => Assert.Equal(shown, PlayerController.NextProgress(before, now));

    [Theory]
    [InlineData(320, 200, "320x200")]
    [InlineData(1280, 719, "480p")]
    [InlineData(1920, 1080, "1080p")]
    public void Sizes_have_names(int width, int height, string name) => Assert.Equal(name, ExtendedVlcPlayer.Describe(width, height));
}
