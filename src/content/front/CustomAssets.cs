using Engine;
using Engine.Assets;

namespace Vexmoor;

/// <summary>The assets that the records of a data file name by their index.</summary>
public partial class CustomAssets : Asset {
    [Stored] public CustomAsset[]? assets;

    public bool IsEmpty() => assets == null || !assets.Any(entry => entry.asset.Alive());

    public T? GetAsset<T>(int index) where T : EngineObject {
        if (assets == null || index >= assets.Length) return null;
        if (assets[index].index != index) Log.Warning("Custom asset may not stored sequential", this);
        return assets[index].asset as T;
    }

    /// <summary>Puts each asset at its index; the list grows as needed.</summary>
    public void ApplyTo(List<EngineObject?> target) {
        foreach (var entry in assets ?? []) {
            while (target.Count <= entry.index) target.Add(null);
            if (target[entry.index].Alive()) Log.Warning("Custom assets applied to existed target", this);
            target[entry.index] = entry.asset;
        }
    }

    /// <summary>Empties the places of these assets; the list keeps its length.</summary>
    public void RemoveFrom(List<EngineObject?> target) {
        foreach (var entry in assets ?? []) if (entry.index < target.Count) target[entry.index] = null;
    }
}

[Stored]
public partial struct CustomAsset {
    public int index;
    public EngineObject? asset;
}
