using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>A lamp whose light is stored. One in a wall shines only away from that.</summary>
readonly record struct Lamp(Vector3 Position, Vector3 Light, float Range, Vector3 Facing = default) {
    const float Near = 1.2f, Soft = 7;                  // metres; soft, since a pixel of stored light is wide
    const float WindowBright = 6, WindowRange = 14, LanternBright = 2.5f, LanternRange = 9;

    /// <summary>What arrives at a place, and from where.</summary>
    public Vector3 At(Vector3 place, out Vector3 way) {
        way = Position - place;
        float square = way.LengthSquared(), left = Math.Clamp(1 - square / (Range * Range), 0, 1);
        way = way.Normalized();
        if (Facing != default) left *= MathF.Sqrt(Math.Max(0, -Vector3.Dot(way, Facing)));
        return Light * (left * left * Soft / (Soft + square));
    }

    /// <summary>What of a light fits into a picture: where it is too bright all of it gives way, or close to a lantern grass would turn green.</summary>
    public static Vector3 Fitted(Vector3 light) {
        float most = Math.Max(light.X, Math.Max(light.Y, light.Z));
        return most > 0.5f ? light * ((1 - 0.25f / most) / most) : light;
    }

    public bool Reaches(Vector3 place) => Vector3.DistanceSquared(Position, place) <= Range * Range;

    /// <summary>What glows in a mesh: each heap of triangles near each other is a lamp.</summary>
    public static List<Lamp> In(Mesh mesh, int part, Colour glow) {
        var heaps = new List<(Vector3 Sum, Vector3 Front, float Area)>();
        var positions = mesh.Positions;
        var indices = mesh.IndicesOf(part);
        for (int i = 0; i + 2 < indices.Length; i += 3) {
            var (a, b, c) = (positions[indices[i]], positions[indices[i + 1]], positions[indices[i + 2]]);
            var front = Vector3.Cross(b - a, c - a) / 2;
            float area = front.Length();
            var middle = (a + b + c) / 3;
            int at = heaps.FindIndex(h => Vector3.Distance(h.Sum / h.Area, middle) < Near);
            if (area < 1e-5f) continue;
            if (at < 0) heaps.Add((middle * area, front, area));
            else heaps[at] = (heaps[at].Sum + middle * area, heaps[at].Front + front, heaps[at].Area + area);
        }
        var light = new Vector3(glow.Linear.R, glow.Linear.G, glow.Linear.B);
        return heaps.ConvertAll(h => {
            var (middle, front) = (h.Sum / h.Area, h.Front.Normalized());
            // A lantern shines to all sides, a window to one.
            return h.Front.Length() > h.Area * 0.6f
                ? new Lamp(middle + front * 0.4f, light * WindowBright, WindowRange, front) : new Lamp(middle, light * LanternBright, LanternRange);
        });
    }

    /// <summary>That of a component; none of what is no lamp. It may be off, and shine in another way.</summary>
    public static Lamp? Of(ContentNode component, Matrix4 place) {
        if (component.Get("type")?.Text != nameof(Light) || component.Get("kind")?.Text != nameof(LightKind.Point)) return null;
        var colour = (component.Get("colour")?.Colour ?? Colour.White).Linear;
        var light = new Vector3(colour.R, colour.G, colour.B) * (component.Get("intensity")?.Number ?? 1);
        return new(place.Point(default), light, component.Get("range")?.Number ?? 10);
    }

    public Lamp In(Matrix4 place) =>
        this with { Position = place.Point(Position), Facing = Facing == default ? default : place.Direction(Facing).Normalized() };
}
