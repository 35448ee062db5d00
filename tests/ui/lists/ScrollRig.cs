/*
 * Builds a canvas with a view, a viewport and a content rect, puts a ScrollView over them, and
 * plays finger and wheel by calling its pointer handlers directly. A drag goes Grip, Pull, LetGo:
 * the one PointerEvent they share carries the position from call to call, and each step runs
 * frames so that the scroll view can react.
 */
using System.Numerics;
using Engine;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tests;

/// <summary>A scroll view of 300 x 400 units, and a finger for it.</summary>
sealed class ScrollRig {
    public readonly ScrollView Scroll;
    public readonly UIRect View, Content;
    readonly PointerEvent finger = new();

    public ScrollRig(bool vertical = true) {
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        View = new SceneObject("List", canvas.Transform).Add<UIRect>();
        (View.Pivot, View.Size) = (Vector2.UnitY, new(300, 400));
        // Stretched over the whole view without a margin, so it follows when a test gives the view
        // another size.
        var viewport = new SceneObject("Viewport", View).Add<UIRect>();
        (viewport.Pivot, viewport.AnchorMin, viewport.AnchorMax, viewport.SizeDelta) = (Vector2.UnitY, Vector2.Zero, Vector2.One, default);
        Content = new SceneObject("Content", viewport).Add<UIRect>();
        Content.Pivot = Vector2.UnitY;
        Content.AnchorMin = Vector2.UnitY;
        Content.AnchorMax = Vector2.UnitY;
        Content.Size = new(300, 400);
        Content.AnchoredPosition = default;
        Scroll = View.SceneObject.Add<ScrollView>();
        (Scroll.Viewport, Scroll.Content, Scroll.Horizontal, Scroll.Vertical) = (viewport, Content, !vertical, vertical);
    }

    /// <summary>Adds the component that is tried, on the scroll view or on its content.</summary>
    public T Add<T>(bool onContent = false) where T : Component, new() => (onContent ? Content : View).SceneObject.Add<T>();

    public void Grip() {
        // Each drag starts at (500, 500) again, wherever the last one ended.
        finger.Position = finger.PressPosition = new(500);
        Scroll.OnBeginDrag(finger);
        App.RunFrames(1);
    }

    public void Pull(float x, float y, int frames = 1) {
        for (int i = 0; i < frames; i++) {
            // x and y are the whole way, not the way per frame: Pull(-120, 0, 4) moves the finger
            // by -30 in each of four frames.
            finger.Position += new Vector2(x, y) / frames;
            Scroll.OnDrag(finger);
            App.RunFrames(1);
        }
    }

    public void LetGo(int frames = 1) {
        Scroll.OnEndDrag(finger);
        App.RunFrames(frames);
    }

    /// <summary>Turns the wheel towards the end, negative: towards the start, and waits until it rests.</summary>
    public void Turn(int steps) {
        finger.Wheel = new(0, -Math.Sign(steps));
        for (int i = 0; i < Math.Abs(steps); i++) { Scroll.OnPointerWheel(finger); App.RunFrames(1); }
        App.RunFrames(40);
    }
}
