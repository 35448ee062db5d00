using Engine;
using Engine.Assets;

namespace Client.Content;

/// <summary>How good an effect looks, and what it costs. Some are meant for one level alone.</summary>
public enum GfxLevel { Low = 1, Medium = 2, High = 3, onlyLow = 4, onlyMedium = 5, Ultra = 10 }

[Stored]
public partial struct GfxLevelInfo {
    public GfxLevel Level;
    public string Name;
}

[Stored]
public partial struct GfxAssetKeyAndValue {
    public string Key;
    public List<GfxLevelInfo> LevelInfo;
}

/// <summary>Which effect stands for a name at each level of quality.</summary>
public sealed partial class RD_GfxAssetConfig : Asset {
    [Stored] public List<GfxAssetKeyAndValue> items = [];

    /// <summary>By name, then by level. The first entry of a name, and of a level, counts.</summary>
    public Dictionary<string, Dictionary<int, string>> DataToDictionary() {
        var all = new Dictionary<string, Dictionary<int, string>>(items.Count);
        foreach (var item in items) {
            var levels = new Dictionary<int, string>();
            if (!all.TryAdd(item.Key, levels)) continue;
            foreach (var info in item.LevelInfo ?? []) levels.TryAdd((int)info.Level, info.Name);
        }
        return all;
    }
}
