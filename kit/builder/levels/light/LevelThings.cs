/*
 * Bakes the light on standing meshes into pictures and enters those in the records of the
 * subscenes. Make picks the pieces to light, deals them out to the shared picture or to that of
 * their subscene, and lays out a LightPage for each. Fill gets the pixels through file.Once, under
 * a Key made from what they depend on; Give then writes places and names into the records and adds
 * the textures. The order matters: pages need the finished lists of things, Fill needs the pages,
 * and LightOf needs the bytes that Fill leaves.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using System.Security.Cryptography;
using Engine.Graphics;
using Engine.Maths;
using Format;

namespace Builder;

/// <summary>
/// The lightmaps of what stands still in a level and has a mesh with "light". Each subscene has its own pictures; what stands in many of them
/// shares those of the level, so that it is still drawn together.
/// </summary>
sealed class LevelThings(Source file, string path, string shadowKey, LightRays rays, LightBaker baker, List<Lamp> lamps, Func<ScenePiece, LitMesh> meshOf) {
    /// <summary>
    /// Goes into the key of the stored bytes; change it when the way they are worked out changes,
    /// since nothing else in the key tells of that.
    /// </summary>
    const string Version = "7";
    const int Many = 4;                                 // subscenes with the same mesh
    const float Near = 10, Step = 2;                    // metres round a thing in which others shade it; and between the points of the ground there

    sealed class Picture(string name) {
        public readonly string Name = name;
        /// <summary>
        /// The index of a thing in this list is also its number in Page, so the order must stay
        /// once the page is made.
        /// </summary>
        public readonly List<(int Subscene, int Piece)> Things = [];
        public LightPage Page = null!;
        public byte[] Shade = [], Lamps = [];
        public int Bytes => Page.Width * Page.Height * 4;
    }

    /// <summary>The pictures of the level, one of each kind for each set; none when nothing shares them.</summary>
    public (List<string> Light, List<string> Shade) Make(List<(SubsceneData.Source Data, IReadOnlyList<ScenePiece> Pieces)> subscenes, List<bool> sets) {
        // Holds indexes into Pieces that serve for MeshRenderers as well, so both lists must run
        // in the same order.
        var lit = subscenes.ConvertAll(s => Enumerable.Range(0, s.Pieces.Count).Where(i =>
            !s.Pieces[i].IsOnlyShadow && s.Data.MeshRenderers![i].SimpleMotionID < 0 && meshOf(s.Pieces[i]).Charts != null).ToArray());
        var shared = new Picture(path + "_things");
        // Distinct within a subscene makes this a count of subscenes, not of copies: ten copies in
        // one count as 1, one in each of four as 4, which is enough to share.
        var many = lit.SelectMany((things, s) => things.Select(i => subscenes[s].Pieces[i].Mesh.Text).Distinct())
            .CountBy(static mesh => mesh).Where(static m => m.Value >= Many).Select(static m => m.Key).ToHashSet();
        var pictures = new List<Picture> { shared };
        for (int s = 0; s < lit.Count; s++) {
            var own = new Picture($"{path}_things_{s}");
            foreach (int i in lit[s]) (many.Contains(subscenes[s].Pieces[i].Mesh.Text) ? shared : own).Things.Add((s, i));
            pictures.Add(own);
        }
        // LightPage takes the maximum of its charts' widths, which throws on an empty list, so
        // empty pictures must go first.
        pictures.RemoveAll(static p => p.Things.Count == 0);
        if (pictures.Count == 0) return ([], []);
        foreach (var picture in pictures) picture.Page = new([.. picture.Things.Select(t => meshOf(subscenes[t.Subscene].Pieces[t.Piece]).Charts!)]);
        Fill(subscenes, lit, pictures);

        foreach (var (data, _) in subscenes) {
            data.LightmapScaleOffset = [];
            data.LightmapSets = [.. sets.Select(static _ => new SubsceneLightmapData.Source { LightMaps = [], ShadowMaps = [] })];
        }
        foreach (var picture in pictures) Give(picture, picture == shared, subscenes, sets);
        file.AddFor(path + "_unlit.png", typeof(Texture2D), LightPage.ToTexture(4, 4, new byte[64]));
        return shared.Things.Count == 0 ? ([], []) : (sets.ConvertAll(hasLamps => LightOf(shared, hasLamps)), sets.ConvertAll(_ => ShadeOf(shared)));
    }

    string LightOf(Picture picture, bool hasLamps) =>
        Path.GetFileName(hasLamps && picture.Lamps.AsSpan().ContainsAnyExcept((byte)0) ? picture.Name + "_lamps.png" : path + "_unlit.png");
    static string ShadeOf(Picture picture) => Path.GetFileName(picture.Name) + "_shade.png";

    // Records name the pictures, and say where in them the light lies: in the same place in each set.
    void Give(Picture picture, bool isShared, List<(SubsceneData.Source Data, IReadOnlyList<ScenePiece> Pieces)> subscenes, List<bool> sets) {
        for (int t = 0; t < picture.Things.Count; t++) {
            var data = subscenes[picture.Things[t].Subscene].Data;
            // Equal entries stand together, one for each set, so their count divided by the sets
            // numbers the thing: with 2 sets the third thing finds 4 entries and gets index 2.
            // Without any set this would divide by zero.
            var renderer = data.MeshRenderers![picture.Things[t].Piece];
            (renderer.LightmapSTIndex, renderer.SHCoefficientsIndex) = (data.LightmapScaleOffset!.Count / sets.Count, -1);
            if (isShared) renderer.InstanceGroupID = 0; else renderer.SubsceneLightmapID = 0;
            data.LightmapScaleOffset.AddRange(Enumerable.Repeat(picture.Page.PlaceOf(t), sets.Count));
        }
        // The things of an own picture come from one subscene, so the first tells which; the names
        // of the shared one go back to the caller of Make.
        if (!isShared)
            for (int set = 0; set < sets.Count; set++) {
                var maps = subscenes[picture.Things[0].Subscene].Data.LightmapSets![set];
                (maps.LightMaps, maps.ShadowMaps) = ([LightOf(picture, sets[set])], [ShadeOf(picture)]);
            }
        file.AddFor(picture.Name + "_shade.png", typeof(Texture2D), picture.Page.ToTexture(picture.Shade), compress: true);
        if (LightOf(picture, true).EndsWith("_lamps.png", StringComparison.Ordinal))
            file.AddFor(picture.Name + "_lamps.png", typeof(Texture2D), picture.Page.ToTexture(picture.Lamps), compress: true);
    }

    // ---- what light there is ----

    void Fill(List<(SubsceneData.Source Data, IReadOnlyList<ScenePiece> Pieces)> subscenes, List<int[]> lit, List<Picture> pictures) {
        byte[] all = file.Once("things", Key(subscenes, lit), () => {
            foreach (var picture in pictures) (picture.Shade, picture.Lamps) = (new byte[picture.Bytes], new byte[picture.Bytes]);
            var homes = pictures.SelectMany(static p => p.Things.Select((t, i) => (t, p, i)))
                .ToDictionary(static h => h.t, static h => (Picture: h.p, Number: h.i));
            // Taken from the whole level, so that things also shade those of other subscenes, and
            // with pieces that have no charts themselves.
            var things = subscenes.SelectMany(static s => s.Pieces).Where(static p => !p.IsOnlyShadow)
                .Select(p => (Piece: p, Mesh: meshOf(p), Box: p.BoxOf(meshOf(p).Mesh.Bounds))).ToList();
            // Threads write into the same arrays without a lock, which works because the charts on
            // a page don't overlap.
            Parallel.For(0, subscenes.Count, s => {
                if (lit[s].Length == 0) return;
                var pieces = subscenes[s].Pieces;
                var boxes = Array.ConvertAll(lit[s], i => pieces[i].BoxOf(meshOf(pieces[i]).Mesh.Bounds));
                var round = Array.ConvertAll(boxes, static b => new Bounds(b.Centre, b.Extents + new Vector3(Near)));
                var shade = new SkyShade([
                    .. things.Where(t => Array.Exists(round, r => r.Overlaps(t.Box))).Select(static t => (t.Mesh.Places, t.Mesh.Corners, PlaceOf(t.Piece))),
                    GroundUnder(round)
                ]);
                Parallel.For(0, boxes.Length, n => {
                    int i = lit[s][n];
                    // Tests a box, not a distance: with a range of 5, a lamp 4 m off along two
                    // axes is kept though it is 5.7 m away.
                    var near = lamps.FindAll(l => new Bounds(boxes[n].Centre, boxes[n].Extents + new Vector3(l.Range)).Contains(l.Position));
                    var light = shade.Measure(meshOf(pieces[i]).Charts!, PlaceOf(pieces[i]), (place, normal) => shade.LampsAt(place, normal, near), default);
                    // One probe above the thing gives the times of the sun for all its pixels. Its
                    // sky is multiplied by what close things leave open at the pixel: 0.5 and 0.8
                    // make 0.4, stored as 102.
                    var sun = baker.Probe(boxes[n], false)[7];
                    var (picture, number) = homes[(s, i)];
                    picture.Page.Write(number, picture.Shade, at => (sun.X, sun.Y, sun.Z * light[at].W, 1));
                    picture.Page.Write(number, picture.Lamps, at => {
                        var fitted = Lamp.Fitted(light[at].AsVector3());
                        return (fitted.X, fitted.Y, fitted.Z, 1);
                    });
                });
            });
            return [.. pictures.SelectMany(static p => p.Shade.Concat(p.Lamps))];
        });
        int from = 0;
        // Cuts in the order in which the parts were joined, shade before lamps: after a first
        // picture with parts of 16384 bytes the next starts at 32768.
        foreach (var picture in pictures) {
            (picture.Shade, picture.Lamps) = (all[from..(from + picture.Bytes)], all[(from + picture.Bytes)..(from + picture.Bytes * 2)]);
            from += picture.Bytes * 2;
        }
    }

    static Matrix4 PlaceOf(ScenePiece piece) => Matrix4.Pose(piece.Position, piece.Rotation, piece.Scale);

    // Squares of it, each once.
    (Vector3[], int[], Matrix4) GroundUnder(Bounds[] boxes) {
        var squares = new HashSet<(int X, int Z)>();
        // Floor also holds for negative places: a box from -3 to 1 takes squares -2 to 0, which
        // cover -4 to 2.
        foreach (var box in boxes)
            for (int z = (int)MathF.Floor(box.Min.Z / Step); z * Step < box.Max.Z; z++)
                for (int x = (int)MathF.Floor(box.Min.X / Step); x * Step < box.Max.X; x++) squares.Add((x, z));
        var (places, corners) = (new List<Vector3>(), new List<int>());
        foreach (var (x, z) in squares) {
            int first = places.Count;
            foreach (var (i, k) in (ReadOnlySpan<(int, int)>)[(0, 0), (0, 1), (1, 1), (1, 0)])
                places.Add(new((x + i) * Step, rays.Ground((x + i) * Step, (z + k) * Step), (z + k) * Step));
            corners.AddRange([first, first + 1, first + 2, first, first + 2, first + 3]);
        }
        return ([.. places], [.. corners], Matrix4.Identity);
    }

    /// <summary>
    /// The rays and the baker add nothing here themselves, so a change in them shows only through
    /// shadowKey.
    /// </summary>
    string Key(List<(SubsceneData.Source Data, IReadOnlyList<ScenePiece> Pieces)> subscenes, List<int[]> lit) {
        using var key = IncrementalHash.CreateHash(HashAlgorithmName.SHA256);
        // Lengths go in before the contents, so that {1, 2} {3} and {1} {2, 3} give different
        // bytes.
        foreach (int[] things in lit) key.AppendData(MemoryMarshal.AsBytes([things.Length, .. things]));
        foreach (var (_, pieces) in subscenes) {
            key.AppendData(BitConverter.GetBytes(pieces.Count));
            foreach (var piece in pieces) {
                key.AppendData(meshOf(piece).Key);
                key.AppendData(MemoryMarshal.AsBytes([PlaceOf(piece)]));
            }
        }
        key.AppendData(MemoryMarshal.AsBytes(CollectionsMarshal.AsSpan(lamps)));
        return $"{Version} {shadowKey} {Convert.ToHexString(key.GetHashAndReset())}";
    }
}
