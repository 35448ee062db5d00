/*
 * Checks which pieces of ground are handed out for baking, without looking at pixels. Follow tells
 * where the walker is and Next gives pieces until it returns null. One Follow may not release
 * everything, so Settle repeats both until a round brings nothing new.
 */
using System.Numerics;
using Engine.Graphics;
using Engine.Tests;
using Vexmoor.GPUDrivenTerrain;

namespace Stage.Tests;

public sealed class WholeBakeTests : EngineTest {
    /// <summary>Whoever walks needs a row of new pieces now and then, and no two that are needed at once share a place.</summary>
    [Fact]
    public void Only_ground_that_comes_near_is_baked() {
        using var bake = new WholeBake(new Material(null), new(4096, 100, 4096));
        var places = new Dictionary<Vector2, (Vector2, float)>();
        int Settle(Vector2 at) {
            int all = 0;
            for (int before = -1; before != all;) {
                before = all;
                bake.Follow(at);
                while (bake.Next() is var (corner, width, shown)) {
                    // The offset between a piece's corner and where it is shown, in widths, names
                    // its place.
                    var place = Vector2.Round((corner - new Vector2(shown.X, shown.Y)) / width);
                    // A piece may lose its place to another of its width when its nearest edge is
                    // at least 3.5 widths off.
                    if (places.TryGetValue(place, out var old) && old.Item2 == width) Assert.True(Away(old.Item1, width, at) >= 3.5f * width);
                    places[place] = (corner, width);
                    all++;
                }
            }
            return all;
        }
        // Distance to the edge of the square along the farther axis, negative inside. Corner (0,
        // 0), width 2, seen from (5, 1): 4 - 1 = 3.
        static float Away(Vector2 corner, float width, Vector2 at) {
            var off = Vector2.Abs(corner + new Vector2(width / 2) - at);
            return Math.Max(off.X, off.Y) - width / 2;
        }

        Assert.Equal(10 * 64, Settle(new(2000.2f, 1500.2f)));
        Assert.Equal(0, Settle(new(2000.4f, 1500.2f)));
        // Moving past 2000.5 brings one row of eight.
        Assert.Equal(8, Settle(new(2000.6f, 1500.2f)));
        Assert.Equal(10 * 64, places.Count);
        Assert.InRange(Settle(new(2300, 1500)), 5 * 64, 8 * 64);
    }

    /// <summary>The coarsest level stands in for the others, so it comes first; what has changed is seen as it was until it is baked again.</summary>
    [Fact]
    public void All_land_is_there_within_frames_and_can_be_baked_again() {
        using var bake = new WholeBake(new Material(null), new(4096, 100, 4096));
        int Coarse() {
            bake.Follow(new(2000, 1500));
            int coarse = 0;
            while (bake.Next() is var (_, width, _)) if (width == 4096 / 8) coarse++;
            return coarse;
        }
        // The 64 pieces of width 512 come 16 per Follow, done after four.
        Assert.Equal([16, 16, 16, 16, 0], Enumerable.Range(0, 5).Select(_ => Coarse()));
        Settle();
        bake.Refresh();
        Assert.Equal(10 * 64, Settle());

        int Settle() {
            int all = 0;
            for (int before = -1; before != all;) {
                before = all;
                bake.Follow(new(2000, 1500));
                while (bake.Next() != null) all++;
            }
            return all;
        }
    }
}
