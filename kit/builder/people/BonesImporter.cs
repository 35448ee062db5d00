using Engine.Assets;

namespace Builder;

/// <summary>"human.bones.json" gives human.vskf for figures that jobs move, and human-part.vskf for what they wear.</summary>
sealed class BonesImporter : IImporter {
    public int Version => 1;
    public string KeyOf(string path) => StoredForms.Records;
    public bool Takes(string path) => path.EndsWith(".bones.json", StringComparison.Ordinal);

    public void Import(Source file) {
        var bones = new Skeleton(file.Bytes);
        string name = AssetData.NameOf(file.Path);
        file.AddFor($"game/people/{name}.vskf", typeof(TextAsset), bones.ToFile(hasAnchors: true));
        file.AddFor($"game/people/{name}-part.vskf", typeof(TextAsset), bones.ToFile(hasAnchors: false));
    }
}
