using System.Numerics;
using Engine.Scenes;
using Engine.Sounds;

namespace Engine.Tests.Sounds;

public class SoundTests : SoundTest {
    [Fact]
    public void AClipIsHeardFromItsSideAndThenIsOver() {
        var clip = new SoundClip(Tone());
        Assert.Equal(1, clip.Duration, 3);
        new SceneObject("ears").Add<SoundListener>();
        var bell = At(5);
        Assert.True(Sound.Play(clip, bell) > 1_000_000);
        Hear(10);
        Assert.True(Sound.Figures.PeakRight > 2 * Sound.Figures.PeakLeft);
        Assert.Equal(440, Pitch(Right), 0.5f);
        Assert.Equal(0.5f * 0.875f * 0.875f, Peak(Right), 0.01f);

        bell.Transform.Position = new(-20, 0, 0);
        Hear(2);
        Hear(10);
        Assert.Equal(0.5f * 0.25f, Peak(Left), 0.01f);
        Assert.True(Peak(Right) < 0.001f);
        Hear(40);
        Hear(2);
        Assert.Equal(0, Peak(Left));
        Assert.Equal(0, Sound.Figures.Events);
    }

    [Fact]
    public void EventsPlayStopAndReportTheirEndOnce() {
        Write("tone.wav", Tone(0.5f));
        Write("low.wav", Tone(2, 220));
        Load("""
            { "events": {
                "Short": [ { "play": { "file": "tone.wav", "pitch": 1.5 } } ],
                "Loop": [ { "stop": "Loop" }, { "play": { "file": "low.wav", "loops": true, "volume": 0.5 } } ],
                "Late": [ { "play": "tone.wav", "delay": 0.5 } ],
                "Quiet": [ { "stop": "Loop", "fade": 0.25 } ] } }
            """);
        var ends = new List<uint>();
        uint shortOne = Post("short", null, ends.Add);
        Hear(15);
        Assert.Equal(660, Pitch(Left), 1f);
        Hear(8);
        Assert.Equal([shortOne], ends);

        uint first = Post("Loop", null, ends.Add), second = Post("Loop", null, ends.Add);
        Hear(200);                                      // longer than the file
        Assert.Equal(0.25f, Peak(Left), 0.005f);        // one of them
        Assert.Equal([shortOne, first], ends);
        uint quiet = Post("Quiet", null, ends.Add);
        Assert.DoesNotContain(quiet, ends);             // never inside the call
        Hear(8);
        Assert.True(Peak(Left) > 0.1f);
        Assert.DoesNotContain(second, ends);            // still in its fade
        Hear(12);
        Hear(1);
        Assert.Equal(0, Peak(Left));
        Assert.Equal([shortOne, first, quiet, second], ends);

        uint late = Post("Late", null, ends.Add);
        Hear(28);
        Assert.Equal(0, Peak(Left));
        Hear(10);
        Assert.True(Peak(Left) > 0.4f);
        Sound.Stop(late);
        Hear(1);
        Hear(2);
        Assert.Equal(0, Peak(Left));
        uint open = Post("Loop", null, ends.Add);
        Assert.Equal(0u, Post("Nothing"));
        Sound.Close();
        Assert.Equal([late, open], ends[^2..]);
        Assert.Equal(0u, Post("Loop"));
    }
}
