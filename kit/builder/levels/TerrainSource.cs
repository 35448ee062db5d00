/*
 * Builds the data of a terrain from its scene node. Make settles size, levels and layers, takes a
 * ground field from its caller, a picture of heights or a flat default, and derives all pictures
 * from that field and the layers. Each picture passes through Add into one bundle beside the
 * terrain, and is then tied to the material or listed as a level of a chain. The asset list
 * gathers these references along the way, so it is written last.
 */
using System.Numerics;
using System.Runtime.InteropServices;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Format;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>
/// A terrain with its pictures: heights, slopes, how much of each layer of ground lies where, the look of the layers, and those that its
/// levels of detail are chosen by.
/// </summary>
sealed class TerrainSource(Source file, string path) {
    /// <summary>
    /// The map counts patches: 1024 of them with 8 quads each limit a side to 8192 metres. Four
    /// layers in a row of the atlas allow 16 in all.
    /// </summary>
    const int PatchQuads = 8, NodePatches = 2, LargestMap = 1024, AtlasRow = 4;         // quads are a metre wide where the mesh is finest
    const int MostCover = 2048, MostSlopes = 2048;      // pixels a side
    const float TileMetres = 5;

    internal static readonly string[] Names = ["size", "material", "levels", "heights", "layers"];

    readonly AssetList assets = new(file);

    /// <summary>The ground comes from rules, which have checked their own part of the terrain, or from a picture of heights, or is flat.</summary>
    public GPUDrivenTerrainData.Source Make(ContentNode terrain, Bounds whole, GroundField? field = null) {
        if (field == null) terrain.Allow(Names);
        var size = terrain.Get("size")?.Vector3 ?? whole.Size;
        // Written as a negated test so that NaN fails as well. A height of 0 is allowed, for flat
        // ground.
        if (!(size.X > 0 && size.Y >= 0 && size.Z > 0))
            throw (terrain.Get("size") ?? terrain).Fault($"a terrain of {size.X} x {size.Y} x {size.Z} metres has no ground");
        float longest = Math.Max(size.X, size.Z);
        // As many doublings of the 16 metre node as cover the longest side: 100 metres give
        // log2(6.25), about 2.6, so 3 levels and a node of 128 metres. Only this guess is held to
        // 4; a written number is checked in MinMaxHeights.
        int levels = terrain.Get("levels")?.Int ?? Math.Clamp((int)Math.Ceiling(Math.Log2(longest / (PatchQuads * NodePatches))), 0, 4);
        var layers = terrain.Get("layers")?.List ?? [];
        field ??= terrain.Get("heights") is { } heights ? FromPicture(heights, layers.Count) : Flat(layers.Count);
        // Cover and layers are matched by index, so their counts must agree.
        if (field.Cover.Length != layers.Count)
            throw (terrain.Get("layers") ?? terrain).Fault($"expected {field.Cover.Length} layers, as many as the ground has, not {layers.Count}");
        var atlas = Atlas(terrain, layers);
        var material = assets.MaterialOf(terrain.Get("material") ?? throw terrain.Fault("expected \"material\""));
        var pictures = new GroundPictures(field, size);
        SetPicture(terrain, material, "_HeightMap", new() {
            Width = field.Side, Height = field.Side, Format = TextureFormat.R16, IsReadable = true,
            Pixels = MemoryMarshal.AsBytes(field.Heights.AsSpan()).ToArray()
        });
        SetPicture(terrain, material, "_SlopeMap", pictures.Slopes(MostSlopes));
        // One picture holds the cover of four layers: five layers need _SplatMap0 from layer 0 on
        // and _SplatMap1 from layer 4 on.
        for (int i = 0; i * 4 < layers.Count; i++) SetPicture(terrain, material, "_SplatMap" + i, pictures.Cover(i * 4, MostCover));
        (material.FloatProperties!["_SplatCount"], material.FloatProperties["_SplatSize"]) = (layers.Count, atlas.Side / AtlasRow);
        // Unlike the values around it, this one gives way to what the material already has.
        material.FloatProperties.TryAdd("_EvaluationFactor", 2);
        material.VectorProperties!["_TerrainDataSize"] = new(size, 0);
        // The lists for the layers need one entry for each layer, in the same order.
        List<float> ForEach(float value) => [.. layers.Select(_ => value)];
        var made = new GPUDrivenTerrainData.Source {
            terrainRenderData = {
                boundsHeightRedundance = 5, distanceEvaluation = 1, screenPercentage = 0.35f,
                localToWorldTransform = Matrix4.Pose(whole.Min, Quaternion.Identity, Vector3.One)
            },
            terrainAssetData = {
                terrainName = AssetData.NameOf(path), maxLOD = levels, terrainSize = size, patchQuadNum = PatchQuads, nodePatchNum = NodePatches,
                heightmapPixelError = 2, quadAccuracy = 1,
                terrainMaterial = material, bakedTerrainMaterial = material, minMaxHeightMipmap = MinMaxHeights(terrain, field, size, levels)
            },
            terrainSetterData = {
                sourceTextures = [], sourceNormalTextures = [], sourceMseTextures = [], atlasMipCount = atlas.Levels.Count, atlasMipmaps = atlas.Levels,
                uvScale = [.. layers.Select(_ => new Vector4(size.X / TileMetres, size.Z / TileMetres, 0, 0))],
                metallic = ForEach(0), smoothness = ForEach(0), heightWeight = ForEach(1), normalPower = ForEach(1),
                specular = ForEach(0), hasMask = ForEach(0), heightAOStart = ForEach(0), heightAOEnd = ForEach(0),
                color = [.. layers.Select(static _ => Colour.White)], normalScale = ForEach(0), useOpacityAsDensityParam = ForEach(0)
            }
        };
        // Comes after every SetPicture and Chain, since these add to the list.
        assets.Write(path + "_resources.json");
        return made;
    }

    // The layers lie by height, the first one lowest.
    GroundField FromPicture(ContentNode heights, int layers) {
        var (width, height, data) = Texture2D.DecodeHeights(Opened(heights), out string fault) ?? throw heights.Fault($"\"{heights.Text}\": {fault}");
        // A power of two plus one, so that the quads between the points halve evenly: 500 pixels
        // give 513, and 513 stay 513. The least is 2, which keeps the divisions by side - 1 below
        // from dividing by zero.
        int side = (int)BitOperations.RoundUpToPowerOf2((uint)Math.Max(Math.Max(width, height) - 1, 1)) + 1;
        if (side > GroundField.MostSide) throw heights.Fault($"\"{heights.Text}\" has {width} x {height} pixels: expected up to {GroundField.MostSide} a side");
        var field = new GroundField(side, layers);
        for (int y = 0, at = 0; y < side; y++)
            for (int x = 0; x < side; x++, at++) {
                // Stretches the picture so that its edge pixels fall on the edges of the field,
                // even where width and height differ.
                float tall = Grid.Between(data, width, height, x * (width - 1f) / (side - 1), y * (height - 1f) / (side - 1));
                field.Heights[at] = (ushort)MathF.Round(tall);
                if (layers == 0) continue;
                float layer = tall / 65535 * (layers - 1);
                // Stops at the last but one layer, so that low + 1 exists at full height, too.
                // With a single layer it is 0.
                int low = Math.Min((int)layer, Math.Max(0, layers - 2));
                // Only the middle third between two layers blends. With three layers, a quarter of
                // the full height gives layer 0.5 and an upper share of about 128, which leaves
                // 127 for the lower; the two add up to 255.
                int upper = layers == 1 ? 0 : (int)MathF.Round(Math.Clamp((layer - low) * 3 - 1, 0, 1) * 255);
                field.Cover[low][at] = (byte)(255 - upper);
                if (upper > 0) field.Cover[low + 1][at] = (byte)upper;
            }
        return field;
    }

    // Under the first layer.
    static GroundField Flat(int layers) {
        var field = new GroundField(2, layers);
        // Without layers there is no cover to fill.
        if (layers > 0) Array.Fill(field.Cover[0], byte.MaxValue);
        return field;
    }

    List<Texture2DData.Source> MinMaxHeights(ContentNode terrain, GroundField field, Vector3 size, int levels) {
        if (levels is < 0 or > 9) throw terrain.Fault("expected \"levels\" from 0 to 9");
        // The side of the coarsest node in patches: 2 at level 0, 32 at level 4. The check above
        // keeps the shift in range.
        int node = NodePatches << levels;
        // For 600 metres and 4 levels a node is 256 metres wide; three would do, but four are
        // taken, so the map has 128 patches a side and can be halved cleanly.
        uint nodes = BitOperations.RoundUpToPowerOf2((uint)Math.Ceiling(Math.Max(size.X, size.Z) / (node * PatchQuads)));
        // RoundUpToPowerOf2 returns 0 when the result does not fit, hence the test for 0.
        if (nodes == 0 || nodes * node > LargestMap) throw terrain.Fault($"expected sides up to {LargestMap * PatchQuads} metres");
        int side = (int)nodes * node;
        var maps = new HeightMaps(field, size.X, size.Z, side, PatchQuads, NodePatches).All();
        return Chain(terrain, "levels", TextureFormat.Rgba16Float, maps.Select((map, level) => (side >> level, map)), isRead: true);
    }

    // The pictures of all layers, in rows of four from the bottom left on, and smaller ones until a layer is a single pixel.
    (int Side, List<Texture2DData.Source> Levels) Atlas(ContentNode terrain, List<ContentNode> layers) {
        if (layers.Count == 0) return (0, []);
        if (layers.Count > AtlasRow * AtlasRow) throw layers[AtlasRow * AtlasRow].Fault($"expected up to {AtlasRow * AtlasRow} layers");
        // Ground tiles stay empty here, as they are painted only once the side of the picture
        // files is known.
        var pictures = layers.ConvertAll(layer => GroundTile.Find(layer.Text) != null ? default : Picture(layer));
        // The first picture file sets the side for all. With nothing but tiles the search finds an
        // empty entry of width 0, and the tiles' own side is used.
        int side = pictures.Find(static p => p.Data != null).Width;
        if (side == 0) side = GroundTile.Side;
        // Has room for all 16 layers at four bytes a pixel; places without a layer stay zero.
        byte[] all = new byte[side * AtlasRow * side * AtlasRow * 4];
        for (int i = 0; i < layers.Count; i++) {
            var (width, height, pixels) = GroundTile.Find(layers[i].Text) is { } tile ? (side, side, tile.Paint(side)) : pictures[i];
            if (width != height || width != side || !BitOperations.IsPow2(width))
                throw layers[i].Fault($"\"{layers[i].Text}\" has {width} x {height} pixels: layers are squares of one size, a power of two");
            // Copies row by row, as a row of the atlas runs across four layers. With a side of
            // 256, layer 5 starts at pixel 256 of row 256.
            for (int y = 0; y < side; y++)
                pixels.AsSpan(y * side * 4, side * 4).CopyTo(all.AsSpan(((i / AtlasRow * side + y) * AtlasRow + i % AtlasRow) * side * 4));
        }
        var levels = new List<(int, byte[])> { (side * AtlasRow, all) };
        // Each level is made from the one before, as the assignment replaces the pixels for the
        // next round. A side of 256 gives nine levels, from 1024 down to 4.
        for (int size = side * AtlasRow; size > AtlasRow; size /= 2) levels.Add((size / 2, all = TextureImporter.Half(size, size, all, true).Pixels));
        return (side * AtlasRow, Chain(terrain, "layers", TextureFormat.Rgba8, levels, isRead: false));
    }

    (int Width, int Height, byte[] Data) Picture(ContentNode picture) =>
        Texture2D.Decode(Opened(picture), out string fault) ?? throw picture.Fault($"\"{picture.Text}\": {fault}");

    byte[] Opened(ContentNode picture) {
        if (file.Open(picture.Text) is { } bytes) return bytes;
        // A name without a dot may be meant as a ground tile, so the fault then lists those.
        string known = picture.Text.Contains('.') ? "" : $" and no ground of that name: those are {GroundTile.Names}";
        throw picture.Fault($"there is no file \"{picture.Text}\"{known}");
    }

    /// <summary>
    /// Overrides the texture's own wrap and colour settings. The part in the bundle is named like
    /// the property without its underscore.
    /// </summary>
    void SetPicture(ContentNode terrain, MaterialData.Source material, string property, TextureFile texture) {
        (texture.IsLinear, texture.WrapU, texture.WrapV) = (true, TextureWrap.Clamp, TextureWrap.Clamp);
        assets.SetTexture(material, property, terrain, Add(texture, property[1..]));
    }

    // The game puts the levels of a texture together itself.
    List<Texture2DData.Source> Chain(ContentNode terrain, string name, TextureFormat format, IEnumerable<(int Side, byte[] Pixels)> levels, bool isRead) {
        var made = new List<Texture2DData.Source>();
        foreach (var (side, pixels) in levels) {
            var texture = new TextureFile {
                Width = side, Height = side, Format = format, IsLinear = true, IsReadable = isRead,
                Filter = TextureFilter.Point, WrapU = TextureWrap.Clamp, WrapV = TextureWrap.Clamp, Pixels = pixels
            };
            // The count before adding numbers the parts from 0, such as "layers0", which keeps
            // their names in the bundle apart.
            made.Add(assets.PictureOf(terrain, Add(texture, name + made.Count)));
        }
        return made;
    }

    // In the bundle of the list.
    string Add(TextureFile texture, string part) {
        string list = path + "_resources.asset";
        file.AddFor(list, typeof(Texture2D), texture.Write(), part);
        return $"{list}#{part}";
    }
}
