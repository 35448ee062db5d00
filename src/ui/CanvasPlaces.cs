using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Which canvas an element is drawn by, and where its places lie on the screen.</summary>
static class CanvasPlaces {
    /// <summary>The nearest canvas here or above that is sorted by an order of its own; what lies in it is drawn with it.</summary>
    public static Canvas? Leader(this Canvas? canvas) {
        while (canvas is { OwnOrder: false } && canvas.Transform.Parent?.SceneObject.GetAbove<Canvas>(true) is { } above) canvas = above;
        return canvas;
    }

    /// <summary>The camera that shows a canvas; none when it lies on the screen itself.</summary>
    public static Camera? Eye(this Canvas? canvas) {
        if (!canvas.Alive()) return null;
        var root = canvas.Root;
        if (root.Mode == CanvasMode.Overlay) return null;
        return root.Camera.Alive() ? root.Camera : root.Mode == CanvasMode.World ? Camera.Main : null;
    }

    /// <summary>A point of the world in pixels.</summary>
    public static Vector2 ToScreen(Vector3 point, Camera? camera) {
        if (camera.Alive()) point = camera.WorldToScreen(point);
        return new(point.X, point.Y);
    }

    /// <summary>The point of the world at a pixel, as far away as another one.</summary>
    public static Vector3 ToWorld(Vector2 pixel, Vector3 asFarAs, Camera? camera) =>
        camera.Alive() ? camera.ScreenToWorld(new(pixel, camera.WorldToScreen(asFarAs).Z)) : new(pixel, asFarAs.Z);
}
