using Engine.Graphics;

namespace Builder;

/// <summary>Checks the rules of a ground, and makes the pieces of it that are asked for as meshes: "coast/coast.ground.json#hills".</summary>
sealed class GroundImporter : IImporter {
    public int Version => 7;
    public bool NeedsMainThread => true;
    public bool Takes(string path) => path.EndsWith(".ground.json", StringComparison.Ordinal);

    public void Import(Source file) {
        var ground = new Ground(file.Node);
        foreach (var (name, mesh) in file.Node.Get("meshes")?.Members ?? []) file.Add(typeof(Mesh), GroundMesh.Make(ground, mesh), name);
    }
}
