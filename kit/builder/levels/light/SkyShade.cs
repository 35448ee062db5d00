using System.Numerics;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;

namespace Builder;

/// <summary>How much light without a lamp reaches a place among things that stand still: less in corners, under eaves and trees. Any number of threads may ask.</summary>
sealed class SkyShade {
    const int Rays = 64;
    const float Reach = 10, ReachDown = 3f;            // metres within which something is in the way; the light of the sides has level ground in it already
    const float Strength = 1.2f;                        // as the eye likes it
    const float Off = 0.03f;                            // metres off the surface where rays begin

    static readonly Vector3[] ways = [.. Enumerable.Range(0, Rays).Select(static i => {
        float across = MathF.Sqrt((i + 0.5f) / Rays), turn = i * 2.39996f;
        return new Vector3(across * MathF.Cos(turn), across * MathF.Sin(turn), MathF.Sqrt(1 - across * across));
    })];

    readonly Surface fronts, backs;

    public SkyShade(IEnumerable<(Mesh Mesh, Matrix4 Place)> things) {
        var (places, corners) = (new List<Vector3>(), new List<int>());
        foreach (var (mesh, place) in things) {
            int first = places.Count;
            places.AddRange(mesh.Positions.Select(p => place.Point(p)));
            for (int part = 0; part < mesh.PartCount; part++) if (!mesh.IsLines(part)) foreach (int i in mesh.IndicesOf(part)) corners.Add(first + i);
        }
        Vector3[] all = [.. places];
        fronts = new(all, [.. corners]);
        corners.Reverse();
        backs = new(all, [.. corners]);
    }

    /// <summary>From 0 to 1; none inside of something.</summary>
    public float? At(Vector3 place, Vector3 normal) {
        var across = Vector3.Cross(normal, MathF.Abs(normal.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX).Normalized();
        var up = Vector3.Cross(normal, across);
        float blocked = 0;
        int inside = 0;
        place += normal * Off;
        foreach (var w in ways) {
            var way = across * w.X + up * w.Y + normal * w.Z;
            float reach = way.Y < 0 ? ReachDown : Reach, front = reach;
            bool isMet = fronts.Meets(place, way, ref front, out _);
            float back = front;
            if (backs.Meets(place, way, ref back, out _)) inside++;
            else if (isMet) blocked += 1 - front * front / (reach * reach);
        }
        return inside > Rays / 3 ? null : Math.Max(0, 1 - Strength * blocked / (Rays - inside));
    }
}
