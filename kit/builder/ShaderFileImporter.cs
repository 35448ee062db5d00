using System.Text;
using Engine.Graphics;

namespace Builder;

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
