/*
 * Tells how much an effect matters by the name of its template, from a stored list with a
 * dictionary that is built over it at the first Get. SetEntry and RemoveEntry keep the two in
 * step; whoever changes the list directly must call BuildLookup afterwards.
 */
using Engine;
using Engine.Assets;

namespace Client.Stage;

/// <summary>How much an effect matters, by the name of its template.</summary>
[Stored]
public sealed partial class RD_GfxLodOverrideEntry {
    public string prefabName = "";
    public GfxImportance importance = GfxImportance.NeverDowngrade;
    public GfxEffectType effectType;
    public int priorityBonus;
}

/// <summary>How much effects matter. One that isn't listed is never hidden.</summary>
public sealed partial class RD_GfxLodOverrideTable : Asset {
    /// <summary>
    /// Also the sign for a name that isn't listed, which SetEntry and RemoveEntry compare with.
    /// Every unlisted name gets this same object, so callers must not write to it.
    /// </summary>
    static readonly RD_GfxLodOverrideEntry k_Default = new();

    [Stored] public List<RD_GfxLodOverrideEntry> entries = [];

    Dictionary<string, RD_GfxLodOverrideEntry>? _lookup;

    public RD_GfxLodOverrideEntry Get(string prefabName) {
        if (_lookup == null) BuildLookup();
        return _lookup!.GetValueOrDefault(prefabName, k_Default);
    }

    /// <summary>Of several entries with one name the last counts.</summary>
    public void BuildLookup() {
        _lookup = new(entries.Count);
        foreach (var entry in entries) if (!string.IsNullOrEmpty(entry.prefabName)) _lookup[entry.prefabName] = entry;
    }

    public void SetEntry(string prefabName, GfxImportance importance, GfxEffectType effectType, int priorityBonus) {
        var entry = Get(prefabName);
        if (entry == k_Default) {
            entries.Add(entry = new() { prefabName = prefabName });
            _lookup![prefabName] = entry;
        }
        (entry.importance, entry.effectType, entry.priorityBonus) = (importance, effectType, priorityBonus);
    }

    public void RemoveEntry(string prefabName) {
        if (Get(prefabName) == k_Default) return;
        _lookup!.Remove(prefabName);
        // All entries of the name go, as an earlier double would otherwise come back with the next
        // BuildLookup.
        entries.RemoveAll(entry => entry.prefabName == prefabName);
    }
}
