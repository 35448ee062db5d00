using System.Numerics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Client.Stage;
using Engine.Graphics;
using Engine.Maths;

namespace Builder;

/// <summary>
/// The stored light of a scene's things that stand still, in one picture: from when to when the sun reaches a place in red and green, for machines
/// without live shadows; in blue how much there is of light without a lamp, and last how much of the lamps, which are live.
/// </summary>
sealed class SceneLight(List<Vector2> sun) {
    const int Version = 11;
    const int Square = 8;                               // pixels a side that are kept by themselves

    readonly List<LitMesh> meshes = [];
    readonly List<Matrix4> places = [];

    public List<Lamp> Lamps { get; } = [];

    /// <summary>One with charts has light of its own; others only stand in its way.</summary>
    public void Add(LitMesh mesh, Matrix4 place) {
        meshes.Add(mesh);
        places.Add(place);
    }

    // A part of a thing's pixels, and where in the world they lie.
    readonly record struct Part(int Thing, int[] Pixels, LightNeighbours.Area Area);

    /// <summary>
    /// The picture as a texture, empty when nothing has stored light; and where that of each thing lies in it, no number for those that have none.
    /// </summary>
    public (byte[] Texture, Vector4[] Places) Make(Source file) {
        using var key = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        foreach (var mesh in meshes) key.AppendData(mesh.Key);
        key.AppendData(MemoryMarshal.AsBytes(CollectionsMarshal.AsSpan(places)));
        key.AppendData(MemoryMarshal.AsBytes(CollectionsMarshal.AsSpan(Lamps)));
        key.AppendData(MemoryMarshal.AsBytes(CollectionsMarshal.AsSpan(sun)));
        byte[] all = file.Once("picture", $"{Version} {Convert.ToHexString(key.GetHashAndReset())}", () => WorkOut(file));
        int ownBytes = all.Length == 0 ? 0 : meshes.Count * Unsafe.SizeOf<Vector4>();
        return (all[ownBytes..], MemoryMarshal.Cast<byte, Vector4>(all.AsSpan(0, ownBytes)).ToArray());
    }

    // The places, and behind them the texture.
    byte[] WorkOut(Source file) {
        int[] lit = [.. Enumerable.Range(0, meshes.Count).Where(i => meshes[i].Charts != null)];
        if (lit.Length == 0) return [];
        var light = Array.ConvertAll(lit, i => Enumerable.Repeat(SkyShade.Unknown, meshes[i].Charts!.Spots.Length).ToArray());
        Part[] parts = [.. Enumerable.Range(0, lit.Length).SelectMany(i => PartsOf(i, lit[i]))];
        var way = new SunWay(sun);
        var neighbours = new LightNeighbours(meshes, places, Lamps, way);
        var shade = new Lazy<SkyShade>(() => new(meshes.Select((m, i) => (m.Places, m.Corners, places[i]))));
        string[] keys = [
            .. parts.AsParallel().AsOrdered().Select(p => $"{Version} {Square} {p.Pixels[0]} {neighbours.KeyOf(lit[p.Thing], p.Area)}")
        ];
        byte[][] seen = file.Pieces("light", keys, i => Look(parts[i], lit[parts[i].Thing], shade.Value, way));
        for (int i = 0; i < parts.Length; i++) {
            var own = MemoryMarshal.Cast<byte, Vector4>(seen[i]);
            for (int p = 0; p < own.Length; p++) light[parts[i].Thing][parts[i].Pixels[p]] = own[p];
        }

        var page = new LightPage([.. lit.Select(i => meshes[i].Charts!)]);
        var pixels = new byte[page.Width * page.Height * 4];
        Parallel.For(0, lit.Length, i => {
            var all = SkyShade.Finish(meshes[lit[i]].Charts!, light[i], new(0.5f, 0, 1));
            page.Write(i, pixels, at => (all[at].Y, all[at].Z, all[at].W, all[at].X));
        });
        var found = Enumerable.Repeat(new Vector4(float.NaN), meshes.Count).ToArray();
        for (int i = 0; i < lit.Length; i++) found[lit[i]] = page.PlaceOf(i);
        return [.. MemoryMarshal.AsBytes(found.AsSpan()), .. page.ToTexture(pixels)];
    }

    byte[] Look(Part part, int thing, SkyShade shade, SunWay way) {
        var (spots, place) = (meshes[thing].Charts!.Spots, places[thing]);
        return MemoryMarshal.AsBytes(Array.ConvertAll(part.Pixels, i => shade.Look(spots[i], place, (at, normal) => {
            var (from, to) = shade.TimesAt(at, normal, way);
            return new(shade.LampShareAt(at, normal, Lamps), LightBaker.Stored(from), LightBaker.Stored(to));
        })).AsSpan()).ToArray();
    }

    IEnumerable<Part> PartsOf(int number, int thing) {
        var (charts, place) = (meshes[thing].Charts!, places[thing]);
        for (int low = 0; low < charts.Height; low += Square)
            for (int left = 0; left < charts.Width; left += Square) {
                int[] pixels = [
                    .. from y in Enumerable.Range(low, Math.Min(Square, charts.Height - low))
                    from x in Enumerable.Range(left, Math.Min(Square, charts.Width - left))
                    let at = y * charts.Width + x
                    where charts.Spots[at].Normal != default
                    select at
                ];
                if (pixels.Length == 0) continue;
                var box = new Bounds(place.Point(charts.Spots[pixels[0]].Place), default);
                foreach (int i in pixels) box.Include(place.Point(charts.Spots[i].Place));
                var sides = pixels.GroupBy(i => Mesh.TurnNormal(place, charts.Spots[i].Normal))
                    .Select(side => (side.Key, side.Min(i => Vector3.Dot(side.Key, place.Point(charts.Spots[i].Place)))));
                yield return new(number, pixels, new(box, [.. sides]));
            }
    }
}
