using System.Numerics;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Client.Stage;
using Engine.Maths;

namespace Builder;

/// <summary>
/// Which things of a scene can change the light of a place: those that stand close by, between it and a lamp, or between it and the sun at some time of
/// the day. Rather one too many than one too few.
/// </summary>
sealed class LightNeighbours(List<LitMesh> meshes, List<Matrix4> places, List<Lamp> lamps, SunWay sun) {
    const int Suns = 64;
    const float Slack = 0.1f;                           // metres; rays begin a little off the surface

    readonly Bounds[] boxes = [.. meshes.Select((m, i) => m.Mesh.Bounds.Transformed(places[i]))];
    readonly Vector3[] suns = [.. Enumerable.Range(0, Suns).Select(i => sun.At(i / (Suns - 1f)))];
    readonly bool isSunUp = Enumerable.Range(0, Suns).All(i => sun.At(i / (Suns - 1f)).Y > 0.01f);

    /// <summary>Says all that the light in a part of a thing depends on.</summary>
    public string KeyOf(int thing, Bounds box) {
        using var key = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        Add(thing);
        var near = Bounds.Between(box.Min - new Vector3(SkyShade.Reach, SkyShade.ReachDown, SkyShade.Reach) - new Vector3(Slack),
            box.Max + new Vector3(SkyShade.Reach + Slack));
        var ways = new List<Bounds>();                  // to each lamp that reaches it
        foreach (var lamp in lamps) {
            if (Vector3.Distance(Vector3.Clamp(lamp.Position, box.Min, box.Max), lamp.Position) > lamp.Range + Slack) continue;
            key.AppendData(MemoryMarshal.AsBytes([lamp]));
            var way = new Bounds(box.Centre, box.Extents + new Vector3(Slack));
            way.Include(lamp.Position);
            ways.Add(way);
        }
        for (int i = 0; i < boxes.Length; i++)
            if (i != thing && (near.Overlaps(boxes[i]) || ways.Exists(w => w.Overlaps(boxes[i])) || MayShade(boxes[i], box))) Add(i);
        foreach (var one in suns) key.AppendData(MemoryMarshal.AsBytes([one]));
        return Convert.ToHexString(key.GetHashAndReset());

        void Add(int one) {
            key.AppendData(meshes[one].Key);
            key.AppendData(MemoryMarshal.AsBytes([places[one]]));
        }
    }

    // By the balls round both.
    bool MayShade(Bounds one, Bounds other) {
        if (isSunUp && one.Max.Y < other.Min.Y - Slack) return false;
        var away = one.Centre - other.Centre;
        float reach = one.Extents.Length() + other.Extents.Length() + Slack, far = away.Length();
        if (far <= reach) return true;
        if (far > SkyShade.Farthest + reach) return false;
        // Between two of the suns lie the others.
        float most = MathF.Asin(reach / far) + Between;
        if (most >= MathF.PI / 2) return true;
        float least = MathF.Cos(most) * far;
        foreach (var way in suns) if (Vector3.Dot(way, away) >= least) return true;
        return false;
    }

    float Between { get; } =
        Enumerable.Range(1, Suns - 1).Max(i => MathF.Acos(Math.Clamp(Vector3.Dot(sun.At((i - 1) / (Suns - 1f)), sun.At(i / (Suns - 1f))), -1, 1)));
}
