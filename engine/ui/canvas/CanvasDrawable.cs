using Engine.Graphics;

namespace Engine.UI;

/// <summary>A canvas as cameras see it, together with those below that keep their place in it.</summary>
sealed class CanvasDrawable(Canvas canvas) : Drawable(canvas) {
    public override Bounds LocalBounds {
        get {
            var (min, max) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
            Surround(canvas, Matrix4.Identity, canvas.Transform.WorldToLocal, ref min, ref max);
            if (min.X > max.X) return default;
            // Around the middle of the canvas: those that cover the same screen are then equally far away, and keep their order.
            var middle = new Vector3(canvas.Rect.Area.Centre, 0);
            return new(middle, Vector3.Max(Vector3.Abs(min - middle), Vector3.Abs(max - middle)));
        }
    }

    public override int BoundsVersion => VersionOf(canvas);
    public override int SortingLayer => canvas.SortingLayer;
    public override int SortingOrder => canvas.SortingOrder;

    public override void Collect(DrawQueue queue) {
        var root = canvas.Root;
        if (!root.Camera.Alive() || root.Camera == queue.View.Camera) canvas.Content.Emit(queue, null);
    }

    static void Surround(Canvas canvas, in Matrix4 place, in Matrix4 toTop, ref Vector3 min, ref Vector3 max) {
        var box = canvas.Content.Box.Transformed(place);
        if (canvas.Content.DrawCount > 0) (min, max) = (Vector3.Min(min, box.Min), Vector3.Max(max, box.Max));
        foreach (var child in canvas.Content.Children)
            if (!child.OwnOrder) Surround(child, toTop * child.Transform.LocalToWorld, toTop, ref min, ref max);
    }

    static int VersionOf(Canvas canvas) {
        int version = canvas.Content.BoxVersion;
        foreach (var child in canvas.Content.Children) if (!child.OwnOrder) version += VersionOf(child);
        return version;
    }
}
