using System.Numerics;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Client.Stage;
using Engine.Maths;

namespace Builder;

/// <summary>
/// The stored light of a scene's things that stand still, in one picture: from when to when the sun reaches a place in red and green, for machines
/// without live shadows; in blue how much there is of light without a lamp, and last how much of the lamps, which are live.
/// </summary>
sealed class SceneLight(List<Vector2> sun) {
    const string Version = "10";

    readonly List<LitMesh> meshes = [];
    readonly List<Matrix4> places = [];

    public List<Lamp> Lamps { get; } = [];

    /// <summary>One with charts has light of its own; others only stand in its way.</summary>
    public void Add(LitMesh mesh, Matrix4 place) {
        meshes.Add(mesh);
        places.Add(place);
    }

    public bool IsEmpty => !meshes.Exists(static m => m.Charts != null);

    /// <summary>The picture as a texture; and where the light of each thing lies in it, none for those that have none.</summary>
    public (byte[] Texture, Vector4?[] Places) Make(Source file) {
        int[] lit = [.. Enumerable.Range(0, meshes.Count).Where(i => meshes[i].Charts != null)];
        var page = new LightPage([.. lit.Select(i => meshes[i].Charts!)]);
        byte[] pixels = file.Once("light", Key(), () => {
            var shade = new SkyShade(meshes.Select((m, i) => (m.Places, m.Corners, places[i])));
            var way = new SunWay(sun);
            var all = new byte[page.Width * page.Height * 4];
            Parallel.For(0, lit.Length, i => {
                var light = shade.Measure(meshes[lit[i]].Charts!, places[lit[i]], (place, normal) => {
                    var (from, to) = shade.TimesAt(place, normal, way);
                    return new(shade.LampShareAt(place, normal, Lamps), LightBaker.Stored(from), LightBaker.Stored(to));
                }, new(0.5f, 0, 1));
                page.Write(i, all, at => (light[at].Y, light[at].Z, light[at].W, light[at].X));
            });
            return all;
        });
        var found = new Vector4?[meshes.Count];
        for (int i = 0; i < lit.Length; i++) found[lit[i]] = page.PlaceOf(i);
        return (page.ToTexture(pixels), found);
    }

    string Key() {
        using var key = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        for (int i = 0; i < meshes.Count; i++) {
            key.AppendData(meshes[i].Key);
            key.AppendData(MemoryMarshal.AsBytes([places[i]]));
        }
        key.AppendData(MemoryMarshal.AsBytes(CollectionsMarshal.AsSpan(Lamps)));
        key.AppendData(MemoryMarshal.AsBytes(CollectionsMarshal.AsSpan(sun)));
        return Version + Convert.ToHexString(key.GetHashAndReset());
    }
}
