using System.Numerics;
using Engine;
using Engine.Assets;
using Engine.Graphics;
using Engine.Maths;
using Format;
using Colour = Engine.Maths.Colour;

namespace Builder;

/// <summary>A terrain with the pictures that its levels of detail are chosen by.</summary>
sealed class TerrainSource(Source file, string path) {
    const int PatchQuads = 8, NodePatches = 2, LargestMap = 1024, AtlasRow = 4;         // quads are a metre wide where the mesh is finest

    readonly AssetList assets = new(file);

    public GPUDrivenTerrainData.Source Make(ContentNode terrain, Bounds whole) {
        terrain.Allow("size", "material", "levels", "heights", "layers");
        var size = terrain.Get("size")?.Vector3 ?? whole.Size;
        float longest = Math.Max(size.X, size.Z);
        int levels = terrain.Get("levels")?.Int ?? Math.Clamp((int)Math.Ceiling(Math.Log2(longest / (PatchQuads * NodePatches))), 0, 4);
        var material = assets.MaterialOf(terrain.Get("material") ?? throw terrain.Fault("expected \"material\""));
        var layers = terrain.Get("layers")?.List ?? [];
        var atlas = Atlas(terrain, layers);
        List<float> ForEach(float value) => [.. layers.Select(_ => value)];
        var made = new GPUDrivenTerrainData.Source {
            terrainRenderData = { boundsHeightRedundance = 5, distanceEvaluation = 1, screenPercentage = 0.35f, localToWorldTransform = Matrix4.Pose(whole.Min, Quaternion.Identity, Vector3.One) },
            terrainAssetData = {
                terrainName = AssetData.NameOf(path), maxLOD = levels, terrainSize = size, patchQuadNum = PatchQuads, nodePatchNum = NodePatches, heightmapPixelError = 5, quadAccuracy = 1,
                terrainMaterial = material, bakedTerrainMaterial = material, minMaxHeightMipmap = Heights(terrain, material, size, levels)
            },
            terrainSetterData = {
                sourceTextures = [], sourceNormalTextures = [], sourceMseTextures = [], atlasMipCount = atlas.Count, atlasMipmaps = atlas, uvScale = [.. layers.Select(static _ => new Vector4(1, 1, 0, 0))],
                metallic = ForEach(0), smoothness = ForEach(0.1f), heightWeight = ForEach(1), normalPower = ForEach(1), specular = ForEach(0.2f), hasMask = ForEach(0), heightAOStart = ForEach(0), heightAOEnd = ForEach(1),
                color = [.. layers.Select(static _ => Colour.White)], normalScale = ForEach(1), useOpacityAsDensityParam = ForEach(0)
            }
        };
        assets.Write(path + "_resources.json");
        return made;
    }

    // Without a picture of heights it is flat.
    List<Texture2DData.Source> Heights(ContentNode terrain, MaterialData.Source material, Vector3 size, int levels) {
        if (levels is < 0 or > 9) throw terrain.Fault("expected \"levels\" from 0 to 9");
        int node = NodePatches << levels;
        uint nodes = BitOperations.RoundUpToPowerOf2((uint)Math.Ceiling(Math.Max(size.X, size.Z) / (node * PatchQuads)));
        if (nodes == 0 || nodes * node > LargestMap) throw terrain.Fault($"expected sides up to {LargestMap * PatchQuads} metres");
        int side = (int)nodes * node;
        (int Width, int Height, byte[] Data)? picture = null;
        if (terrain.Get("heights") is { } heights) {
            picture = Picture(heights);
            assets.SetTexture(material, "_HeightMap", heights, heights.Text);
        }
        return Chain(terrain, "heights", new HeightMaps(picture, size.X, size.Z, side, PatchQuads, NodePatches).All().Select((map, level) => (side >> level, map)));
    }

    // The pictures of all layers, in rows of four from the bottom left on, and smaller ones until a layer is a single pixel.
    List<Texture2DData.Source> Atlas(ContentNode terrain, List<ContentNode> layers) {
        if (layers.Count == 0) return [];
        if (layers.Count > AtlasRow * AtlasRow) throw layers[AtlasRow * AtlasRow].Fault($"expected up to {AtlasRow * AtlasRow} layers");
        int side = 0;
        byte[] all = [];
        for (int i = 0; i < layers.Count; i++) {
            var (width, height, pixels) = Picture(layers[i]);
            if (i == 0) (side, all) = (width, new byte[width * AtlasRow * width * AtlasRow * 4]);
            if (width != height || width != side || !BitOperations.IsPow2(width)) throw layers[i].Fault($"\"{layers[i].Text}\" has {width} x {height} pixels: layers are squares of one size, a power of two");
            for (int y = 0; y < side; y++) pixels.AsSpan(y * side * 4, side * 4).CopyTo(all.AsSpan(((i / AtlasRow * side + y) * AtlasRow + i % AtlasRow) * side * 4));
        }
        var levels = new List<(int, byte[])> { (side * AtlasRow, all) };
        for (int size = side * AtlasRow; size > AtlasRow; size /= 2) levels.Add((size / 2, all = TextureImporter.Half(size, size, all, true).Pixels));
        return Chain(terrain, "layers", levels);
    }

    (int Width, int Height, byte[] Data) Picture(ContentNode picture) =>
        Texture2D.Decode(file.Open(picture.Text) ?? throw picture.Fault($"there is no file \"{picture.Text}\""), out string fault) ?? throw picture.Fault($"\"{picture.Text}\": {fault}");

    // The game puts the levels of a texture together itself.
    List<Texture2DData.Source> Chain(ContentNode terrain, string name, IEnumerable<(int Side, byte[] Pixels)> levels) {
        var made = new List<Texture2DData.Source>();
        foreach (var (side, pixels) in levels) {
            string list = path + "_resources.asset", part = name + made.Count;      // in the bundle of the list
            var texture = new TextureFile { Width = side, Height = side, Format = TextureFormat.Rgba8, IsLinear = true, IsReadable = true, Filter = TextureFilter.Point, WrapU = TextureWrap.Clamp, WrapV = TextureWrap.Clamp, Pixels = pixels };
            file.AddFor(list, typeof(Texture2D), texture.Write(), part);
            made.Add(assets.PictureOf(terrain, $"{list}#{part}"));
        }
        return made;
    }
}
