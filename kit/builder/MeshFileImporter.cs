/*
 * Turns a ".mesh.json" file into one Mesh asset, which MeshImporter makes from the file's parsed
 * node.
 */
using Engine.Assets;
using Engine.Graphics;

namespace Builder;

sealed class MeshFileImporter : IImporter {
    public int Version => 3;
    public bool NeedsMainThread => true;
    public bool Takes(string path) => path.EndsWith(".mesh.json", StringComparison.Ordinal);
    public void Import(Source file) => file.Add(typeof(Mesh), MeshImporter.Import(file.Node));
}
