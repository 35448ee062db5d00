/*
 * Checks how a static space stores the layers and the level of a cell, and how both are packed
 * into one word. The cell (5, 6) is filled in the layers group and used again in the levels group,
 * so the order of these groups matters.
 */
namespace TqSceneSpace;

internal sealed class TesterSceneSpaceStatic : TesterBase {
    public override void DoTest() {
        Group("construction");
        SceneSpaceStatic space = new(100, 80, "/test/map.dat");
        AreEqual((100, 80), new IntVector2(space.Width, space.Height), "size");
        AreEqual("/test/map.dat", space.MapPath, "MapPath");
        AreEqual(0, space.GetLayerCount(99, 79), "layers of an empty cell");

        Group("layers");
        IsTrue(space.AddHeight(5, 6, 10, true) && space.AddHeight(5, 6, 0, true) && space.AddHeight(5, 6, 5, true), "three heights in any order");
        // The heights went in as 10, 0, 5 and must come out ascending as 0, 5, 10. The expected
        // values fit only as many layers as were added, three.
        for (int layer = 0; layer < SceneSpaceStatic.MAX_LAYER_COUNT; layer++) {
            AreEqual(layer * 5, SpaceCommon.NormalizeValueToHeight(space.GetHeightNormalizeValue(5, 6, layer)), $"layer {layer}", 0.1f);
        }
        // Adding a height the cell already has succeeds, and the count below stays at 3.
        IsTrue(space.AddHeight(5, 6, 5, true), "a known height");
        AreEqual(3, space.GetLayerCount(5, 6), "layers after a known height");
        IsFalse(space.HasAnyWalkable(5, 7), "the next cell stays empty");
        // Height 10 has the value 10000 + 10 × 20 = 10200. The value 10220 is 1 m above it and
        // reaches that layer; 10400 is 10 m above and does not.
        IsTrue(space.IsWalkable(5, 6, 10220, out int walkHeightValue), "a height within reach of a layer");
        AreEqual(10200, walkHeightValue, "the layer within reach");
        IsFalse(space.IsWalkable(5, 6, 10400, out _), "a height out of reach");

        Group("levels");
        space.SetGridLevel(5, 6, 300);
        AreEqual(255, space.GetGridLevel(5, 6), "a level above the highest");
        space.SetGridLevel(7, 7, 50);
        // Level 50 blocks pass level 30 but not 50, so the comparison is strict.
        IsTrue(space.IsBlocked(7, 7, 30), "a cell without layers blocks a lower pass level");
        IsFalse(space.IsBlocked(7, 7, 50), "and lets its own level pass");
        // This cell has level 255, yet its layers let even pass level 0 through.
        IsFalse(space.IsBlocked(5, 6, 0), "a cell with layers blocks nobody");

        Group("cell words");
        // The count sits in the lowest bits, the first height starts at bit 4 and the second at
        // bit 19, which leaves 15 bits for a height. The level starts at bit 49.
        const ulong gridData = 123UL << 49 | 2000UL << 19 | 1000UL << 4 | 2;
        AreEqual(2, SceneSpaceStatic.GetLayerCountOfGridData(gridData), "layer count");
        AreEqual(1000, SceneSpaceStatic.GetHeightNormalizeValueOfGridData(gridData, 0), "first slot");
        AreEqual(2000, SceneSpaceStatic.GetHeightNormalizeValueOfGridData(gridData, 1), "second slot");
        AreEqual(123, SceneSpaceStatic.GetGridLevelOfGridData(gridData), "grid level");
    }
}
