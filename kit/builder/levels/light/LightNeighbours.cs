using System.Numerics;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Client.Stage;
using Engine.Maths;

namespace Builder;

/// <summary>
/// Which things of a scene can change the light of a place: those that stand before it and close by, between it and a lamp, or between it and the sun
/// at some time of the day. Rather one too many than one too few.
/// </summary>
sealed class LightNeighbours(List<LitMesh> meshes, List<Matrix4> places, List<Lamp> lamps, SunWay sun) {
    const float Slack = 0.1f, Before = 0.01f;           // metres; rays begin a little off the surface

    /// <summary>A part of a surface: its box, and for each way that it looks how far it reaches back.</summary>
    public readonly record struct Area(Bounds Box, IReadOnlyList<(Vector3 Normal, float Depth)> Sides);

    readonly Bounds[] boxes = [.. meshes.Select((m, i) => m.Mesh.Bounds.Transformed(places[i]))];
    readonly Vector3[] suns = [.. Enumerable.Range(0, LightBaker.Suns).Select(i => sun.At(i / (LightBaker.Suns - 1f)))];

    /// <summary>Says all that the light in a part of a thing depends on.</summary>
    public string KeyOf(int thing, Area area) {
        using var key = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        Add(thing);
        var box = area.Box;
        var near = new List<Vector3>();                 // the lamps that reach it
        foreach (var lamp in lamps) {
            if (Vector3.Distance(Vector3.Clamp(lamp.Position, box.Min, box.Max), lamp.Position) > lamp.Range + Slack) continue;
            key.AppendData(MemoryMarshal.AsBytes([lamp]));
            near.Add(lamp.Position);
        }
        Vector3[] lit = [.. suns.Where(way => area.Sides.Any(side => Vector3.Dot(way, side.Normal) > 0))];
        for (int i = 0; i < boxes.Length; i++) {
            var other = boxes[i];
            bool counts = IsBefore(other, area) && (IsNear(other, box) || MayShade(other, box, lit)) || near.Exists(lamp => MayHide(other, box, lamp));
            if (counts && i != thing) Add(i);
        }
        foreach (var one in suns) key.AppendData(MemoryMarshal.AsBytes([one]));
        return Convert.ToHexString(key.GetHashAndReset());

        void Add(int one) {
            key.AppendData(meshes[one].Key);
            key.AppendData(MemoryMarshal.AsBytes([places[one]]));
        }
    }

    static bool IsNear(Bounds one, Bounds other) =>
        one.Max.Y > other.Min.Y - SkyShade.ReachDown - Slack
            && Vector3.Max(Vector3.Abs(one.Centre - other.Centre) - one.Extents - other.Extents, default).Length() < SkyShade.Reach + Slack;

    static bool IsBefore(Bounds one, Area area) {
        foreach (var (normal, depth) in area.Sides)
            if (Vector3.Dot(normal, one.Centre) + Vector3.Dot(Vector3.Abs(normal), one.Extents) > depth + Before) return true;
        return false;
    }

    // Whether something lies between a box and a lamp: no plane across the way there, or along an axis, parts it from both.
    static bool MayHide(Bounds one, Bounds from, Vector3 lamp) {
        var way = lamp - from.Centre;
        foreach (var axis in (ReadOnlySpan<Vector3>)[
                     Vector3.UnitX, Vector3.UnitY, Vector3.UnitZ, new(0, way.Z, -way.Y), new(-way.Z, 0, way.X), new(way.Y, -way.X, 0)]) {
            float reach = Vector3.Dot(Vector3.Abs(axis), one.Extents + new Vector3(Slack)), there = Vector3.Dot(Vector3.Abs(axis), from.Extents);
            float to = Vector3.Dot(axis, lamp - one.Centre), at = Vector3.Dot(axis, from.Centre - one.Centre);
            if (Math.Min(to, at - there) > reach || Math.Max(to, at + there) < -reach) return false;
        }
        return true;
    }

    // Whether a ray to one of the suns can lead from one box through another: it then leads from a point through a box as large as both.
    static bool MayShade(Bounds one, Bounds from, Vector3[] suns) {
        var (low, high) = (one.Min - from.Max - new Vector3(Slack), one.Max - from.Min + new Vector3(Slack));
        foreach (var way in suns) {
            var (a, b) = (low / way, high / way);
            var (enter, leave) = (Vector3.Min(a, b), Vector3.Max(a, b));
            float first = Math.Max(0, Math.Max(enter.X, Math.Max(enter.Y, enter.Z))), last = Math.Min(leave.X, Math.Min(leave.Y, leave.Z));
            if (first <= Math.Min(last, SkyShade.Farthest)) return true;
        }
        return false;
    }
}
