using System.Numerics;
using TqSceneSpace;

namespace Client.Navigation;

// Places where a figure can stop without touching two walls: in a corner only the part beyond a diagonal is safe.
public static partial class TqSpace {
    public const float T_UNLIMIT = 999999, CLAMP_EPSILON = 0.0001f, CLAMP_MARGIN = 0.05f;

    const float Far = 1 - CLAMP_MARGIN, Still = 0.001f, FixStep = 0.05f, FixReach = 10;
    const int MostClamps = 8;

    static readonly Func<Vector2, bool> isSafe = static at => DetectPosSafeDiagnal(at.X, searchHeight, at.Y);

    // The lines that part safe from unsafe, in the cell: two rise with x, two fall.
    static readonly (Vector2 From, Vector2 To)
        below = (new(CLAMP_MARGIN, 0), new(1, Far)), above = (new(0, CLAMP_MARGIN), new(Far, 1)),
        near = (new(0, Far), new(Far, 0)), far = (new(CLAMP_MARGIN, 1), new(1, CLAMP_MARGIN));

    /// <summary>Which sides of a cell are walls; north is where z grows. With three walls the one side that is open.</summary>
    public enum CornerType { None, NorthWest, NorthEast, SouthEast, SouthWest, ThreeWallsNorth, ThreeWallsEast, ThreeWallsSouth, ThreeWallsWest }

    public static CornerType DetectCornerType(int gridX, int gridZ) {
        if (!IsWalkable(gridX + 0.5f, gridZ + 0.5f)) return CornerType.None;
        bool west = !IsWalkable(gridX - 0.5f, gridZ + 0.5f), east = !IsWalkable(gridX + 1.5f, gridZ + 0.5f);
        bool north = !IsWalkable(gridX + 0.5f, gridZ + 1.5f), south = !IsWalkable(gridX + 0.5f, gridZ - 0.5f);
        return (north, east, south, west) switch {
            (true, false, false, true) => CornerType.NorthWest,
            (true, true, false, false) => CornerType.NorthEast,
            (false, true, true, false) => CornerType.SouthEast,
            (false, false, true, true) => CornerType.SouthWest,
            (false, true, true, true) => CornerType.ThreeWallsNorth,
            (true, false, true, true) => CornerType.ThreeWallsEast,
            (true, true, false, true) => CornerType.ThreeWallsSouth,
            (true, true, true, false) => CornerType.ThreeWallsWest,
            _ => CornerType.None
        };
    }

    /// <summary>Whether one can stop there.</summary>
    public static bool DetectPosSafeDiagnal(float x, float y, float z) {
        if (_sceneSpace?.GetNearlyWalkHeight(null, new Vector3(x, y, z).ToSpacePos(), out _) != true) return false;
        var (gridX, gridZ) = ((int)MathF.Floor(x), (int)MathF.Floor(z));
        return IsOnSafeSide(DetectCornerType(gridX, gridZ), x - gridX, z - gridZ, 0);
    }

    // With an edge above 0 the tip of a wedge is safe too.
    static bool IsOnSafeSide(CornerType type, float u, float v, float edge) => type switch {
        CornerType.NorthWest => u >= v + CLAMP_MARGIN,
        CornerType.NorthEast => u + v <= Far,
        CornerType.SouthEast => u <= v - CLAMP_MARGIN,
        CornerType.SouthWest => u + v >= 1 + CLAMP_MARGIN,
        CornerType.ThreeWallsNorth => v >= Upper(u, edge),
        CornerType.ThreeWallsEast => u >= Upper(v, edge),
        CornerType.ThreeWallsSouth => v <= 1 - Upper(u, edge),
        CornerType.ThreeWallsWest => u <= 1 - Upper(v, edge),
        _ => true
    };

    static float Upper(float beside, float edge) {
        float least = Math.Max(beside, 1 - beside) + CLAMP_MARGIN;
        return edge > 0 ? Math.Min(least, 1 - edge) : least;
    }

    /// <summary>Whether two stretches cross, where, and in what part of each their lines do.</summary>
    public static bool LineSegmentIntersection(
        float fromX1, float fromZ1, float toX1, float toZ1, float fromX2, float fromZ2, float toX2, float toZ2,
        out float intersectX, out float intersectZ, out float t1, out float t2) {
        Vector2 r = new(toX1 - fromX1, toZ1 - fromZ1), s = new(toX2 - fromX2, toZ2 - fromZ2), w = new(fromX2 - fromX1, fromZ2 - fromZ1);
        float den = r.X * s.Y - r.Y * s.X;
        intersectX = intersectZ = 0;
        t1 = t2 = T_UNLIMIT;
        if (Math.Abs(den) < CLAMP_EPSILON) return false;
        (t1, t2) = ((w.X * s.Y - w.Y * s.X) / den, (w.X * r.Y - w.Y * r.X) / den);
        if (!IsPart(t1) || !IsPart(t2)) return false;
        (intersectX, intersectZ) = (fromX1 + t1 * r.X, fromZ1 + t1 * r.Y);
        return true;
    }

    static bool IsPart(float t) => t is >= 0 and <= 1;

    /// <summary>In what part of a move it enters the cell, shifted a little: inwards for 1, outwards for any other but 0.</summary>
    public static void _clampLerpValueInnerGrid(float fromX, float fromY, float toXInGrid, float toYInGrid, out float t, int adjustType) {
        float way = Math.Max(Math.Abs(toXInGrid - fromX), Math.Abs(toYInGrid - fromY));
        float margin = adjustType == 0 ? 0 : Math.Max(CLAMP_EPSILON / way, CLAMP_EPSILON) * (adjustType == 1 ? 1 : -1);
        t = 0;
        if (fromX < 0) t = Math.Min(margin - fromX / (toXInGrid - fromX), 1);
        else if (fromX >= 1) t = Math.Min((fromX - 1) / (fromX - toXInGrid) + margin, 1);
        if (fromY < 0) t = Math.Max(t, margin - fromY / (toYInGrid - fromY));
        else if (fromY >= 1) t = Math.Min(Math.Max(t, (fromY - 1) / (fromY - toYInGrid) + margin), 1);
    }

    /// <summary>Draws the end of a move back to the safe side of its cell.</summary>
    public static void ClampToSafeDiagonal(ref float x, ref float z, CornerType cornerType, int gridX, int gridZ, float fromX, float fromZ) {
        for (int i = 0; i < MostClamps && Clamp(ref x, ref z, cornerType, gridX, gridZ, fromX, fromZ); i++)
            (gridX, gridZ) = ((int)MathF.Floor(x), (int)MathF.Floor(z));
    }

    // Whether it has gone to another corner, which is to be looked at as well.
    static bool Clamp(ref float x, ref float z, CornerType type, int gridX, int gridZ, float fromX, float fromZ) {
        Vector2 corner = new(gridX, gridZ), to = new Vector2(x, z) - corner, from = new Vector2(fromX, fromZ) - corner, way = to - from;
        if (type == CornerType.None || way.Length() < Still || IsOnSafeSide(type, to.X, to.Y, CLAMP_EPSILON)) return false;
        if (PartTo(type, from, to) is { } part) {
            if (part != T_UNLIMIT) (x, z) = (fromX + way.X * part, fromZ + way.Y * part);
            return false;
        }
        _clampLerpValueInnerGrid(from.X, from.Y, to.X, to.Y, out float t, -1);
        (x, z) = (fromX + way.X * t, fromZ + way.Y * t);
        var (newX, newZ) = ((int)MathF.Floor(x), (int)MathF.Floor(z));
        return t > 0 && (newX != gridX || newZ != gridZ) && DetectCornerType(newX, newZ) != CornerType.None;
    }

    // In what part of the move the safe side begins; none when its line misses the diagonals.
    static float? PartTo(CornerType type, Vector2 from, Vector2 to) {
        var (first, second) = type switch {
            CornerType.NorthWest => (below, below),
            CornerType.NorthEast => (near, near),
            CornerType.SouthEast => (above, above),
            CornerType.SouthWest => (far, far),
            CornerType.ThreeWallsNorth => (above, far),
            CornerType.ThreeWallsEast => (below, far),
            CornerType.ThreeWallsSouth => (below, near),
            _ => (above, near)
        };
        if (Cross(first, out float t1, out float along1)) return t1;
        if (first == second) return t1 == T_UNLIMIT || IsPart(along1) ? t1 : null;
        if (Cross(second, out float t2, out float along2)) return t2;
        return (IsPart(along1), IsPart(along2)) switch {
            (true, true) => Math.Abs(t2) < Math.Abs(t1) ? t2 : t1,
            (true, false) => t1,
            (false, true) => t2,
            _ => null
        };

        bool Cross((Vector2 From, Vector2 To) line, out float t, out float along) =>
            LineSegmentIntersection(from.X, from.Y, to.X, to.Y, line.From.X, line.From.Y, line.To.X, line.To.Y, out _, out _, out t, out along);
    }

    /// <summary>The nearest safe place along a line, to both sides; true when it is another one and there is any.</summary>
    public static bool TryFixPosSafeDiagonal(
        float startX, float startY, float startZ, float dirX, float dirZ, out float resultX, out float resultY, out float resultZ) {
        (resultX, resultY, resultZ) = (startX, startY, startZ);
        for (float s = 0; s <= FixReach; s += FixStep)
            foreach (float way in (ReadOnlySpan<float>)[s, -s]) {
                var (x, z) = (startX + way * dirX, startZ + way * dirZ);
                if (!DetectPosSafeDiagnal(x, startY, z)) continue;
                (resultX, resultY, resultZ) = (x, GetNearlyWalkHeight(new(x, startY, z), true), z);
                return s > 0;
            }
        searchHeight = startY;
        if (!SpaceCommon.SearchAround(new(startX, startZ), FixReach, FixReach, FixStep, isSafe, out var found, Low, Low + GetMapSize(), MostChecks))
            return false;
        (resultX, resultY, resultZ) = (found.X, GetNearlyWalkHeight(new(found.X, startY, found.Y), true), found.Y);
        return true;
    }

    /// <summary><see cref="CheckDirectWalk"/>, with an end that is safe.</summary>
    public static bool CheckDirectWalkWithCornerClamp(Vector3 from, Vector3 to, out float arrivePosX, out float arrivePosY, out float arrivePosZ) {
        bool arrives = CheckDirectWalk(from, to, out arrivePosX, out arrivePosY, out arrivePosZ);
        if (_sceneSpace == null || Math.Abs(arrivePosX - from.X) <= Still && Math.Abs(arrivePosZ - from.Z) <= Still) return false;
        var (gridX, gridZ) = ((int)MathF.Floor(arrivePosX), (int)MathF.Floor(arrivePosZ));
        var type = DetectCornerType(gridX, gridZ);
        if (type == CornerType.None) return arrives;
        ClampToSafeDiagonal(ref arrivePosX, ref arrivePosZ, type, gridX, gridZ, from.X, from.Z);
        var way = new Vector2(to.X - from.X, to.Z - from.Z);
        way = way.Length() > Nothing ? Vector2.Normalize(way) : default;
        if (TryFixPosSafeDiagonal(arrivePosX, arrivePosY, arrivePosZ, way.X, way.Y, out float x, out float y, out float z))
            (arrivePosX, arrivePosY, arrivePosZ) = (x, y, z);
        // The nearest safe place may lie behind a wall.
        if (IsWalkable(arrivePosX, arrivePosZ) && CheckDirectWalk(from, new(arrivePosX, arrivePosY, arrivePosZ), out _, out _, out _)) return arrives;
        (arrivePosX, arrivePosY, arrivePosZ) = (from.X, from.Y, from.Z);
        return false;
    }
}
