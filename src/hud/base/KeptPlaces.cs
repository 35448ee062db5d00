using System.Numerics;
using Engine;
using Engine.UI;

namespace Client.Hud;

/// <summary>Elements of the interface that one must be able to read, as boxes of the canvas: what hovers over the world stays out of them.</summary>
sealed class KeptPlaces {
    const float Gap = 6;

    readonly List<UIRect> elements = [];
    readonly List<Vector4> boxes = [];
    readonly Vector3[] corners = new Vector3[4];

    public bool IsEmpty => boxes.Count == 0;

    public void Add(UIRect element) { if (!elements.Contains(element)) elements.Add(element); }

    /// <summary>Finds where they are now; hidden ones take no room.</summary>
    public void Update(Vector2 canvas) {
        boxes.Clear();
        var unit = canvas / new Vector2(Math.Max(Screen.Width, 1), Math.Max(Screen.Height, 1));
        for (int i = elements.Count - 1; i >= 0; i--) {
            if (!elements[i].Alive()) { elements.RemoveAt(i); continue; }
            if (!elements[i].SceneObject.ActiveInTree) continue;
            elements[i].GetCorners(corners);
            Vector2 min = new Vector2(corners[0].X, corners[0].Y) * unit - canvas / 2, max = new Vector2(corners[2].X, corners[2].Y) * unit - canvas / 2;
            boxes.Add(new(min, max.X, max.Y));
        }
    }

    /// <summary>The shortest move that brings a box off the elements and leaves it on the canvas; none when there is no room beside them.</summary>
    public Vector2 WayOut(Vector4 box, Vector2 half) {
        if (!Meet(box)) return default;
        var (best, shortest) = (default(Vector2), float.MaxValue);
        foreach (var kept in boxes)
            foreach (var way in (ReadOnlySpan<Vector2>)[
                new(kept.Z - box.X + Gap, 0), new(kept.X - box.Z - Gap, 0), new(0, kept.W - box.Y + Gap), new(0, kept.Y - box.W - Gap)]) {
                var moved = box + new Vector4(way, way.X, way.Y);
                if (way.Length() >= shortest || moved.X < -half.X || moved.Y < -half.Y || moved.Z > half.X || moved.W > half.Y || Meet(moved)) continue;
                (best, shortest) = (way, way.Length());
            }
        return best;
    }

    /// <summary>Whether something of this size, from the middle of the canvas, would lie under one.</summary>
    public bool Meet(Vector4 box) {
        foreach (var kept in boxes) if (box.X < kept.Z && kept.X < box.Z && box.Y < kept.W && kept.Y < box.W) return true;
        return false;
    }
}
