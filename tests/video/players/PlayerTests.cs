/*
 * Drives VlcMediaPlayer directly, without a panel, and checks its states, pictures, options and
 * its reuse through MediaPlayerPool. Films are made in different widths, so the width of the
 * player tells which one is on. A test runs frames until a picture or state arrives, since opening
 * and switching finish later than the call that asks for them.
 */
using Engine;
using Engine.Scenes;
using Engine.Videos;
using orvel.libvlc;
using orvel.libvlc.Core;
using orvel.libvlc.Platform;
using static orvel.libvlc.Core.libvlc_state_t;

namespace Client.Tests.Video;

public sealed class PlayerTests : VideoTest {
    [Fact]
    public void A_player_shows_films_one_after_the_other() {
        if (!VideoPlayer.Available) return;
        // A size of 0 by 0 makes the player take that of the film, here 32 by 20 with three bytes
        // a pixel, 1920 in all.
        using var player = new VlcMediaPlayer(0, 0, Save("a.avi", Film(30)), true);
        byte[]? image = null;
        Assert.True(Until(() => player.CheckForImageUpdate(out image)));
        Assert.Equal((32, 20, 32 * 20 * 3), (player.Width, player.Height, image!.Length));
        Assert.True(image[0] > 150 && image[1] < 50 && image[^3] < 50 && image[^2] > 150, "red above, green below");
        player.Pause();
        Assert.True(Until(() => player.State == libvlc_Paused));
        // Pause is a toggle: it holds a playing film and lets a held one go on.
        player.Pause();
        Assert.True(Until(() => player.State == libvlc_Playing));
        player.UpdateUrlSmooth(Save("slow.avi", Film(30, 48)), Tell("older"));
        // The second switch overtakes the first, whose callback must then never be told.
        player.UpdateUrlSmooth(Save("b.avi", Film(5, 64)), Tell("newer"));
        Assert.True(Until(() => player.Width == 64 && player.CheckForImageUpdate(out image)));
        Assert.Equal(["newer"], Told);
        Assert.True(Until(() => player.State == libvlc_Ended));
        player.Pause();                                 // after the end it begins anew
        Assert.True(Until(() => player.State == libvlc_Playing));
        player.Stop();
        // Stop leaves one more picture to fetch, an even grey of 50, so the last image of the film
        // doesn't stay on the screen.
        Assert.True(player.CheckForImageUpdate(out image));
        Assert.All(image!, static b => Assert.Equal(50, b));
    }

    /// <summary>Its next film is still being looked at.</summary>
    [Fact]
    public void A_player_that_was_stopped_or_is_gone_does_not_begin_its_next_film() {
        if (!VideoPlayer.Available) return;
        using var player = new VlcMediaPlayer(0, 0, Save("a.avi", Film(30)), true);
        Assert.True(Until(player.IsPlaying));
        player.UpdateUrlSmooth(Save("b.avi", Film(30, 64)), Tell("switched"));
        // Stop comes while the next film is being prepared. The switch is still reported, but the
        // film waits until Pause sets it going.
        player.Stop();
        Assert.True(Until(() => Told.Count == 1));
        Assert.False(App.RunUntil(player.IsPlaying, 0.5f));
        player.Pause();
        Assert.True(Until(() => player.Width == 64 && player.IsPlaying()));
        player.UpdateUrlSmooth(Save("c.avi", Film(30)), Tell("never"));
        player.Dispose();
        // Nothing can end this wait early, which gives a late callback of the disposed player time
        // to show itself.
        App.RunUntil(static () => false, 1);
        Assert.Equal(["switched"], Told);
    }

    [Fact]
    public void Pictures_take_no_new_memory() {
        if (!VideoPlayer.Available) return;
        using var player = new VlcMediaPlayer(1280, 720, Save("a.avi", Film(900, 64, 64, 30)), true);
        int count = 0;
        // Counts on from the pictures already taken and succeeds once that many more have come.
        bool Take(int more) { int to = count + more; return App.RunUntil(() => { if (player.CheckForImageUpdate(out _)) count++; return count >= to; }); }
        // The first ten pictures may allocate what is needed once, so measuring begins after them.
        Assert.True(Take(10));
        long before = GC.GetTotalAllocatedBytes(true);
        Assert.True(Take(40));
        // The limit is 921,600 bytes for all 40 pictures, less than a single one at three bytes a
        // pixel, so even one new buffer would break it.
        Assert.True(GC.GetTotalAllocatedBytes(true) - before < 1280 * 720, $"{GC.GetTotalAllocatedBytes(true) - before} bytes for 40 pictures");
    }

    [Theory]
    [InlineData("missing.avi")]
    [InlineData("text.avi")]
    public void A_film_that_is_none_is_an_error(string name) {
        if (!VideoPlayer.Available) return;
        // One name stands for a file that isn't there, the other for one that is there but holds
        // no film. Both must end in the error state.
        Save("text.avi", "no film"u8.ToArray());
        using var player = new VlcMediaPlayer(0, 0, Path.Combine(TemporaryFolder, name), true);
        Assert.True(Until(() => player.State == libvlc_Error));
    }

    [Fact]
    public void Options_follow_the_address_and_the_device() {
        // An empty list or null brings the built-in options, while a list with entries replaces
        // them altogether.
        Assert.Equal(4, VlcMediaPlayer.OptionsFor("file:///a.mp4", []).Length);
        Assert.Contains("--live-caching=100", VlcMediaPlayer.OptionsFor("RTSP://here/a", null));
        Assert.Equal(["--own"], VlcMediaPlayer.OptionsFor("http://here/a", ["--own"]));
        // The options are worked out from the current device, so it has to be set before the
        // player is asked.
        App.Device = DeviceProfile.Phone with { Model = "Redmi 9", MemoryMegabytes = 1024, OperatingSystem = "Android OS 4.4 x" };
        string[] phone = new SceneObject("phone").Add<MediaPlayerAndroid>().Options();
        Assert.Contains("--audio-time-stretch", phone);
        Assert.Contains("--avcodec-fast", phone);
        Assert.Contains("--codec=all", phone);
        Assert.True(PlatformManager.IsLowEndDevice);
        App.Device = DeviceProfile.Desktop;
    }

    [Fact]
    public void Players_wait_in_the_pool_for_the_next_film_of_their_size() {
        if (!VideoPlayer.Available) return;
        var pool = MediaPlayerPool.Instance;
        string film = Save("a.avi", Film(50));
        var (first, second) = (pool.GetPlayer(64, 64, film, true), pool.GetPlayer(64, 64, film, true));
        Assert.NotSame(first, second);
        pool.ReleasePlayer(first, 64, 64, true);
        // If a second release were counted, the same player could be handed to two users.
        pool.ReleasePlayer(first, 64, 64, true);        // once is enough
        Assert.Equal("活动播放器: 1, 池中播放器: 1", pool.GetPoolStats());
        Assert.False(first.IsPlaying());
        // The last argument must match as well as the size, so the waiting player is passed over
        // here and found by the next call.
        Assert.NotSame(first, pool.GetPlayer(64, 64, film, false));
        Assert.Same(first, pool.GetPlayer(64, 64, film, true));
        Assert.True(Until(first.IsPlaying));
        pool.ClearPool();
        Assert.Equal("活动播放器: 0, 池中播放器: 0", pool.GetPoolStats());
        // Clearing the pool reaches players in use too, and this one is left neither playing nor
        // in error.
        Assert.Equal((false, libvlc_Opening), (first.IsPlaying(), first.State));
    }
}
