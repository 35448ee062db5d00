/*
 * Checks what the player chooses and from where the game is heard. Volumes and mutes are stored
 * apart from the values in the sound engine, so the tests compare GetVolume with Value. A change
 * of language takes effect over the next frames, and greetings posted around it must still be
 * heard. For the ears, AD_WwisePlayer.globalPlayer tells whom they follow and
 * SoundListener.Current where they are; the objects stand at different X so that the position
 * gives them away.
 */
using Client.Audio;
using Engine;
using Engine.Scenes;
using Engine.Sounds;

namespace Client.Tests.Audio;

/// <summary>What belongs to the player: volumes, the language, and whose ears they are.</summary>
public sealed class PlayerTests : AudioTest {
    /// <summary>
    /// The value that the sound engine works with. It is 0 while muted, when GetVolume still gives
    /// the stored number.
    /// </summary>
    static float Value(string name) => AudioManager.GetRTPCValue(name);

    [Fact]
    public void Volumes_outlive_a_restart() {
        Assert.Equal(70, AudioManager.GetVolume("RPTC_Volume_BGM"));
        AudioManager.SetVolume("RPTC_Volume_BGM", 40);  // before anything runs
        AudioManager.SetMuteState("RPTC_Volume_VO", true);
        AudioManager.SetVolume("Near", 3);              // no volume
        Begin();
        // In turn: the stored 40, 0 for the muted voices, and 70 for a volume that nobody has set.
        Assert.Equal((40, 0, 70), (Value("RPTC_Volume_BGM"), Value("RPTC_Volume_VO"), Value("RPTC_Volume_SFX")));
        AudioManager.SetMuteWithoutSave(true);
        Assert.Equal((0, 40), (Value("RPTC_Volume_BGM"), AudioManager.GetVolume("RPTC_Volume_BGM")));
        AudioManager.SetMuteWithoutSave(false);
        // The end of the general mute brings back 40 for the music, but the voices stay at 0, as
        // they have a mute of their own.
        Assert.Equal((40, 0), (Value("RPTC_Volume_BGM"), Value("RPTC_Volume_VO")));
        AudioManager.Instance.Uninit();
        Begin();
        Assert.Equal((40, true, false), (Value("RPTC_Volume_BGM"), AudioManager.GetMuteState("RPTC_Volume_VO"), Settings.Has("Near")));
    }

    [Fact]
    public void Voices_change_with_the_language() {
        Begin();
        Assert.Equal("English", Manager.GetCurrentLanguage());
        AudioManager.PostEvent2D("Hello");
        Frames(6);
        Assert.Equal(1, Playing);
        var done = new List<string>();
        // Upper and lower case don't matter, and an unknown language becomes English. The changes
        // are made one after another in later frames, each with its own callback, so done is still
        // empty right after the calls.
        Manager.SetLanguage("french", () => done.Add(Manager.GetCurrentLanguage()));
        Manager.SetLanguage("Klingon", () => done.Add(Manager.GetCurrentLanguage()));
        Manager.SetLanguage("FRENCH", () => { done.Add(Manager.GetCurrentLanguage()); throw new InvalidOperationException("mine"); });
        Assert.Empty(done);
        Frames(10);
        Assert.Equal(["French", "English", "French"], done);
        Assert.Contains("mine", TakeError());
        AudioManager.Instance.Init();                   // it runs already, and keeps what was chosen
        Frames(2);
        Assert.Equal("French", Sound.Language);
        Frames(50);
        Assert.Equal(0, Playing);

        HeldBack = "French/Voices";                     // a greeting that is on its way is said in the new language
        AudioManager.PostEvent2D("Hello");
        Manager.SetLanguage("English");
        Deliver();
        Frames(12);
        Assert.Equal(1, Playing);
        string file = Sound.Playback!.Banks.Find(Sound.IdOf("Voices"))!.StreamOf("x");
        // Takes the language out of the path: "English/Media/x" has the folder "English/Media",
        // which becomes "English" without its end. Without a Media folder the name is right
        // already.
        Assert.Equal("English", Path.GetFileName(Path.GetDirectoryName(file)!.Replace("/Media", "")));

        Manager.SetLanguage("French");
        Frames(50);
        HeldBack = "French/Voices";                     // also when the old one can't be had
        AudioManager.PostEvent2D("Hello");
        Manager.SetLanguage("English");
        Deliver(exist: false);
        Frames(12);
        Assert.Equal(1, Playing);
        Assert.Contains("French/Voices", TakeError());
    }

    [Fact]
    public void What_is_said_while_the_voices_go_is_heard() {
        Begin();
        var ended = new List<string>();
        // Begins in English, so each of the three is a real change.
        foreach (string language in (string[])["French", "English", "French"]) {
            AudioManager.PostEvent2D("Hello");
            Frames(6);
            Manager.SetLanguage(language);
            // Posted right after the change, while the old greeting may still sound. After 50
            // frames just this one is left, and the number from the post still stops it.
            uint greeting = Manager.PostEvent("Hello", callback: () => ended.Add(language));
            Frames(50);
            Assert.Equal((1, language), (Playing, Sound.Language));
            Assert.True(Manager.StopEventByPlayingId(greeting));
            Frames(50);
        }
        Assert.Equal(["French", "English", "French"], ended);
    }

    [Fact]
    public void The_ears_follow_whom_they_are_told_and_move_to_the_camera_of_the_next_scene() {
        Begin();
        SceneObject first = new("First"), second = new("Second");
        first.Transform.Position = new(5, 0, 0);
        AudioManager.SetListenerTarget(first);
        // Targets lie one upon another: Remove takes the latest away and goes back to the one
        // before. Here that is the first, at X = 5.
        AudioManager.SetListenerTarget(second);
        AudioManager.RemoveListenerTarget();
        Assert.Equal(first, AD_WwisePlayer.globalPlayer);
        Assert.Equal(5, SoundListener.Current!.Ears().Position.X);
        AudioManager.SetListenerTarget(second);
        second.DestroyNow();
        Ears.SceneObject.DestroyNow();
        new SceneObject("Next") { Tag = "MainCamera" }.Add<Engine.Graphics.Camera>();
        Frames(2);
        Assert.Equal("Next", AudioManager.m_kMainCamera!.Name);
        AudioManager.RemoveListenerTarget();            // the one that is gone
        Assert.Equal(5, SoundListener.Current.Ears().Position.X);
        first.DestroyNow();
        // With no target left the ears are back at the camera, which stands at 0.
        Assert.Equal(0, SoundListener.Current.Ears().Position.X);
        AudioManager.RemoveListenerTarget();
        Assert.Equal("Next", AD_WwisePlayer.globalPlayer?.Name);        // as the first camera was before anybody else
    }

    [Fact]
    public void Music_goes_on_when_its_camera_goes() {
        Begin();
        AudioManager.PostEvent2D("Loop");
        Frames(6);
        Assert.Equal(1, Playing);
        // The loop was posted without an object, so it must outlast each change of camera here. X
        // tells who is followed: 7 is the other camera, 3 the hero.
        Ears.SceneObject.Active = false;                // another one leads the picture for a while
        var other = new SceneObject("Other") { Tag = "MainCamera" }.Add<Engine.Graphics.Camera>();
        other.Transform.Position = new(7, 0, 0);
        Frames(2);
        Assert.Equal((1, 7), (Playing, SoundListener.Current!.Ears().Position.X));
        Ears.SceneObject.Add<SoundListener>();          // as cameras of many scenes have
        Ears.SceneObject.Active = true;
        var hero = new SceneObject("Hero");
        hero.Transform.Position = new(3, 0, 0);
        AudioManager.SetListenerTarget(hero);
        Frames(2);
        Assert.Equal((1, 3), (Playing, SoundListener.Current!.Ears().Position.X));
        Ears.SceneObject.DestroyNow();
        Frames(60);
        Assert.Equal((1, 3), (Playing, SoundListener.Current!.Ears().Position.X));
    }

    [Fact]
    public void Whom_scripts_have_let_the_game_be_heard_from_counts_no_more_when_they_end() {
        Begin();
        var hero = new SceneObject("Hero");
        AudioManager.SetListenerTarget(hero);
        Assert.Equal(hero, AD_WwisePlayer.globalPlayer);
        // The hero is still alive, so the ears go back to the camera just because ForgetScripts
        // drops him as a target.
        Manager.ForgetScripts();
        Assert.Equal(Ears.SceneObject, AD_WwisePlayer.globalPlayer);
        var next = new SceneObject("Next hero");
        AudioManager.SetListenerTarget(next);
        next.DestroyNow();
        Assert.Equal(0, SoundListener.Current!.Ears().Position.X);
        AudioManager.RemoveListenerTarget();            // not back to the hero of before
        Assert.Equal(Ears.SceneObject, AD_WwisePlayer.globalPlayer);
    }
}
