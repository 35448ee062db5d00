using System.Numerics;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Engine.Maths;

namespace Builder;

/// <summary>
/// The stored light of a scene's things that stand still, in one picture: from when to when the sun reaches a place in red and green, as on the
/// ground of a level, and always here; in blue how much there is of light without a lamp.
/// </summary>
sealed class SceneLight {
    const string Version = "6";

    readonly List<LitMesh> meshes = [];
    readonly List<Matrix4> places = [];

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
            var all = new byte[page.Width * page.Height * 4];
            Parallel.For(0, lit.Length, i => {
                var light = shade.Measure(meshes[lit[i]].Charts!, places[lit[i]], []);
                page.Write(i, all, at => (0, 1, light[at].W, 1));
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
        return Version + Convert.ToHexString(key.GetHashAndReset());
    }
}
