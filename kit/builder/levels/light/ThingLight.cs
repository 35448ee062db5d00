using System.Numerics;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Engine.Graphics;
using Engine.Maths;

namespace Builder;

/// <summary>
/// The stored light of things that stand still, all in one picture: from when to when the sun reaches a place in red and green, as on the
/// ground; in blue how much light without a lamp does.
/// </summary>
sealed class ThingLight {
    const string Version = "4";
    const int Spread = 3;                               // pixels that light goes on for inside of walls and under the ground

    readonly List<LitMesh> meshes = [];
    readonly List<Matrix4> places = [];
    readonly List<bool> hasLight = [];

    /// <summary>Each with charts has light of its own; the others only stand in its way.</summary>
    public void Add(LitMesh mesh, Matrix4 place, bool isLit) {
        meshes.Add(mesh);
        places.Add(place);
        hasLight.Add(isLit && mesh.Charts != null);
    }

    public bool IsEmpty => !hasLight.Contains(true);

    /// <summary>The side of the picture and its pixels; and where the light of each thing lies in it, none for those that have none.</summary>
    public (int Side, byte[] Pixels, Vector4?[] Places) Make(Source file) {
        int[] lit = [.. Enumerable.Range(0, meshes.Count).Where(i => hasLight[i])];
        var (side, corners) = LightPage.Pack([.. lit.Select(i => (meshes[i].Charts!.Width, meshes[i].Charts!.Height))]);
        byte[] pixels = file.Once("light", Key(), () => {
            var shade = new SkyShade(Enumerable.Range(0, meshes.Count).Select(i => (meshes[i].Mesh, places[i])));
            var all = new byte[side * side * 4];
            Parallel.For(0, lit.Length, i => Write(shade, meshes[lit[i]].Charts!, places[lit[i]], all.AsSpan((corners[i].Y * side + corners[i].X) * 4), side));
            return all;
        });
        var found = new Vector4?[meshes.Count];
        for (int i = 0; i < lit.Length; i++) found[lit[i]] = LightPage.PlaceOf(meshes[lit[i]].Charts!, corners[i], side);
        return (side, pixels, found);
    }

    string Key() {
        using var key = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        for (int i = 0; i < meshes.Count; i++) {
            key.AppendData(meshes[i].Key);
            key.AppendData(MemoryMarshal.AsBytes([places[i]]));
            key.AppendData([hasLight[i] ? (byte)1 : (byte)0]);
        }
        return Version + Convert.ToHexString(key.GetHashAndReset());
    }

    static void Write(SkyShade shade, LightCharts charts, Matrix4 place, Span<byte> pixels, int side) {
        var spots = charts.Spots;
        var open = new float[spots.Length];             // below 0 where nothing is known
        for (int i = 0; i < open.Length; i++) open[i] = spots[i].Normal == default ? -1 : shade.At(place.Point(spots[i].Place), Mesh.TurnNormal(place, spots[i].Normal)) ?? -1;
        for (int i = 0; i < Spread; i++) open = Soften(charts, open, true);
        open = Soften(charts, open, false);
        for (int y = 0; y < charts.Height; y++)
            for (int x = 0; x < charts.Width; x++) {
                float known = open[y * charts.Width + x];
                (byte, byte, byte, byte) pixel = (0, 255, (byte)MathF.Round((known < 0 ? 1 : Math.Clamp(known, 0, 1)) * 255), 255);
                (pixels[(y * side + x) * 4], pixels[(y * side + x) * 4 + 1], pixels[(y * side + x) * 4 + 2], pixels[(y * side + x) * 4 + 3]) = pixel;
            }
    }

    // Out of the pixels beside it that lie on the same surface.
    static float[] Soften(LightCharts charts, float[] from, bool onlyUnknown) {
        var to = (float[])from.Clone();
        for (int y = 0; y < charts.Height; y++)
            for (int x = 0; x < charts.Width; x++) {
                int at = y * charts.Width + x;
                var here = charts.Spots[at];
                if (here.Normal == default || onlyUnknown && from[at] >= 0) continue;
                float sum = 0, weight = 0;
                for (int j = Math.Max(0, y - 1); j <= Math.Min(charts.Height - 1, y + 1); j++)
                    for (int i = Math.Max(0, x - 1); i <= Math.Min(charts.Width - 1, x + 1); i++) {
                        int other = j * charts.Width + i;
                        var there = charts.Spots[other];
                        if (from[other] < 0 || Vector3.Dot(there.Normal, here.Normal) < 0.7f || Vector3.Distance(there.Place, here.Place) > charts.Pixel * 1.6f) continue;
                        float share = other == at ? 2 : 1;
                        (sum, weight) = (sum + from[other] * share, weight + share);
                    }
                if (weight > 0) to[at] = sum / weight;
            }
        return to;
    }
}

/// <summary>A mesh, its charts when it can have stored light, and what changes with its file.</summary>
sealed record LitMesh(Mesh Mesh, LightCharts? Charts, byte[] Key) {
    public static LitMesh Read(Source file, Engine.ContentNode name) {
        byte[] text = file.Open(name.Text) ?? throw name.Fault($"there is no file \"{name.Text}\"");
        var mesh = MeshImporter.Read(Engine.ContentNode.Read(name.Text, text), out var charts);
        return new(mesh, charts, SHA256.HashData(text));
    }
}
