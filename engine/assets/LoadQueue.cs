namespace Engine.Assets;

/// <summary>Brings assets with all that they refer to: workers read them, the main thread makes them within its time for loading.</summary>
sealed class LoadQueue(IEnumerable<AssetEntry> first) {
    readonly List<AssetEntry> entries = [.. first];
    readonly HashSet<AssetEntry> seen = [.. first];
    int begun, read, made;

    /// <summary>0 to 1.</summary>
    public float Progress => entries.Count == 0 ? 1 : (read + made) / 2f / entries.Count;

    /// <summary>True when all are there, or known to be broken.</summary>
    public bool Advance(bool wait) {
        while (read < entries.Count) {
            for (; begun < entries.Count; begun++) entries[begun].BeginReading();
            if (!entries[read].HasRead(wait)) return false;
            entries[read++].AddNeeds(entries, seen);
        }
        return LoadTime.Run(wait, Make);
    }

    // What was found last first: others refer to it.
    bool Make(LoadTime time) {
        for (; made < entries.Count; made++) {
            if (time.IsUp || !entries[^(made + 1)].Make(time)) return false;
        }
        return true;
    }
}
