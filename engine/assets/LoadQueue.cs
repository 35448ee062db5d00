namespace Engine.Assets;

/// <summary>Brings assets with all that they refer to: workers read them, the main thread makes them within its time for loading.</summary>
sealed class LoadQueue(IEnumerable<AssetEntry> first) {
    const int ReadAhead = 16;                           // more would only fill the memory

    readonly List<AssetEntry> entries = Begin([.. first]);
    readonly HashSet<AssetEntry> seen = [.. first];
    readonly List<Asset?> brought = [];                 // until the end nobody else may hold them
    ReadyList? ready;
    int begun, read, made;

    /// <summary>0 to 1.</summary>
    public float Progress => entries.Count == 0 ? 1 : (read + made) / 2f / entries.Count;

    /// <summary>True when all are there, or known to be broken.</summary>
    public bool Advance(bool wait) => LoadTime.Run(wait, time => Read(time, wait) && Make(time) && GetReady(time));

    // Workers don't wait for the next frame.
    static List<AssetEntry> Begin(List<AssetEntry> all) {
        for (int i = 0; i < Math.Min(all.Count, ReadAhead); i++) all[i].BeginReading();
        return all;
    }

    bool Read(LoadTime time, bool wait) {
        for (; read < entries.Count; read++) {
            for (int end = Math.Min(entries.Count, read + ReadAhead); begun < end; begun++) entries[begun].BeginReading();
            var entry = entries[read];
            if (!entry.HasRead(wait)) return false;
            entry.AddNeeds(entries, seen);
            // Pictures, meshes and sounds need no others, and their data are large: they are made at once.
            if (!entry.HasNeeds && !Make(entry, time)) return false;
        }
        return true;
    }

    // What was found last first: others refer to it.
    bool Make(LoadTime time) {
        for (; made < entries.Count; made++) if (!Make(entries[^(made + 1)], time)) return false;
        return true;
    }

    bool Make(AssetEntry entry, LoadTime time) {
        if (time.IsUp || !entry.Make(time)) return false;
        brought.Add(entry.Asset);
        return true;
    }

    bool GetReady(LoadTime time) {
        if (ready == null) {
            ready = new();
            foreach (var entry in entries) entry.Asset?.AddSlow(ready.Waiting);
        }
        if (!ready.Advance(time)) return false;
        brought.Clear();
        return true;
    }
}
