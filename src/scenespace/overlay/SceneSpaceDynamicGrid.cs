/*
 * Holds the heights and blocked ranges that groups lay on one cell, in two lists that are null
 * rather than empty. Adding creates a list, and removing a group drops a list it leaves empty,
 * which is how the chunk can tell that the cell may go. Block queries stop at the first range that
 * applies to the walker.
 */
namespace TqSceneSpace;

/// <summary>What the groups change in one cell.</summary>
internal sealed class SceneSpaceDynamicGrid {
    /// <summary>The lowest first, as long as no group has been moved.</summary>
    public List<SceneSpaceDynamicGridLayer>? Layers { get; private set; }

    public List<SceneSpaceDynamicGridBlockRange>? BlockRanges { get; private set; }

    public bool IsEmpty() => Layers == null && BlockRanges == null;

    public void AddLayerHeightValue(int heightValue, SceneSpaceDynamicGroup group) {
        Layers ??= [];
        // Goes in before the first height that is not lower: 5 added to 3, 5, 9 lands at index 1.
        // Group offsets count as they stand at this moment.
        int index = 0;
        while (index < Layers.Count && Layers[index].HeightValue < heightValue) index++;
        Layers.Insert(index, new SceneSpaceDynamicGridLayer(group, heightValue));
    }

    public void AddBlockRangeValue(int low, int high, int blockLevel, SceneSpaceDynamicGroup group) =>
        (BlockRanges ??= []).Add(new SceneSpaceDynamicGridBlockRange(group, low, high, blockLevel));

    public void RemoveByGroup(SceneSpaceDynamicGroup group) {
        Layers?.RemoveAll(layer => layer.Group == group);
        if (Layers?.Count == 0) Layers = null;
        BlockRanges?.RemoveAll(range => range.Group == group);
        if (BlockRanges?.Count == 0) BlockRanges = null;
    }

    public bool IsHeightValueBlocked(object? checkObj, int heightValue, int passLevel) =>
        IsHeightValueRangeBlocked(checkObj, heightValue, heightValue, passLevel);

    public bool IsHeightValueRangeBlocked(object? checkObj, int low, int high, int passLevel) {
        if (BlockRanges == null) return false;
        foreach (SceneSpaceDynamicGridBlockRange range in BlockRanges) {
            if (range.IsHeightValueRangeBlocked(checkObj, low, high, passLevel)) return true;
        }
        return false;
    }
}
