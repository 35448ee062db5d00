/*
 * Checks which regions a ScrollingManager asks to have repainted as the viewer moves over a grid
 * of 24 m patches. One test keeps a model of the wrapping texture and paints only what is
 * returned, so a patch left out or misplaced shows up as a stale cell. The other counts the
 * regions of single calls.
 */
using System.Numerics;
using Vexmoor.GPUDrivenTerrain;

namespace Client.Stage;

public sealed class ScrollingManagerTests {
    /// <summary>A texture of 4 x 4 patches is painted where the manager says; then every patch of the window lies at its place.</summary>
    [Theory]
    [InlineData(0, true, true)]
    [InlineData(1, true, true)]
    [InlineData(2, true, false)]
    [InlineData(1, false, true)]
    public void Whatever_way_one_walks_the_texture_shows_the_window(int limit, bool divides, bool onlySmall) {
        var scrolling = new ScrollingManager { patchLimit = limit, dividePatch = divides, dividePatchOnlyIfLargeArea = onlySmall, flushPatches = true };
        var texture = new (int X, int Z)[4, 4];
        Vector2[] way = [
            new(5, 5), new(30, 5), new(55, 31), new(31, 8), new(-20, -40), new(-45, -64),
            new(-45, 900), new(3000, 900), new(float.NaN, 0), new(3024, 924),
        ];
        // The texture is not cleared between places, so patches that stay in the window must still
        // be right from before. Twenty frames are enough even for one patch a frame, as the window
        // has 16.
        foreach (var place in way) {
            for (int frame = 0; frame < 20; frame++)
                foreach (var region in scrolling.GetRegions(new(place.X, 7, place.Y)) ?? []) {
                    // A region must not run over the texture's edge, since the painting below does
                    // not wrap its indices.
                    Assert.InRange(region.RB_UV.X, region.LT_UV.X, 1);
                    Assert.InRange(region.RB_UV.Y, region.LT_UV.Y, 1);
                    for (int x = 0; x < (int)(region.RB_World.X - region.LT_World.X) / 24; x++)
                        for (int z = 0; z < (int)(region.RB_World.Z - region.LT_World.Z) / 24; z++)
                            texture[(int)(region.LT_UV.X * 4) + x, (int)(region.LT_UV.Y * 4) + z] =
                                ((int)region.LT_World.X / 24 + x, (int)region.LT_World.Z / 24 + z);
                }
            Assert.False(scrolling.IsWaiting);
            // A patch lies at its index modulo 4, and the mask does this for negative indices too:
            // -1 & 3 is 3.
            for (int x = scrolling.lastPatchX - 2; x < scrolling.lastPatchX + 2; x++)
                for (int z = scrolling.lastPatchY - 2; z < scrolling.lastPatchY + 2; z++) Assert.Equal((x, z), texture[x & 3, z & 3]);
        }
    }

    [Fact]
    public void A_step_brings_one_patch_a_frame_and_a_jump_everything() {
        var scrolling = new ScrollingManager();
        Assert.Equal(4, scrolling.GetRegions(default)!.Count);          // the first time, cut where the texture begins anew
        Assert.Null(scrolling.GetRegions(new(1, 0, 0)));
        // One step of 24 m uncovers a row of 4 patches, which come one by one; the fifth call has
        // nothing left.
        for (int i = 0; i < 4; i++) Assert.Single(scrolling.GetRegions(new(24, 0, 0))!);
        Assert.Null(scrolling.GetRegions(new(24, 0, 0)));
        Assert.Equal(16, scrolling.GetRegions(new(24, 0, 960))!.Sum(static r => (int)((r.RB_World.X - r.LT_World.X) * (r.RB_World.Z - r.LT_World.Z)) / 576));
    }
}
