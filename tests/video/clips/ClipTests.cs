/*
 * Checks VD_VideoPlayer, which shows a clip through a camera of its own, fades it in and out and
 * then gives the view back. While a film runs, eye is on and Ears is off; afterwards it is the
 * other way round. Tests put clips into the dictionary of the base class, call Play and watch that
 * pair, the display's alpha and Told.
 */
using Client.Video;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Videos;

namespace Client.Tests.Video;

public sealed class ClipTests : VideoTest {
    readonly VD_VideoPlayer clips;
    readonly Camera eye;
    readonly VideoDisplay display;

    public ClipTests() {
        var film = new SceneObject("film");
        (eye, display) = (film.Add<Camera>(), film.Add<VideoDisplay>());
        eye.Enabled = false;
        // The holder stays inactive until the player and fade times are set, so the component
        // doesn't wake up without them.
        var holder = new SceneObject("clips") { Active = false };
        clips = holder.Add<VD_VideoPlayer>();
        (clips.m_kVideoPlayer, clips.m_fPlayFadeIn, clips.m_fPlayFadeOut) = (film.Add<VideoPlayer>(), 0.2f, 0.2f);
        holder.Active = true;
    }

    [Fact]
    public void A_film_fades_in_and_out_and_gives_the_camera_back() {
        if (!VideoPlayer.Available) return;
        Clips["a.avi"] = new(Film(10));
        clips.Play("a.avi", Tell("over"));
        Assert.Equal((true, false, 0f), (eye.Enabled, Ears.Enabled, display.Alpha));
        Assert.True(Until(() => display.Alpha == 1));
        // The fade out begins before the end is told, hence the empty list right after it.
        Assert.True(Until(() => display.Alpha < 1));
        Assert.Empty(Told);
        Assert.True(Until(() => Told.Count == 1));
        Assert.Equal((false, true), (eye.Enabled, Ears.Enabled));
    }

    /// <summary>Scenes may keep all of it off until it is needed; what can't be seen is over at once.</summary>
    [Fact]
    public void The_camera_comes_back_whatever_was_off() {
        if (!VideoPlayer.Available) return;
        Clips["a.avi"] = new(Film(5));
        // With no display left to fade, and both components off, the film must still run to its
        // end and give the camera back.
        display.Destroy();
        (clips.Enabled, clips.m_kVideoPlayer!.Enabled) = (false, false);
        App.RunFrames(2);
        clips.Play("a.avi", Tell("over"));
        Assert.Equal((true, false), (eye.Enabled, Ears.Enabled));
        Assert.True(Until(() => Told.Count == 1));
        Assert.True(Ears.Enabled);
        // An inactive object can't show anything, so the end is told within the call and Ears is
        // on again.
        clips.m_kVideoPlayer.SceneObject.Active = false;
        clips.Play("a.avi", Tell("unseen"));
        Assert.Equal((2, true), (Told.Count, Ears.Enabled));
        TakeError();
    }

    [Fact]
    public void A_film_that_is_missing_is_skipped_and_one_that_goes_gives_the_camera_back() {
        clips.Play("none.avi", Tell("over"));
        Assert.Equal(["over"], Told);
        Assert.True(Ears.Enabled);
        Assert.Contains("clip load failed", TakeError());
        // The part above needs no working player, since a missing clip is given up before one is
        // used.
        if (!VideoPlayer.Available) return;
        Clips["a.avi"] = new(Film(30));
        clips.Play("a.avi", Tell("late"));
        clips.Play("none.avi", Tell("second"));         // the first one is seen no more, and tells nothing
        Assert.True(Until(() => Told.Count == 2));
        Assert.Equal("second", Told[1]);
        Assert.True(Ears.Enabled);
        TakeError();
        clips.Play("a.avi", Tell("never"));
        // Hiding the holder ends the film at once: the camera goes back, and the callback isn't
        // called even frames later.
        clips.SceneObject.Active = false;
        Assert.True(Ears.Enabled);
        App.RunFrames(5);
        Assert.Equal(2, Told.Count);
    }
}
