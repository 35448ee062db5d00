using Engine;
using Engine.Assets;

namespace Client.Hud;

/// <summary>Finds the assets of a list by their names. The list is read at the first question.</summary>
sealed class NamedAssets(List<Asset?> all) {
    Dictionary<string, Asset>? byName;

    /// <summary>The asset of a name; without one it says so and answers none.</summary>
    public Asset? Find(string fileName) {
        byName ??= Index();
        if (byName.TryGetValue(fileName, out var found)) return found;
        Log.Error("File not exist " + fileName);
        return null;
    }

    Dictionary<string, Asset> Index() {
        var map = new Dictionary<string, Asset>(all.Count);
        foreach (var asset in all) if (asset.Alive() && !map.TryAdd(asset.Name, asset)) Log.Error("Repeat Config File: " + asset.Name);
        return map;
    }
}
