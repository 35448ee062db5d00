/*
 * Checks three animated components by running frames by hand and comparing what they leave behind:
 * a shake of position, rotation and scale, a film of pictures on an image, and controllers that
 * set a camera's field of view. The first two tests build their elements under the canvas made in
 * the constructor; the third needs only a camera. xUnit makes a new instance per test, so no
 * element is carried from one to the next.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.Tests;
using Engine.UI;
using UIAnimation;

namespace Client.Tests;

public sealed class ElementTests : EngineTest {
    readonly Canvas canvas;

    public ElementTests() => canvas = new SceneObject("canvas").Add<Canvas>();

    [Theory]
    [InlineData(UIShakingAnim.PlayType.Sync), InlineData(UIShakingAnim.PlayType.Desync)]
    public void A_shake_leaves_everything_where_it_was(UIShakingAnim.PlayType kind) {
        var shake = new SceneObject("shaken", canvas.Transform).Add<UIShakingAnim>();
        (shake.rotShake, shake.scaleShake, shake.playType) = (true, true, kind);
        (Vector2, Quaternion, Vector3) Pose() => (shake.rectTransform.AnchoredPosition, shake.Transform.LocalRotation, shake.Transform.LocalScale);
        shake.rectTransform.AnchoredPosition = new(30, 40);
        // Taken after the element has got its place, so 30, 40 is part of what each ending below
        // must bring back.
        var rest = Pose();
        Assert.False(shake.Enabled);
        shake.PlayAnim();
        App.RunFrames(5);
        Assert.NotEqual(rest, Pose());
        shake.PlayAnim();                               // out of the shaken place
        App.RunFrames(3);
        // Closing in mid-shake must restore the pose at once, as no frame runs before the check. A
        // restart that took the shaken pose for its rest would fail here.
        shake.SceneObject.Active = false;
        Assert.Equal(rest, Pose());
        shake.SceneObject.Active = true;
        shake.PlayAnim();
        App.RunFrames(40);
        Assert.Equal((rest, false), (Pose(), shake.Enabled));
        // Without any length the shake must end within one frame, and simulating it must not
        // divide by zero into a NaN or infinite position.
        shake.shakingData.duration = 0;
        shake.PlayAnim();
        App.RunFrames(1);
        Assert.Equal((rest, false), (Pose(), shake.Enabled));
        shake.SimulateAnim(0.1f);
        Assert.True(float.IsFinite(Pose().Item1.X));
        shake.shakingData.duration = 0.5f;
        shake.SimulateAnim(0.1f);                       // a slider has left it out of its place
        Assert.NotEqual(rest, Pose());
        shake.PlayAnim();
        shake.ResetAnim();
        Assert.Equal(rest, Pose());
    }

    [Fact]
    public void A_row_of_pictures_runs_as_it_is_told() {
        var image = new SceneObject("film", canvas.Transform).Add<Image>();
        var film = image.SceneObject.Add<UISequenceAnimation>();
        film.ResetAnim();
        film.PlayAnim();
        App.RunFrames(2, 0.1f);                         // without pictures
        for (int i = 0; i < 3; i++) film.frames.Add(new(new Texture2D(1, 1)));
        film.loop = false;
        film.ResetAnim();
        string Shown(int steps) => string.Concat(Enumerable.Range(0, steps).Select(_ => {
            App.RunFrames(1, 0.1f);
            return film.frames.IndexOf(image.Sprite!);
        }));
        // The first step already shows picture 1, since picture 0 belongs to the time before it.
        // Without a loop the last picture stays.
        Assert.Equal("12222", Shown(5));
        Assert.False(film.Enabled);
        film.ResetAnim();
        film.PlayAnim();
        Assert.Equal("1", Shown(1));
        image.SceneObject.Active = false;               // closed in the middle, and used again
        image.SceneObject.Renew();
        image.SceneObject.Active = true;
        film.PlayAnim();
        Assert.Equal("1222", Shown(4));
        // A picture lasts 0.1 s, so 0.15 s falls on picture 1; times below zero or past the end
        // fall on the first or the last.
        foreach (var (time, frame) in new[] { (-1f, 0), (0.15f, 1), (0.25f, 2), (0.3f, 2), (9, 2) }) {
            film.SimulateAnim(time);
            Assert.Equal(film.frames[frame], image.Sprite);
        }
        (film.loop, film.isRandom, film.frameCount) = (true, true, 4);
        film.frames.RemoveAt(2);
        film.ResetAnim();
        film.PlayAnim();
        // With two pictures left, a random choice that never repeats the one shown can only
        // alternate. The first step is cut off because either may begin.
        Assert.Contains(Shown(6)[1..], new[] { "01010", "10101" });
    }

    [Fact]
    public void The_youngest_decides_how_wide_a_camera_sees() {
        var camera = new SceneObject("camera") { Tag = "MainCamera" }.Add<Camera>();
        camera.FieldOfView = 50;
        UICameraFOVController Add(float angle) {
            // Inactive until its angle is set, so the controller already has the right value when
            // it is switched on.
            var holder = new SceneObject("holder") { Active = false }.Add<UICameraFOVController>();
            holder.targetFOV = angle;
            holder.SceneObject.Active = true;
            return holder;
        }
        UICameraFOVController first = Add(20), second = Add(30);
        Assert.Equal(30, camera.FieldOfView);
        // Whichever was enabled last decides. Without it the camera falls back to 20, and once no
        // controller is left, to its own 50.
        second.Enabled = false;
        Assert.Equal(20, camera.FieldOfView);
        second.Enabled = true;
        first.DestroyNow();
        Assert.Equal(30, camera.FieldOfView);
        second.DestroyNow();
        Assert.Equal(50, camera.FieldOfView);
    }
}
