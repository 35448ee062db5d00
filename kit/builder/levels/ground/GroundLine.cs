using System.Numerics;

namespace Builder;

/// <summary>A line over the ground, drawn softly through its points. Each point carries a value, such as a height, that changes along the way.</summary>
sealed class GroundLine {
    /// <summary>What is nearest to a place: how far off, on which side, and the value there.</summary>
    public readonly record struct Near(float Distance, bool IsLeft, float Value);

    const float Spread = 0.5f;                          // what is this much further off than the nearest still counts for the mixed value

    readonly Vector2[] points, left;                    // left: at a right angle to the line
    readonly float[] along;

    /// <summary>The value at each of its fine points, which lie about as far apart as asked for.</summary>
    public float[] Values { get; }
    public ReadOnlySpan<Vector2> Points => points;
    public float Length => along[^1];

    public GroundLine(List<Vector3> through, float apart) {
        var fine = new List<Vector3>();
        for (int i = 0; i < through.Count - 1; i++) {
            var (a, b, c, d) = (through[Math.Max(0, i - 1)], through[i], through[i + 1], through[Math.Min(through.Count - 1, i + 2)]);
            int steps = Math.Max(1, (int)(Flat(c - b).Length() / apart));
            for (int s = 0; s < steps; s++) fine.Add(Between(a, b, c, d, (float)s / steps));
        }
        fine.Add(through[^1]);
        (points, Values) = ([.. fine.Select(Flat)], [.. fine.Select(static p => p.Y)]);
        (left, along) = (new Vector2[points.Length], new float[points.Length]);
        for (int i = 0; i < points.Length; i++) {
            var way = Vector2.Normalize(points[Math.Min(i + 1, points.Length - 1)] - points[Math.Max(i - 1, 0)]);
            left[i] = new(-way.Y, way.X);
            if (i > 0) along[i] = along[i - 1] + Vector2.Distance(points[i - 1], points[i]);
        }
    }

    GroundLine(GroundLine whole, int from, int to) =>
        (points, left, along, Values) = (whole.points[from..to], whole.left[from..to], whole.along[from..to], whole.Values[from..to]);

    static Vector2 Flat(Vector3 p) => new(p.X, p.Z);

    // Through b and c; a value goes evenly from one to the other.
    static Vector3 Between(Vector3 a, Vector3 b, Vector3 c, Vector3 d, float t) =>
        ((2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t * t + (3 * b - a - 3 * c + d) * t * t * t) / 2) with { Y = b.Y + (c.Y - b.Y) * Ground.Soft(t) };

    /// <summary>The nearest place of the line.</summary>
    public Near To(Vector2 place) {
        float best = float.MaxValue, part = 0;
        int at = 0;
        for (int i = 0; i + 1 < points.Length; i++) {
            var way = points[i + 1] - points[i];
            float t = Math.Clamp(Vector2.Dot(place - points[i], way) / way.LengthSquared(), 0, 1), away = Vector2.DistanceSquared(place, points[i] + way * t);
            if (away < best) (best, at, part) = (away, i, t);
        }
        var side = Vector2.Lerp(left[at], left[at + 1], part);
        return new(MathF.Sqrt(best), Vector2.Dot(place - Vector2.Lerp(points[at], points[at + 1], part), side) >= 0,
            Values[at] + (Values[at + 1] - Values[at]) * part);
    }

    /// <summary>
    /// The value of all that is about as near as the nearest, which the caller knows. Between two banks it goes softly from one to the other,
    /// where that of the nearest place jumps.
    /// </summary>
    public float Mixed(Vector2 place, float nearest) {
        float sum = 0, all = 0, reach = nearest * Spread + 1;
        for (int i = 0; i + 1 < points.Length; i++) {
            var way = points[i + 1] - points[i];
            float t = Math.Clamp(Vector2.Dot(place - points[i], way) / way.LengthSquared(), 0, 1);
            float share = 1 - (Vector2.Distance(place, points[i] + way * t) - nearest) / reach;
            if (share <= 0) continue;
            sum += share * share * (Values[i] + (Values[i + 1] - Values[i]) * t);
            all += share * share;
        }
        return sum / all;
    }

    /// <summary>The place so many metres from the start, and the way on from there.</summary>
    public (Vector2 Place, Vector2 Way) At(float metres) {
        int found = Array.BinarySearch(along, metres), i = Math.Clamp(found < 0 ? ~found - 1 : found, 0, points.Length - 2);
        return (Vector2.Lerp(points[i], points[i + 1], (metres - along[i]) / (along[i + 1] - along[i])), Vector2.Normalize(points[i + 1] - points[i]));
    }

    /// <summary>The stretch that answers for all places in a circle as the whole line does; none when all of it is further away.</summary>
    public GroundLine? Around(Vector2 centre, float radius, float reach) {
        float nearest = To(centre).Distance;
        if (nearest > radius + reach) return null;
        int from = 0, to = points.Length;
        while (from < points.Length - 2 && IsFar(from)) from++;
        while (to > from + 2 && IsFar(to - 2)) to--;
        return new(this, from, to);

        // Places of the circle have something within the nearest and the radius; what is further off by the spread counts too.
        bool IsFar(int i) => Vector2.Distance(points[i], centre) - Vector2.Distance(points[i], points[i + 1]) > (nearest + radius) * (1 + Spread) + 1 + radius;
    }
}
