using System.Numerics;

namespace Builder;

/// <summary>
/// A square of a walk map, looked at from above at four points of each metre: where somebody can stand there, and which cell leads to the next.
/// </summary>
sealed class WalkTile(Vector2 corner) {
    public const int Cells = 32;

    const int Parts = 4, Side = Cells * Parts + Parts, Middle = Parts / 2;
    const float Apart = 1f / Parts, Aside = 0.0071f;    // so that no point lies on an edge
    const float Steepest = 0.66f, Tall = 1.7f, Step = 0.45f, Uneven = 0.5f, Level = 0.12f, Same = 0.01f;

    readonly record struct Hit(int Point, float Y, bool IsUp, bool IsFlat);

    readonly List<Hit> hits = [];
    readonly int[] first = new int[Side * Side + 1];    // of each point's hits, the highest first
    readonly List<float>[] stands = new List<float>[Side * Side];

    // ---- what lies there ----

    public void Add(Vector3 a, Vector3 b, Vector3 c) {
        var normal = Vector3.Cross(b - a, c - a);
        if (Math.Abs(normal.Y) < 1e-7f) return;
        var (from, to) = (PointOf(Vector3.Min(a, Vector3.Min(b, c)), true), PointOf(Vector3.Max(a, Vector3.Max(b, c)), false));
        bool isFlat = Math.Abs(normal.Y) > Steepest * normal.Length();
        for (int z = from.Z; z <= to.Z; z++)
            for (int x = from.X; x <= to.X; x++) {
                var at = PlaceOf(x, z);
                float u = Edge(a, b, at), v = Edge(b, c, at), w = Edge(c, a, at);
                if ((u < 0 || v < 0 || w < 0) && (u > 0 || v > 0 || w > 0)) continue;
                hits.Add(new(z * Side + x, a.Y - (normal.X * (at.X - a.X) + normal.Z * (at.Y - a.Z)) / normal.Y, normal.Y > 0, isFlat));
            }
    }

    /// <summary>Ground that goes on below everything else, by the height of each place.</summary>
    public void Add(Func<Vector2, float> ground) {
        var heights = new float[Side * Side];
        for (int i = 0; i < heights.Length; i++) heights[i] = ground(PlaceOf(i % Side, i / Side));
        for (int i = 0; i < heights.Length; i++) {
            int alongX = i % Side == 0 ? 1 : -1, alongZ = i < Side ? Side : -Side;
            var slope = new Vector2(heights[i + alongX] - heights[i], heights[i + alongZ] - heights[i]) * Parts;
            hits.Add(new(i, heights[i], true, 1 > Steepest * MathF.Sqrt(1 + slope.LengthSquared())));
        }
    }

    Vector2 PlaceOf(int x, int z) => corner + new Vector2(x * Apart + Aside, z * Apart + Aside * 1.7f);

    (int X, int Z) PointOf(Vector3 place, bool isLow) {
        var at = (new Vector2(place.X, place.Z) - corner) * Parts;
        return isLow
            ? (Math.Max(0, (int)MathF.Floor(at.X) - 1), Math.Max(0, (int)MathF.Floor(at.Y) - 1))
            : (Math.Min(Side - 1, (int)MathF.Ceiling(at.X)), Math.Min(Side - 1, (int)MathF.Ceiling(at.Y)));
    }

    static float Edge(Vector3 a, Vector3 b, Vector2 p) => (b.X - a.X) * (p.Y - a.Z) - (b.Z - a.Z) * (p.X - a.X);

    /// <summary>When all has been added: finds out where there is room for somebody who isn't below a height.</summary>
    public void Sort(float lowest) {
        hits.Sort(static (a, b) => a.Point != b.Point ? a.Point - b.Point : b.Y.CompareTo(a.Y));
        for (int point = 0, i = 0; point < stands.Length; point++) {
            first[point] = i;
            int inside = 0;
            float above = float.MaxValue;
            for (; i < hits.Count && hits[i].Point == point; above = hits[i++].Y) {
                var hit = hits[i];
                if (hit.IsUp && inside == 0 && hit.IsFlat && hit.Y >= lowest && above - hit.Y >= Tall) (stands[point] ??= []).Add(hit.Y);
                inside = Math.Max(0, inside + (hit.IsUp ? 1 : -1));
            }
        }
        first[^1] = hits.Count;
        Bridge(1);
        Bridge(Side);
    }

    // Nobody falls between two planks.
    void Bridge(int step) {
        var found = new List<(int Point, float Y)>();
        for (int point = step; point < stands.Length - step; point++)
            foreach (float y in stands[point - step] ?? [])
                if (float.IsNaN(Near(point, y, Step)) && Near(point + step, y, Level) is var other && !float.IsNaN(other)
                    && IsFree(point, Math.Max(y, other)))
                    found.Add((point, (y + other) / 2));
        foreach (var (point, y) in found) (stands[point] ??= []).Add(y);
    }

    bool IsFree(int point, float y) {
        int inside = 0;
        float above = float.MaxValue;
        for (int i = first[point]; i < first[point + 1] && hits[i].Y > y; i++) (inside, above) = (Math.Max(0, inside + (hits[i].IsUp ? 1 : -1)), hits[i].Y);
        return inside == 0 && above - y >= Tall;
    }

    // ---- cells ----

    static int MiddleOf(int x, int z) => (z * Parts + Middle) * Side + x * Parts + Middle;

    /// <summary>Heights in a cell with room for a figure, the highest first.</summary>
    public void Layers(int x, int z, List<float> into) {
        into.Clear();
        int middle = MiddleOf(x, z);
        foreach (float y in stands[middle] ?? []) if (HasRoom(middle, y)) into.Add(y);
    }

    bool HasRoom(int middle, float y) {
        for (int dz = -1; dz <= 1; dz++) for (int dx = -1; dx <= 1; dx++) if (float.IsNaN(Near(middle + dz * Side + dx, y, Uneven))) return false;
        return true;
    }

    float Near(int point, float y, float most) {
        float found = float.NaN;
        foreach (float stand in stands[point] ?? []) if (Math.Abs(stand - y) <= most) (found, most) = (stand, Math.Abs(stand - y));
        return found;
    }

    /// <summary>Where one comes out who walks from a cell to the next one along x or z; no number when something is in the way.</summary>
    public float Walk(int x, int z, float y, bool alongX) {
        int point = MiddleOf(x, z);
        for (int i = 0; i < Parts && !float.IsNaN(y); i++) y = Near(point += alongX ? 1 : Side, y, Step);
        return y;
    }

    public static bool IsSame(float a, float b) => Math.Abs(a - b) < Same;

    /// <summary>The highest surface of a cell where nobody can stand, and whether something lies on the ground there; none where there is nothing.</summary>
    public (float Height, bool IsBlocked)? Top(int x, int z) {
        int middle = MiddleOf(x, z), from = first[middle], to = first[middle + 1];
        return from == to ? null : (hits[from].Y, to - from > 1);
    }
}
