using System.Numerics;
using Engine;
using Engine.UI;

namespace Client.Hud;

/// <summary>Elements of the interface that one must be able to read, as boxes of the canvas: what hovers over the world stays out of them.</summary>
sealed class KeptPlaces {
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

    /// <summary>Whether something of this size, from the middle of the canvas, would lie under one.</summary>
    public bool Meet(Vector4 box) {
        foreach (var kept in boxes) if (box.X < kept.Z && kept.X < box.Z && box.Y < kept.W && kept.Y < box.W) return true;
        return false;
    }
}
