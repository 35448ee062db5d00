using Engine.Scenes;

namespace Engine.UI;

/// <summary>An outline in the x-y plane of its object. On a graphic of the UI it says where that can be hit.</summary>
public sealed partial class FlatShape : Component {
    /// <summary>Its corners in their order, in the object's own space.</summary>
    [Stored] public List<Vector2> Points { get; set; } = [];

    /// <summary>Whether the outline lies around a point, given by x and y of the world.</summary>
    public bool Contains(Vector2 worldPoint) {
        var place = Transform.LocalToWorld;
        Vector2 x = new(place.C0.X, place.C0.Y), y = new(place.C1.X, place.C1.Y), from = worldPoint - new Vector2(place.C3.X, place.C3.Y);
        float area = x.X * y.Y - x.Y * y.X;
        if (area == 0) return false;                    // seen from its edge
        var p = new Vector2(from.X * y.Y - from.Y * y.X, x.X * from.Y - x.Y * from.X) / area;
        bool isInside = false;                          // with each edge to the right of the point that changes
        for (int i = 0, before = Points.Count - 1; i < Points.Count; before = i++) {
            Vector2 a = Points[i], b = Points[before];
            if (a.Y > p.Y != b.Y > p.Y && p.X < (b.X - a.X) * (p.Y - a.Y) / (b.Y - a.Y) + a.X) isInside = !isInside;
        }
        return isInside;
    }
}
