/*
 * Collects the graphics under a screen point, front to back, by walking each canvas's items from
 * the last drawn to the first. Child canvases are searched at their place among the items, so
 * their hits fall into the right order. A graphic whose area contains the point must also pass
 * Reaches, which asks the components on it and above it.
 */
using Engine.Graphics;
using Engine.Scenes;

namespace Engine.UI;

/// <summary>The hit test of the UI: finds what lies under a point of the screen.</summary>
static class PointerRay {
    public static void Cast(Vector2 point, List<PointerHit> into) {
        foreach (var canvas in CanvasStack.FrontToBack()) Cast(canvas, point, canvas.Root.RayCamera, into);
    }

    static void Cast(Canvas canvas, Vector2 point, Camera? camera, List<PointerHit> into) {
        canvas.Content.FollowTree();
        var items = canvas.Content.Items;
        var onCanvas = canvas.Rect.FromScreen(point, camera);
        for (int i = items.Length - 1; i >= 0; i--) {   // what is drawn last lies in front
            if (items[i].Child is { } child) {
                if (child.EnabledInTree) Cast(child, point, camera, into);
                continue;
            }
            var graphic = items[i].Graphic!;
            if (!graphic.PointerTarget || items[i].Step == MaskStep.Lower) continue;
            // Tests in canvas space where the item gives a point for it, otherwise from the screen
            // through the camera.
            bool isHit = items[i].Find(onCanvas) is { } at ? graphic.Rect.Area.Contains(at) : graphic.Rect.Contains(point, camera);
            if (!isHit || !graphic.EnabledInTree) continue;
            // Comes last, as it walks up the tree; the tests before it are cheaper.
            if (Reaches(graphic, point, camera)) into.Add(new(graphic.SceneObject, canvas));
        }
    }

    // Filters, masks and groups from the graphic up to the next canvas with an order of its own.
    static bool Reaches(Graphic graphic, Vector2 point, Camera? camera) {
        // False once a group that ignores its parents was passed: groups above it no longer count,
        // but filters and masks still do.
        bool groupsCount = true;
        for (Transform? at = graphic.Transform; at != null; at = at.Parent) {
            bool isLast = false, ignoresParents = false;
            foreach (var c in at.SceneObject.Components) {
                if (!c.Enabled) continue;
                if (c is IPointerFilter filter && !filter.Takes(point, camera)) return false;
                if (at == graphic.Transform && c is FlatShape shape && !IsIn(shape, graphic.Rect, point, camera)) return false;
                switch (c) {
                    case UIGroup group when groupsCount:
                        if (!group.BlocksPointer) return false;
                        ignoresParents |= group.IgnoresParents;
                        break;
                    // A mask cuts off what lies below its object, not the graphic beside it on the
                    // same object.
                    case RectMask or Mask when at != graphic.Transform && graphic.Maskable && !((UIRect)at).Contains(point, camera): return false;
                    case Canvas canvas: isLast |= canvas.OwnOrder; break;
                }
            }
            // Only after the loop, so that all components beside the canvas have been asked,
            // whatever their order.
            if (isLast) return true;
            groupsCount &= !ignoresParents;
        }
        return true;
    }

    static bool IsIn(FlatShape shape, UIRect rect, Vector2 point, Camera? camera) {
        // The shape measures in x and y of the world, so the point goes from the screen onto the
        // rectangle and from there into the world.
        if (rect.FromScreen(point, camera) is not { } at) return false;
        var world = rect.ToWorld(new(at, 0));
        return shape.Contains(new(world.X, world.Y));
    }
}
