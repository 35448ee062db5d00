using Engine;
using Engine.Assets;

namespace Client.Hud;

/// <summary>What the maps are set up with, by name.</summary>
public sealed partial class MapConfigData : Asset {
    [Stored] public List<Asset?> fileList = [];
    NamedAssets? fileMap;

    /// <summary>The file of that name, or none.</summary>
    public Asset? GetConfigData(string fileName) => (fileMap ??= new(fileList)).Find(fileName);
}
