/*
 * Stands in for the pointer devices: it hands PointerPart a mouse state, or the fingers instead
 * while there are any. Each gesture changes that state and runs one frame with it, after which
 * what holds for a single frame is cleared.
 */
using System.Numerics;
using Engine.UI;

namespace Engine.Tests;

/// <summary>Moves the mouse and fingers of a test, one frame at a time.</summary>
sealed class Hand {
    PointerState mouse = new() { Position = new(-10) };
    readonly List<PointerState> fingers = [];

    /// <summary>
    /// The source is shared, so the Hand made last is the one that is heard.
    /// </summary>
    public Hand() => PointerPart.Source = into => { if (fingers.Count == 0) into.Add(mouse); else into.AddRange(fingers); };

    public void Move(float x, float y, int frames = 1) {
        var from = mouse.Position;
        for (int i = 1; i <= frames; i++) {
            mouse.Position = Vector2.Lerp(from, new(x, y), (float)i / frames);
            Frame();
        }
    }

    /// <summary>
    /// Held is a set of bits: 1 and then 2 make 3, and releasing 2 leaves 1.
    /// </summary>
    public void Press(int button = 1) { (mouse.Pressed, mouse.Held) = (button, mouse.Held | button); Frame(); }
    public void Release(int button = 1) { (mouse.Released, mouse.Held) = (button, mouse.Held & ~button); Frame(); }
    public void Click(float x, float y, int button = 1) { mouse.Position = new(x, y); Press(button); Release(button); }
    public void Turn(float steps) { mouse.Wheel = new(0, steps); Frame(); }

    public void Touch(int finger, float x, float y) {
        int at = fingers.FindIndex(f => f.Id == finger + 1);
        if (at < 0) fingers.Add(new(finger + 1, new(x, y), Held: 1, Pressed: 1)); else fingers[at] = fingers[at] with { Position = new(x, y) };
        Frame();
    }

    /// <summary>
    /// Needs a finger that is down, or the index is -1 and throws. The finger is removed after the
    /// frame, which still has to see it leave.
    /// </summary>
    public void Lift(int finger) {
        int at = fingers.FindIndex(f => f.Id == finger + 1);
        fingers[at] = fingers[at] with { Held = 0, Released = 1, IsLeaving = true };
        Frame();
        fingers.RemoveAt(at);
    }

    void Frame() {
        App.RunFrames(1);
        (mouse.Pressed, mouse.Released, mouse.Wheel) = (0, 0, default);
        for (int i = 0; i < fingers.Count; i++) fingers[i] = fingers[i] with { Pressed = 0 };
    }
}
