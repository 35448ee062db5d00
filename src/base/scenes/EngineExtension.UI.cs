using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Vexmoor;

// The interface: rectangles, colours and texts.
public static partial class EngineExtension {
    public static void Reset(this UIRect? rect) {
        if (!rect.Alive()) return;
        rect.LocalPosition = Vector3.Zero;
        rect.AnchoredPosition = Vector2.Zero;
        rect.SizeDelta = Vector2.Zero;
        rect.LocalScale = Vector3.One;
    }

    public static void ResetRectTransform(this SceneObject? obj) {
        if (obj.Alive()) Reset(obj.Transform as UIRect);
    }

    public static Image? GetChildImage(this Transform? root, string childName) => GetChildByName(root, childName)?.SceneObject.Get<Image>();

    public static Label? GetChildText(this Transform? root, string childName) => GetChildByName(root, childName)?.SceneObject.Get<Label>();

    // ---- Rectangles

    /// <summary>A rectangle has no depth of its own, so z is left out.</summary>
    public static void SetAnchorPosition(this UIRect rect, float x, float y, float z) => rect.AnchoredPosition = new(x, y);

    public static Vector3 AppendLocalPosition(this UIRect rect, Vector3 vector3) => rect.LocalPosition += vector3;

    public static Vector3 AppendLocalPosition(this UIRect rect, float x, float y) => AppendLocalPosition(rect, new Vector3(x, y, 0));

    /// <summary>Its area moved to its place in the world, without scale.</summary>
    public static Rect GetWorldRect(this UIRect rect) {
        var (area, position) = (rect.Area, rect.Position);
        return new(area.X + position.X, area.Y + position.Y, area.Width, area.Height);
    }

    public static Vector3[] GetWorldCornersEx(this UIRect rect) => Corners(rect, true);

    public static Vector3[] GetLocalCornersEx(this UIRect rect) => Corners(rect, false);

    /// <summary>The point of the screen in the rectangle's own space, inside or not.</summary>
    public static Vector2 RectangleContainsScreenPoint(this UIRect rect, Vector3 screenPoint, Camera? camera) =>
        rect.FromScreen(new(screenPoint.X, screenPoint.Y), camera) ?? Vector2.Zero;

    public static void RectangleContainsScreenPoint(this UIRect rect, float x, float y, Camera? camera, out float ox, out float oy) {
        var point = RectangleContainsScreenPoint(rect, new Vector3(x, y, 0), camera);
        (ox, oy) = (point.X, point.Y);
    }

    // ---- Looks

    public static void SetTextColor(this Graphic graphic, float r, float g, float b, float a) => graphic.Colour = new(r, g, b, a);

    public static void SetColor(this Image image, float r, float g, float b, float alpha) => image.Colour = new(r, g, b, alpha);

    public static void SetAlpha(this Image image, float alpha) => image.Alpha = alpha;

    /// <summary>Adds choices to those that are there; the list's own method of that name replaces them.</summary>
    public static void SetOptions(DropDown dropDown, string[] texts) => dropDown.SetOptions([.. dropDown.Options, .. texts]);

    static Vector3[] Corners(UIRect rect, bool world) {
        var corners = new Vector3[4];
        rect.GetCorners(corners, world);
        return corners;
    }
}
