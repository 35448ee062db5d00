/*
 * Checks the ground colliders that TerrainColliderManager bakes round a moving player, and the
 * Scroller and BakeSlotManager that choose regions and order the work. Tests with a manager give
 * it a context and a height map, then call Update again and again through Until, because baking
 * goes on only while somebody does so. Rays from above then compare the colliders with the formula
 * that filled the map. The context asks for the player's place through a callback that reads the
 * field, so changing the field is enough to make the ground follow.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Tests;
using Vexmoor.TerrainColliderBake;

namespace Stage.Tests;

/// <summary>A ground of 128 x 128 metres with a height for every two, in regions of 8 pixels, and somebody who walks on it.</summary>
public sealed class TerrainColliderTests : EngineTest {
    /// <summary>
    /// 65 pixels span 64 steps of 2 metres, which makes 128. Cut into regions of 8 they give
    /// indices 0 to 8, the last one holding just the final pixel.
    /// </summary>
    const int Side = 65, Region = 8;
    /// <summary>
    /// Away from the origin, so that ground laid without the offset would be missed by the rays.
    /// </summary>
    static readonly Vector3 corner = new(-30, -5, 200);

    /// <summary>
    /// 70 metres in is pixel 35, which falls into region 4 on both axes. A patch of 3 covers
    /// regions 3 to 5.
    /// </summary>
    Vector3 player = corner + new Vector3(70, 0, 70);

    public TerrainColliderTests() : base(new AppOptions { Mode = AppMode.OffScreen, Width = 16, Height = 16 }) { }

    /// <summary>
    /// Kind 0 stays between 0.1 and 0.5 and the other is flat at 0.9. Times 40 that is 4 to 20
    /// metres against 36, so a height tells which map it came from.
    /// </summary>
    static float Height(float x, float z, int kind = 0) => kind == 0 ? 0.3f + 0.2f * MathF.Sin(x * 0.31f) * MathF.Cos(z * 0.17f) : 0.9f;

    static Texture2D Map(int kind = 0, TextureFormat format = TextureFormat.R16) {
        var map = new Texture2D(Side, Side, format, linear: true);
        for (int z = 0; z < Side; z++) for (int x = 0; x < Side; x++) map.SetPixel(x, z, new(Height(x, z, kind), 0, 0));
        map.Upload();
        return map;
    }

    ColliderBakeContext Context(int patch = 3) => new() {
        PositionOffset = corner, TerrainSize = new(128, 128), TerrainHeight = 40, PatchSize = patch, HeightMapWidth = Side, HeightMapHeight = Side,
        GridPixelSizeX = Region, GridPixelSizeZ = Region, ColliderLayerMask = 1 << 6, OnGetCenterPosition = () => player
    };

    static ComputeProgram Program() =>
        Asset.Parse<ComputeProgram>(File.ReadAllText(Path.Combine(Client.Stage.TerrainSelectionTests.Project(), "content/game/terrain/touch.glsl")))!;

    /// <summary>
    /// Starts at 100 and reaches down to -100, while the ground lies between -5 and 35. Null means
    /// that there is no collider on layer 6 at that place yet, or any more.
    /// </summary>
    static float? Ground(Vector3 place) => Physics.RayCast(new(place with { Y = 100 }, -Vector3.UnitY), out var hit, 200, 1 << 6) ? hit.Point.Y : null;

    static void Until(TerrainColliderManager manager, Func<bool> isSo) => Assert.True(App.RunUntil(() => {
        manager.Update();
        return isSo();
    }));

    /// <summary>Waits for the regions round the player, and looks at the heights of pixels there.</summary>
    void IsUnderfoot(TerrainColliderManager manager, int kind = 0) {
        // Seven by seven places, 4 metres apart, reach 12 metres to each side of the player. They
        // are rounded to whole pixels and then moved by 0.01, so that a ray doesn't fall exactly
        // on a corner or an edge of the mesh.
        var places = Enumerable.Range(0, 49).Select(i => new Vector3(
            MathF.Round(player.X / 2) * 2 + i % 7 * 4 - 12.01f,
            0,
            MathF.Round(player.Z / 2) * 2 + i / 7 * 4 - 12.01f)).ToList();
        Until(manager, () => places.TrueForAll(static p => Ground(p) != null));
        foreach (var place in places) {
            // Two metres make a pixel, so the formula is asked at the pixel below the ray. The
            // 0.01 beside it changes the height by far less than the 0.05 allowed.
            float height = Height((place.X - corner.X) / 2, (place.Z - corner.Z) / 2, kind);
            Assert.Equal(corner.Y + 40 * height, Ground(place)!.Value, 0.05f);
        }
    }

    /// <summary>Without a program the processor reads the map, whatever was asked for, and as finely as the map has it.</summary>
    [Theory]
    [InlineData(BakeMode.CPU, false, false)]
    [InlineData(BakeMode.GPU, false, true)]
    [InlineData(BakeMode.GPU, true, true)]
    public void The_ground_is_where_one_sees_it_and_follows(BakeMode mode, bool hasProgram, bool isLeftToTheCard) {
        var context = Context();
        if (hasProgram) context.ComputeShader = Program();
        var map = Map();
        if (isLeftToTheCard) map.DropPixels();
        using var manager = new TerrainColliderManager(context);
        manager.SetBakeMode(mode);
        manager.SetHeightMap(map);
        IsUnderfoot(manager);
        var before = player;
        // 40 metres are 20 pixels: the player goes from region 4 to region 1 and the window from 3
        // to 5 becomes 0 to 2. The old place must lose its collider.
        player += new Vector3(-40, 0, -40);
        IsUnderfoot(manager);
        Assert.Null(Ground(before));
        App.RunFrames(5);
        // Once the window is complete, an update with nothing to do must not allocate.
        Assert.Equal(0, LeastAllocated(manager.Update));
        // The using statement disposes of it a second time, so Dispose has to bear being called
        // twice.
        manager.Dispose();
        Assert.Null(Ground(player));
    }

    [Fact]
    public void Another_map_while_work_is_under_way_counts_for_all_that_follows() {
        using var manager = new TerrainColliderManager(Context());
        manager.SetHeightMap(Map());
        manager.Update();
        manager.SetHeightMap(Map(1));
        player += new Vector3(-40, 0, -40);             // to where nothing is done yet
        IsUnderfoot(manager, 1);
    }

    /// <summary>Also on the first five, whose masks could be the numbers of others.</summary>
    [Fact]
    public void The_ground_lies_on_the_layer_that_a_scene_names() {
        for (int layer = 0; layer < 32; layer++) Assert.Equal(layer, new StreamingTerrainColliderConfig { terrainLayerMask = 1 << layer }.Layer);
        // With two bits set the lowest one counts, and the error checked next is reported.
        Assert.Equal(1, new StreamingTerrainColliderConfig { terrainLayerMask = 0b110 }.Layer);
        Assert.Contains("needs one layer", TakeError());
    }

    [Fact]
    public void A_ground_without_heights_is_told_once() {
        // The layer is given as the number 6 here, not as the mask 1 << 6, and the rays at the end
        // must still find the ground on it.
        var context = Context();
        (context.ColliderLayerMask, context.ComputeShader) = (6, null);
        using var manager = new TerrainColliderManager(context);
        // Gives the size of a map but no heights, so the regions can be asked for and not baked.
        manager.SetTextureInfo(Side, Side);
        Until(manager, () => Errors.Count > 0);
        // Telling it at each update would leave a long row of errors after these.
        for (int i = 0; i < 60; i++) manager.Update();
        Assert.Contains("gives no mesh", TakeError());
        manager.SetHeightMap(Map());
        player += new Vector3(-40, 0, 0);
        IsUnderfoot(manager);
    }

    [Theory]
    [InlineData(3, 4, 4, "3 3, 3 4, 3 5, 4 3, 4 4, 4 5, 5 3, 5 4, 5 5")]
    [InlineData(4, 4, 4, "3 3, 3 4, 3 5, 4 3, 4 4, 4 5, 5 3, 5 4, 5 5")]
    [InlineData(3, -9, 0, "0 0, 0 1, 1 0, 1 1")]
    [InlineData(1, 99, 99, "8 8")]
    public void The_window_ends_with_the_ground(int patch, int column, int row, string expected) {
        // The place is the middle of a region, relative to the ground's corner. A place outside is
        // brought to the nearest region first: -9 becomes 0, whose window keeps only 0 and 1. A
        // patch of 4 gives the same window as 3.
        var (scroller, load, unload) = (new Scroller(patch, Context(patch)), new List<Region>(), new List<Region>());
        scroller.CalculateRegions(At(column, row), load, unload);
        Assert.Equal((expected, ""), (Text(load), Text(unload)));
        // The lists still hold the first result, so the call has to empty them even when nothing
        // changes.
        scroller.CalculateRegions(At(column, row), load, unload);
        Assert.Equal(("", ""), (Text(load), Text(unload)));

        static Vector3 At(int column, int row) => new((column + 0.5f) * Region / Side * 128, 0, (row + 0.5f) * Region / Side * 128);
    }

    static string Text(List<Region> regions) => string.Join(", ", regions.Select(static r => $"{r.indexLeft} {r.indexTop}"));

    /// <summary>Regions that were there go first, also those that stay in sight.</summary>
    [Fact]
    public void A_ground_that_is_cut_anew_comes_anew() {
        var context = Context();
        using var manager = new TerrainColliderManager(context);
        manager.SetHeightMap(Map());
        IsUnderfoot(manager);
        (context.GridPixelSizeX, context.GridPixelSizeZ) = (13, 13);
        // The manager reads the changed context in its next Update, and this single call must
        // already take the old colliders away.
        manager.Update();
        Assert.Null(Ground(player));
        IsUnderfoot(manager);
    }

    [Fact]
    public void Where_the_player_stands_comes_first() {
        var slots = new BakeSlotManager(4, 10);
        foreach (int slot in new[] { 7, 3, 9 }) slots.SetSlot(slot, new() { bakeState = MeshBakeState.Pending });
        foreach (int expected in new[] { 7, 3, 9 }) {
            // The slot asked for wins while it is pending. When 7 is baking the same question
            // gives 3 and then 9, and -1 when none is left.
            Assert.Equal(expected, slots.FindPendingSlot(7));
            slots.UpdateSlotState(expected, MeshBakeState.Baking);
        }
        // Slots that are baking still count as active; only ClearSlot takes one out.
        Assert.Equal((-1, 3), (slots.FindPendingSlot(7), slots.GetActiveSlotCount()));
        slots.ClearSlot(3);
        // Only the first GetActiveSlotCount() entries are read, and they are sorted because their
        // order doesn't matter here.
        Assert.Equal([7, 9], Enumerable.Range(0, slots.GetActiveSlotCount()).Select(i => slots.GetExternalIndex(slots.GetActiveSlotIndices()[i])).Order());
    }
}
