using System.Numerics;
using Engine;
using Engine.Inputs;
using Engine.Scenes;
using Engine.UI;

namespace Client.Tests;

/// <summary>A mouse, and elements for it on a canvas of one unit a pixel.</summary>
static class Mouse {
    public static Canvas NewCanvas(int order = 0) {
        var canvas = new SceneObject("Canvas").Add<Canvas>();
        canvas.SortingOrder = order;
        return canvas;
    }

    /// <summary>An image whose middle is at a place of the screen.</summary>
    public static UIRect Plate(Transform parent, float x, float y, float width, float height, string name = "Plate") {
        var rect = new SceneObject(name, parent).Add<Image>().Rect;
        rect.Size = new(width, height);
        rect.Position = new(x, y, 0);
        return rect;
    }

    public static Vector2 PlaceOf(Component c) => new(MathF.Round(c.Transform.Position.X), MathF.Round(c.Transform.Position.Y));

    public static void Move(float x, float y) {
        SimulatedInput.MoveMouse(x, y);
        App.RunFrames(1);
    }

    public static void Press(float x, float y) {
        Move(x, y);
        SimulatedInput.Press(Key.MouseLeft);
        App.RunFrames(1);
    }

    public static void Release() {
        SimulatedInput.Release(Key.MouseLeft);
        App.RunFrames(2);
    }

    public static void Click(float x, float y) {
        Press(x, y);
        Release();
    }

    /// <summary>Goes there in small steps, as a hand does.</summary>
    public static void Pull(float x, float y, int steps = 4) {
        var from = Input.MousePosition;
        for (int i = 1; i <= steps; i++) Move(from.X + (x - from.X) * i / steps, from.Y + (y - from.Y) * i / steps);
    }

    public static void Drag(float x, float y, float toX, float toY) {
        Press(x, y);
        Pull(toX, toY);
        Release();
    }
}
