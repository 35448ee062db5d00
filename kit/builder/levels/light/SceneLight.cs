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
    const int Version = 12;
    const float Slack = 0.01f;                          // metres, for what is rounded

    readonly List<LitMesh> meshes = [];
    readonly List<Matrix4> places = [];

    public List<Lamp> Lamps { get; } = [];

    /// <summary>One with charts has light of its own; others only stand in its way.</summary>
    public void Add(LitMesh mesh, Matrix4 place) {
        meshes.Add(mesh);
        places.Add(place);
    }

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
        var light = Look(file, lit);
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

    // What was there the last time, and the light of all pixels.
    readonly record struct Known(Bounds Box, Vector4[] Light);

    // Only those pixels are looked at anew whose rays meet something that has come, gone or moved since the last time.
    Vector4[][] Look(Source file, int[] lit) {
        var way = new SunWay(sun);
        Vector3[] suns = [.. Enumerable.Range(0, LightBaker.Suns).Select(i => way.At(i / (LightBaker.Suns - 1f)))];
        string[] names = [.. meshes.Select((m, i) => Convert.ToHexString([.. m.Key, .. MemoryMarshal.AsBytes([places[i]])]))];
        var boxes = new Bounds[meshes.Count];
        for (int i = 0; i < boxes.Length; i++) {
            boxes[i] = meshes[i].Mesh.Bounds.Transformed(places[i]);
            boxes[i].Grow(Slack);
        }
        var (lampsBefore, before) = Remember(file);
        List<Lamp> otherLamps = [.. Lamps.Except(lampsBefore), .. lampsBefore.Except(Lamps)];
        List<Bounds> others = [
            .. boxes.Where((_, i) => !before.ContainsKey(names[i])), .. before.Where(b => !names.Contains(b.Key)).Select(static b => b.Value.Box)
        ];
        var shade = new SkyShade(meshes.Select((m, i) => (m.Places, m.Corners, places[i])));
        var light = Array.ConvertAll(lit, i => new Vector4[meshes[i].Charts!.Spots.Length]);
        Parallel.For(0, lit.Length, i => {
            var (spots, place) = (meshes[lit[i]].Charts!.Spots, places[lit[i]]);
            var known = before.GetValueOrDefault(names[lit[i]]).Light;
            var near = others.FindAll(box => SkyShade.MayMeet(box, boxes[lit[i]], suns, Lamps));
            if (known != null && near.Count + otherLamps.Count == 0) light[i] = known;
            else Parallel.For(0, spots.Length, p =>
                light[i][p] = known != null && !HasChanged(spots[p], place, near) ? known[p] : shade.Look(spots[p], place, LightAt));
        });
        Note(file, names, boxes, lit, light);
        return light;

        bool HasChanged(LightCharts.Spot spot, Matrix4 place, List<Bounds> others) {
            if (spot.Normal == default) return false;
            var (at, normal) = (place.Point(spot.Place), Mesh.TurnNormal(place, spot.Normal));
            return otherLamps.Exists(lamp => lamp.Reaches(at)) || others.Exists(box => SkyShade.Meets(box, at, normal, suns, Lamps));
        }

        Vector3 LightAt(Vector3 at, Vector3 normal) {
            var (from, to) = shade.TimesAt(at, normal, way);
            return new(shade.LampShareAt(at, normal, Lamps), LightBaker.Stored(from), LightBaker.Stored(to));
        }
    }

    (List<Lamp> Lamps, Dictionary<string, Known> Things) Remember(Source file) {
        try {
            using var from = new BinaryReader(new MemoryStream(file.Noted("light")));
            if (from.BaseStream.Length == 0 || from.ReadInt32() != Version || from.ReadString() != string.Join(' ', sun)) return ([], []);
            List<Lamp> lamps = [.. Read<Lamp>(from)];
            var things = new Dictionary<string, Known>();
            for (int left = from.ReadInt32(); left > 0; left--) things[from.ReadString()] = new(Read<Bounds>(from)[0], Read<Vector4>(from));
            return (lamps, things);
        } catch (Exception e) when (e is IOException or FormatException) { return ([], []); }
    }

    void Note(Source file, string[] names, Bounds[] boxes, int[] lit, Vector4[][] light) {
        var all = new MemoryStream();
        var to = new BinaryWriter(all);
        to.Write(Version);
        to.Write(string.Join(' ', sun));
        Write(to, CollectionsMarshal.AsSpan(Lamps));
        to.Write(names.Length);
        for (int i = 0; i < names.Length; i++) {
            to.Write(names[i]);
            Write(to, [boxes[i]]);
            Write(to, Array.IndexOf(lit, i) is >= 0 and var at ? light[at] : []);
        }
        file.Note("light", all.ToArray());
    }

    static void Write<T>(BinaryWriter to, ReadOnlySpan<T> values) where T : unmanaged {
        to.Write(values.Length);
        to.Write(MemoryMarshal.AsBytes(values));
    }

    static T[] Read<T>(BinaryReader from) where T : unmanaged {
        var values = new T[from.ReadInt32()];
        from.BaseStream.ReadExactly(MemoryMarshal.AsBytes(values.AsSpan()));
        return values;
    }
}
