using System.Text;
using Engine.Assets;
using Engine.Graphics;

namespace Builder;

/// <summary>Arrays and cubes out of several pictures. A name without an ending is a kind of ground.</summary>
sealed class PicturesImporter : IImporter {
    readonly TextureImporter importer = new(BlockPacking.Pack);

    public int Version => 1;
    public bool Takes(string path) => path.EndsWith(".texture.json", StringComparison.Ordinal);
    public void Import(Source file) {
        file.Add(file.Node.Get("type")?.Text == nameof(CubeTexture) ? typeof(CubeTexture) : typeof(TextureArray), importer.ImportMany(file.Node, Open));

        byte[]? Open(string name) =>
            GroundTile.Find(name) is { } ground ? Png.Write(ground.Paint(GroundTile.Side), GroundTile.Side, GroundTile.Side) : file.Open(name);
    }
}

sealed class MeshFileImporter : IImporter {
    public int Version => 3;
    public bool NeedsMainThread => true;
    public bool Takes(string path) => path.EndsWith(".mesh.json", StringComparison.Ordinal);
    public void Import(Source file) => file.Add(typeof(Mesh), MeshImporter.Import(file.Node));
}

/// <summary>Shaders, which are asked for by the name in their file, and compute programs.</summary>
sealed class ShaderFileImporter : IImporter {
    public int Version => 1;
    public bool Takes(string path) => path.EndsWith(".glsl", StringComparison.Ordinal);

    public void Import(Source file) {
        if (ShaderImporter.Import(file.Path, file.Text, Include) is not { } made) return;       // only for others to include
        string? name = made.IsCompute ? null : file.Text.Split('\n').First(static l => l.StartsWith("#shader", StringComparison.Ordinal))[7..].Trim();
        file.Add(made.IsCompute ? typeof(ComputeProgram) : typeof(Shader), made.Text, requestName: name, compress: true);

        // Beside the file that includes it, or from the content folder on.
        (string, string)? Include(string name, string from) {
            string beside = Path.Combine(Path.GetDirectoryName(from) ?? "", name).Replace('\\', '/');
            foreach (string path in new[] { beside, name }.Distinct())
                if (file.Open(path) is { } bytes) return (path, Encoding.UTF8.GetString(bytes));
            return BuiltInGraphics.Include(name, from);
        }
    }
}
