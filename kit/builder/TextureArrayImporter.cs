using Engine.Graphics;

namespace Builder;

/// <summary>Arrays and cubes out of several pictures. A name without an ending is a kind of ground.</summary>
sealed class TextureArrayImporter : IImporter {
    readonly TextureImporter importer = new(BlockPacking.Pack);

    public int Version => 1;
    public bool Takes(string path) => path.EndsWith(".texture.json", StringComparison.Ordinal);
    public void Import(Source file) {
        file.Add(file.Node.Get("type")?.Text == nameof(CubeTexture) ? typeof(CubeTexture) : typeof(TextureArray), importer.ImportMany(file.Node, Open));

        byte[]? Open(string name) =>
            GroundTile.Find(name) is { } ground ? Png.Write(ground.Paint(GroundTile.Side), GroundTile.Side, GroundTile.Side) : file.Open(name);
    }
}
