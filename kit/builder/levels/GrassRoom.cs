using System.Numerics;
using Engine;
using Engine.Maths;

namespace Builder;

/// <summary>
/// Where grass has room among all that is solid. A tuft that would come out of a wall or a post is turned or gets smaller until it doesn't, so that it
/// still grows right beside them, and is left out where nothing helps.
/// </summary>
sealed class GrassRoom {
    const float Tallest = 1.2f;                         // metres over the ground; what is higher meets no blade
    const int Turns = 6, Cell = 4;

    static readonly float[] sizes = [1, 0.7f, 0.45f];

    readonly Dictionary<(int, int), List<(Bounds Box, Vector3[] Corners)>> near = [];

    public GrassRoom(IEnumerable<ScenePiece> solid, Func<ContentNode, Vector3[]> trianglesOf, GroundPoints points) {
        foreach (var piece in solid) {
            var pose = Matrix4.Pose(piece.Position, piece.Rotation, piece.Scale);
            Vector3[] low = [.. trianglesOf(piece.Mesh).Select(pose.Point).Chunk(3)
                .Where(t => Math.Min(t[0].Y, Math.Min(t[1].Y, t[2].Y)) < points.At(new(t[0].X, t[0].Z)).Y + Tallest).SelectMany(static t => t)];
            if (low.Length == 0) continue;
            var box = new Bounds(low[0], default);
            foreach (var corner in low) box.Include(corner);
            var (from, to) = (CellOf(box.Min), CellOf(box.Max));
            for (int x = from.X; x <= to.X; x++)
                for (int z = from.Z; z <= to.Z; z++) {
                    if (!near.TryGetValue((x, z), out var there)) near.Add((x, z), there = []);
                    there.Add((box, low));
                }
        }
    }

    /// <summary>The tufts that have room, as they fit. The blades are the triangles of the mesh that all of them have.</summary>
    public List<ScenePiece> Fitted(List<ScenePiece> tufts, Vector3[] blades) {
        Vector3[] along = [.. blades.Distinct(), .. blades.Chunk(3).Select(static t => (t[0] + t[1] + t[2]) / 3)];
        return [.. tufts.AsParallel().AsOrdered().Select(tuft => Fitted(tuft, along)).OfType<ScenePiece>()];
    }

    ScenePiece? Fitted(ScenePiece tuft, Vector3[] along) {
        foreach (float size in sizes)
            for (int turn = 0; turn < Turns; turn++) {
                var tried = tuft with { Rotation = tuft.Rotation * Quaternion.Euler(0, turn * 360f / Turns, 0), Scale = tuft.Scale * size };
                var pose = Matrix4.Pose(tried.Position, tried.Rotation, tried.Scale);
                if (!Array.Exists(along, point => IsInside(pose.Point(point)))) return tried;
            }
        return null;
    }

    // Whoever is inside has come in through one side more from below than out again.
    bool IsInside(Vector3 place) {
        if (!near.TryGetValue(CellOf(place), out var there)) return false;
        foreach (var (box, corners) in there) {
            if (!box.Contains(place)) continue;
            int sides = 0;
            for (int i = 0; i < corners.Length; i += 3) sides += Passed(place, corners[i], corners[i + 1], corners[i + 2]);
            if (sides > 0) return true;
        }
        return false;
    }

    // 1 for a side below the place that looks down, -1 for one that looks up.
    static int Passed(Vector3 place, Vector3 a, Vector3 b, Vector3 c) {
        float toA = Turn(place, b, c), toB = Turn(place, c, a), toC = Turn(place, a, b), whole = toA + toB + toC;
        bool isWithin = whole > 0 ? toA >= 0 && toB >= 0 && toC >= 0 : whole < 0 && toA <= 0 && toB <= 0 && toC <= 0;
        return isWithin && (a.Y * toA + b.Y * toB + c.Y * toC) / whole < place.Y ? Math.Sign(whole) : 0;
    }

    // Above 0 against the clock, seen from above.
    static float Turn(Vector3 place, Vector3 a, Vector3 b) => (a.X - place.X) * (b.Z - place.Z) - (a.Z - place.Z) * (b.X - place.X);

    static (int X, int Z) CellOf(Vector3 place) => ((int)MathF.Floor(place.X / Cell), (int)MathF.Floor(place.Z / Cell));
}
