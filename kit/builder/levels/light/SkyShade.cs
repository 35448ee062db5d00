using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;

namespace Builder;

/// <summary>
/// Ambient occlusion among things that stand still, in corners and under eaves and trees; and no light of a lamp behind a wall. Any number of
/// threads may ask.
/// </summary>
sealed class SkyShade {
    const int Rays = 40, Probing = 8;                   // of these the ones that tell whether a place is inside of something
    const int Spread = 3;                               // pixels that light goes on for inside of walls and under the ground
    const int Softer = 2;                               // how often it is mixed with that beside it
    // Metres within which something is in the way of the sky, upwards and downwards; and that a shadow is long.
    public const float Reach = 10, ReachDown = 3, Farthest = 300;
    const float Strength = 1.2f;                        // as the eye likes it
    const float Off = 0.03f, Lantern = 0.7f;            // metres off the surface where rays begin, and before a lamp where they end: that hangs in something

    static readonly Vector3[] ways = [.. Enumerable.Range(0, Rays).Select(static i => {
        float across = MathF.Sqrt((i + 0.5f) / Rays), turn = i * 2.39996f;
        return new Vector3(across * MathF.Cos(turn), across * MathF.Sin(turn), MathF.Sqrt(1 - across * across));
    })];

    public static readonly Vector4 Unknown = new(0, 0, 0, -1);

    readonly Surface fronts, backs;

    public SkyShade(IEnumerable<(Vector3[] Places, int[] Corners, Matrix4 Place)> things) {
        var (places, corners) = (new List<Vector3>(), new List<int>());
        foreach (var (own, triangles, place) in things) {
            int first = places.Count;
            foreach (var p in own) places.Add(place.Point(p));
            foreach (int i in triangles) corners.Add(first + i);
        }
        Vector3[] all = [.. places];
        fronts = new(all, [.. corners]);
        corners.Reverse();
        backs = new(all, [.. corners]);
    }

    /// <summary>How much of the light without a lamp there is, from 0 to 1; none inside of something.</summary>
    public float? At(Vector3 place, Vector3 normal) {
        var (across, up) = Axes(normal);
        float blocked = 0;
        int inside = 0;
        place += normal * Off;
        for (int i = 0; i < Rays; i++) {
            var way = across * ways[i].X + up * ways[i].Y + normal * ways[i].Z;
            float reach = way.Y < 0 ? ReachDown : Reach, front = reach;
            if (fronts.Meets(place, way, ref front, out _)) blocked += 1 - front * front / (reach * reach);
            if (i % (Rays / Probing) == 0 && backs.Meets(place, way, ref front, out _) && ++inside > Probing / 3) return null;
        }
        return Math.Max(0, 1 - Strength * blocked / Rays);
    }

    static (Vector3 Across, Vector3 Up) Axes(Vector3 normal) {
        var across = Vector3.Cross(normal, MathF.Abs(normal.Y) < 0.9f ? Vector3.UnitY : Vector3.UnitX).Normalized();
        return (across, Vector3.Cross(normal, across));
    }

    /// <summary>
    /// Whether one of the rays by which the light of a place is found leads through a box. Where none does it is the same whatever lies in there.
    /// </summary>
    public static bool Meets(Bounds box, Vector3 place, Vector3 normal, Vector3[] suns, List<Lamp> lamps) {
        var (from, low, high) = (place + normal * Off, box.Min, box.Max);
        if (Vector3.Dot(normal, box.Centre - from) + Vector3.Dot(Vector3.Abs(normal), box.Extents) > 0) {
            if (Vector3.Distance(Vector3.Clamp(from, low, high), from) < Reach) {
                var (across, up) = Axes(normal);
                foreach (var one in ways)
                    if (across * one.X + up * one.Y + normal * one.Z is var way && IsIn(way, way.Y < 0 ? ReachDown : Reach)) return true;
            }
            foreach (var sun in suns) if (Vector3.Dot(sun, normal) > 0 && IsIn(sun, Farthest)) return true;
        }
        foreach (var lamp in lamps)
            if (lamp.Reaches(place) && IsIn((lamp.Position - place).Normalized(), Vector3.Distance(lamp.Position, place) - Lantern)) return true;
        return false;

        bool IsIn(Vector3 way, float limit) => new Lane(from, way).To(low, high, limit) < float.PositiveInfinity;
    }

    /// <summary>The same for all places of a thing at once: whether it is worth while to ask for each.</summary>
    public static bool MayMeet(Bounds box, Bounds thing, Vector3[] suns, List<Lamp> lamps) {
        thing.Grow(Off * 2);
        var (low, high, around) = (box.Min, box.Max, thing with { Extents = thing.Extents + new Vector3(Reach) });
        return around.Overlaps(box) || Array.Exists(suns, sun => new Lane(thing.Centre, sun, thing.Extents).To(low, high, Farthest) < float.PositiveInfinity)
            || lamps.Exists(lamp => lamp.Reaches(Vector3.Clamp(lamp.Position, thing.Min, thing.Max))
                && new Lane(lamp.Position, thing.Centre - lamp.Position, thing.Extents).To(low, high, 1) < float.PositiveInfinity);
    }

    /// <summary>When on its way the sun reaches a place. A surface that looks away from it has its own shade.</summary>
    public (float From, float To) TimesAt(Vector3 place, Vector3 normal, SunWay sun) {
        place += normal * Off;
        return LightBaker.TimesOf(part => {
            var way = sun.At(part);
            float far = Farthest;
            return Vector3.Dot(way, normal) <= 0 || !fronts.Meets(place, way, ref far, out _);
        });
    }

    /// <summary>What lamps bring.</summary>
    public Vector3 LampsAt(Vector3 place, Vector3 normal, List<Lamp> lamps) => LampsAt(place, normal, lamps, out _);

    /// <summary>How much arrives of what lamps would bring if nothing stood in their way.</summary>
    public float LampShareAt(Vector3 place, Vector3 normal, List<Lamp> lamps) {
        float seen = LampsAt(place, normal, lamps, out var all).Length();
        return all == default ? 1 : seen / all.Length();
    }

    Vector3 LampsAt(Vector3 place, Vector3 normal, List<Lamp> lamps, out Vector3 all) {
        var sum = all = Vector3.Zero;
        foreach (var lamp in lamps) {
            if (!lamp.Reaches(place)) continue;
            var light = lamp.At(place, out var way) * (Vector3.Dot(way, normal) * 0.5f + 0.5f);
            float distance = Vector3.Distance(lamp.Position, place) - Lantern;
            all += light;
            if (light != default && (distance <= 0 || !fronts.Meets(place + normal * Off, way, ref distance, out _))) sum += light;
        }
        return sum;
    }

    /// <summary>
    /// For each pixel of a thing what lamps do there, as the function says, and last how much there is of other light. Of what lies deep
    /// inside of others only an edge may show: it gets the value for what is hidden.
    /// </summary>
    public Vector4[] Measure(LightCharts charts, Matrix4 place, Func<Vector3, Vector3, Vector3> lampsAt, Vector3 hidden) =>
        Finish(charts, Array.ConvertAll(charts.Spots, spot => Look(spot, place, lampsAt)), hidden);

    /// <summary>For one pixel; below 0 at the end where nothing is known.</summary>
    public Vector4 Look(LightCharts.Spot spot, Matrix4 place, Func<Vector3, Vector3, Vector3> lampsAt) {
        if (spot.Normal == default) return Unknown;
        var (at, normal) = (place.Point(spot.Place), Mesh.TurnNormal(place, spot.Normal));
        return At(at, normal) is { } open ? new(lampsAt(at, normal), open) : Unknown;
    }

    /// <summary>When all pixels of a thing have been looked at.</summary>
    public static Vector4[] Finish(LightCharts charts, Vector4[] all, Vector3 hidden) {
        for (int i = 0; i < Spread; i++) all = Soften(charts, all, true);
        for (int i = 0; i < Softer; i++) all = Soften(charts, all, false);
        for (int i = 0; i < all.Length; i++) if (all[i].W < 0) all[i] = new(hidden, 0.5f);
        return all;
    }

    // Out of the pixels beside it that lie on the same surface.
    static Vector4[] Soften(LightCharts charts, Vector4[] from, bool onlyUnknown) {
        var to = (Vector4[])from.Clone();
        for (int y = 0; y < charts.Height; y++)
            for (int x = 0; x < charts.Width; x++) {
                int at = y * charts.Width + x;
                var here = charts.Spots[at];
                if (here.Normal == default || onlyUnknown && from[at].W >= 0) continue;
                var sum = Vector4.Zero;
                float weight = 0;
                for (int j = Math.Max(0, y - 1); j <= Math.Min(charts.Height - 1, y + 1); j++)
                    for (int i = Math.Max(0, x - 1); i <= Math.Min(charts.Width - 1, x + 1); i++) {
                        int other = j * charts.Width + i;
                        var there = charts.Spots[other];
                        if (from[other].W < 0 || Vector3.Dot(there.Normal, here.Normal) < 0.7f) continue;
                        if (Vector3.Distance(there.Place, here.Place) > charts.Pixel * 1.6f) continue;
                        float share = other == at ? 2 : 1;
                        (sum, weight) = (sum + from[other] * share, weight + share);
                    }
                if (weight > 0) to[at] = sum / weight;
            }
        return to;
    }
}
