/*
 * Checks an on-screen joystick by the events it tells and where its thumb stands. The constructor
 * builds a canvas with an area of 400 by 400, a pad and a thumb, and writes each event of the
 * stick into one list. The tests then set touches or a mouse, and Frame runs the app once and
 * returns what was told in that time, in order.
 */
using System.Numerics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public sealed class JoystickTests : EngineTest {
    readonly Joystick stick;
    readonly List<string> told = [];

    public JoystickTests() {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        stick = new SceneObject("area", canvas.Transform).Add<Image>().SceneObject.Add<Joystick>();
        var area = (UIRect)stick.Transform;
        // With anchors and pivot at zero the area starts in the lower left corner, so (200, 200)
        // is its middle.
        area.SetAnchors(default, default);
        (area.Pivot, area.Size) = (default, new(400, 400));
        stick.Pad = new SceneObject("pad", area).Add<UIRect>();
        stick.Thumb = new SceneObject("thumb", stick.Pad).Add<UIRect>();
        stick.Pressed.Add(() => told.Add("pressed"));
        stick.Released.Add(() => told.Add("released"));
        stick.MoveStarted.Add(() => told.Add("started"));
        stick.Moved.Add(v => told.Add($"{v.X:0.0} {v.Y:0.0}"));
        stick.MoveEnded.Add(() => told.Add("ended"));
        App.RunFrames(1);
    }

    /// <summary>
    /// Empties the list as well, so each call gives just what came since the last one.
    /// </summary>
    string Frame() {
        App.RunFrames(1);
        string all = string.Join("; ", told);
        told.Clear();
        return all;
    }

    [Fact]
    public void The_thumb_follows_the_finger_that_holds_it() {
        // A push across of less than 0.2 counts as none, and upward even 0.4 does. The thumb
        // reaches 100 from the middle, so 10 to the side is 0.1: it moves, but no event comes.
        stick.DeadZone = new(0.2f, 1);
        SimulatedInput.Touch(0, 200, 200);
        Assert.Equal("pressed", Frame());
        SimulatedInput.Touch(0, 210, 200);
        Assert.Equal("", Frame());
        Assert.Equal(10, stick.Thumb!.LocalPosition.X, 0.01f);
        SimulatedInput.Touch(0, 250, 240);
        Assert.Equal("started; 0.5 0.0", Frame());
        SimulatedInput.Touch(1, 100, 100);              // another finger does nothing
        // Moved is told again in a frame without any movement, as long as the stick is held out.
        Assert.Equal("0.5 0.0", Frame());
        // Far beyond the reach: the value stops at 1 and the thumb at 100.
        SimulatedInput.Touch(0, 900, 200);
        SimulatedInput.Lift(1);
        Assert.Equal("1.0 0.0", Frame());
        Assert.Equal(100, stick.Thumb.LocalPosition.X, 0.01f);
        SimulatedInput.Lift(0);
        Assert.Equal("released; ended", Frame());
        Assert.Equal((-1, Vector3.Zero), (stick.PointerId, stick.Thumb.LocalPosition));
    }

    [Fact]
    public void Let_go_it_can_run_out_and_keep_its_thumb() {
        (stick.Inertia, stick.ThumbStays) = (0.5f, true);
        SimulatedInput.Touch(0, 200, 200);
        Frame();
        SimulatedInput.Touch(0, 300, 200);
        Frame();
        SimulatedInput.Lift(0);
        Assert.StartsWith("released; ", Frame());
        // The value runs down over many frames after the release, so "ended" is not expected yet.
        Assert.InRange(stick.Value.X, 0.9f, 0.99f);
        // These frames do not empty the list; the Frame after them returns all that was told, with
        // "ended" last.
        for (int i = 0; i < 40; i++) App.RunFrames(1);
        Assert.EndsWith("ended", Frame());
        Assert.Equal((Vector2.Zero, 100), (stick.Value, stick.Thumb!.LocalPosition.X));
    }

    [Fact]
    public void Another_button_of_the_mouse_does_not_let_go_of_it() {
        var hand = new Hand();
        hand.Move(200, 200);
        // The second button comes and goes while the first holds the stick, which must still
        // follow to 50 / 100 = 0.5.
        hand.Press();
        hand.Press(2);
        hand.Release(2);
        hand.Move(250, 200);
        Assert.Equal(0.5f, stick.Value.X, 0.01f);
        hand.Release();
        Assert.Equal((-1, 0), (stick.PointerId, stick.Value.X));
    }

    [Fact]
    public void Hiding_it_ends_the_move_once() {
        stick.Floating = true;
        // Added after the listener of the constructor, so the value is noted before this one
        // throws.
        stick.Moved.Add(_ => throw new InvalidOperationException("a listener fails"));
        SimulatedInput.Touch(0, 60, 60);
        Assert.Equal("pressed", Frame());
        // A floating pad comes to the place of the press.
        Assert.Equal((60f, true), (MathF.Round(stick.Pad!.LocalPosition.X), stick.Pad.SceneObject.Active));
        SimulatedInput.Touch(0, 60, 110);
        Assert.Equal("started; 0.0 0.5", Frame());
        TakeError();
        // Hiding has to tell the end by itself, as no release comes from the finger; the empty
        // frame afterwards shows that it is told once.
        stick.SceneObject.Active = false;
        Assert.Equal("released; ended", Frame());
        Assert.False(stick.Pad.SceneObject.Active);
        Assert.Equal("", Frame());
    }
}
