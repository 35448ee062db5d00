/*
 * Plays simulated fingers, clicks and the wheel through whole frames and compares the resulting
 * gestures with expected text. The constructor subscribes to the gesture events, whose handlers
 * append to one list through Tell; Frames advances the app by 0.05 seconds a frame, then returns
 * and empties that list. An assertion therefore sees only what came since the previous call of
 * Frames.
 */
using System.Numerics;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Engine.Tests;

public sealed class GestureTests : EngineTest {
    readonly List<string> told = [];

    public GestureTests() {
        Gestures.Touched += g => Tell("touch", g);
        Gestures.Tapped += g => Tell("tap" + g.Taps, g);
        Gestures.LongPressed += g => Tell("long", g);
        Gestures.DragStarted += g => Tell("start", g);
        Gestures.Dragged += g => Tell("drag", g);
        Gestures.DragEnded += g => Tell("end", g);
        Gestures.Pinched += g => Tell($"pinch {g.Pinch:0} {g.Turn:0}", g);
    }

    /// <summary>
    /// Movement is rounded to whole units and left out when it is zero, so a finger dragging over
    /// the UI reads "ui drag 0 30,0".
    /// </summary>
    void Tell(string what, Gesture g) =>
        told.Add($"{(g.OverUI ? "ui " : "")}{what} {g.Finger}{(g.Movement == default ? "" : $" {g.Movement.X:0},{g.Movement.Y:0}")}");

    string Frames(int count = 1) {
        App.RunFrames(count, 0.05f);
        string all = string.Join("; ", told);
        told.Clear();
        return all;
    }

    static void Touch(int finger, float x, float y) => SimulatedInput.Touch(finger, x, y);

    [Fact]
    public void One_finger_taps_presses_long_or_drags() {
        SimulatedInput.Click(50, 50);
        Assert.Equal("touch 0; tap1 0", Frames(2));
        SimulatedInput.Click(52, 50);
        Assert.Equal("touch 0; tap2 0", Frames(2));
        // A third quick click counts from one again, not up to three.
        SimulatedInput.Click(50, 50);
        Assert.Equal("touch 0; tap1 0", Frames(2));
        Frames(10);
        Touch(3, 50, 50);
        Assert.Equal("touch 3; long 3", Frames(12));
        SimulatedInput.Lift(3);
        Assert.Equal("", Frames());

        Touch(0, 50, 50);
        Frames();
        Touch(0, 55, 50);
        Assert.Equal("", Frames());
        // 5 units were too few to start a drag. Once it starts, movement counts from the touch:
        // 20, not 15.
        Touch(0, 70, 50);
        Assert.Equal("start 0; drag 0 20,0", Frames());
        Touch(0, 70, 60);
        SimulatedInput.Lift(0);
        Assert.Equal("end 0 0,10", Frames(2));
    }

    [Fact]
    public void Two_fingers_pinch_and_turn_and_the_last_may_drag() {
        Touch(0, 100, 100);
        Frames();
        Touch(0, 140, 100);
        Frames();
        Touch(1, 240, 100);
        Assert.Equal("touch 1; end 0", Frames());
        // The distance to finger 0 at 140,100 grows from 100 to 150 (pinch 50), the line between
        // them turns from 0 to 90 degrees, and their midpoint goes from 190,100 to 140,175
        // (movement -50,75).
        Touch(1, 140, 250);
        Assert.Equal("pinch 50 90 0 -50,75", Frames());
        Assert.Equal("", Frames(20));
        SimulatedInput.Lift(0);
        Assert.Equal("", Frames());
        Touch(1, 140, 200);
        Assert.Equal("start 1; drag 1 0,-50", Frames());
        Gestures.Enabled = false;
        Assert.Equal("end 1", Frames());
        Gestures.Enabled = true;
        // This finger was down when gestures were switched off, so moving it starts nothing.
        Touch(1, 0, 0);
        Assert.Equal("", Frames());
    }

    [Fact]
    public void Fingers_on_the_ui_and_beside_it_make_their_own_gestures() {
        var canvas = new SceneObject("canvas").Add<Canvas>();
        var image = new SceneObject("panel", canvas.Transform).Add<Image>();
        image.Rect.SetAnchors(default, default);
        image.Rect.Size = new(200, 200);                // its centre is the lower left corner
        App.RunFrames(1);
        Touch(0, 50, 50);
        Touch(1, 400, 400);
        Assert.Equal("ui touch 0; touch 1", Frames());
        Touch(0, 80, 50);
        Touch(1, 400, 430);
        Assert.Equal("start 1; drag 1 0,30; ui start 0; ui drag 0 30,0", Frames());
        App.ReportFocus(false);
        Assert.Equal("end 1; ui end 0", Frames());
        // Two steps back at 10 each give -20, and finger -1 says that no finger took part.
        Gestures.WheelPinch = 10;
        SimulatedInput.MoveMouse(400, 400);
        SimulatedInput.TurnWheel(-2);
        Assert.Equal("pinch -20 0 -1", Frames(2));
    }
}
