/*
 * Builds walk maps from scenes of box, capsule and mesh colliders, and asks the game's navigation
 * about them. The sources are put down first, then Start or Build runs, and the map made from
 * yard.walk.json is asked for as "yarddata.bytes". The functions called without a class come from
 * TqSpace and share one loaded map, which is why Dispose clears it. Other tests look at the faults
 * that the builder tells for rules or scenes that don't work out.
 */
using System.Numerics;
using Client.Navigation;
using Client.Scripts;
using static Client.Navigation.TqSpace;

namespace Kit.Tests;

/// <summary>What the builder finds out about a scene, and what the running game makes of it.</summary>
public sealed class WalkMapTests : ResourceTest {
    // A yard behind a wall with a gate, a deck over it that steps lead to, a barrel, and a pit that nobody gets out of.
    const string Yard = """
        { "objects": [
          { "position": [0, -0.5, 0], "scale": [24, 1, 24], "components": [ { "type": "BoxCollider" } ] },
          { "name": "Wall", "position": [-2, 1, 0], "scale": [14, 2.4, 0.1], "components": [ { "type": "BoxCollider" } ] },
          { "name": "Deck", "position": [-3, 3, 6], "components": [ { "type": "BoxCollider", "size": [6, 0.2, 6] } ] },
          { "name": "Steps", "position": [3, -0.15, 6],
            "children": [ { "position": [0, 1.5, 0], "rotation": [0, 0, -26.6], "components": [ { "type": "BoxCollider", "size": [7.6, 0.2, 3] } ] } ] },
          { "name": "Barrel", "position": [2, 0.5, -6], "components": [ { "type": "CapsuleCollider", "radius": 0.6, "height": 1 } ] },
          { "name": "Ghost", "position": [-6, 1, -6], "layer": "Role", "components": [ { "type": "BoxCollider", "size": [3, 3, 3] } ] },
          { "name": "Stage", "position": [-6, 1, -6], "components": [ { "type": "BoxCollider", "size": [3, 3, 3] } ] }
        ] }
        """;
    /// <summary>
    /// "from" and "to" are the corners of the map in x and z, and "reach" names places that must be
    /// reachable on foot.
    /// </summary>
    const string Rules = """{ "scenes": ["yard.scene.json"], "from": [-12, -12], "to": [12, 12], "reach": { "Deck": [-3, 6] } }""";

    /// <summary>
    /// Receives the found way: slot 1 has the number of points, and from slot 2 on each point takes
    /// four slots, beginning with x, height and z in hundredths of a metre.
    /// </summary>
    readonly int[] path = new int[200];

    public WalkMapTests() => Client.Base.SceneLayers.Register();

    /// <summary>
    /// The loaded map is static and would otherwise still be there for the next test.
    /// </summary>
    public override void Dispose() {
        ClearData();
        base.Dispose();
    }

    /// <summary>
    /// Stands in for an array of the scripts, by writing straight into the test's own slots.
    /// </summary>
    sealed class Numbers(int[] slots) : LuaArrAccess {
        public override void SetInt(int index, int value) => slots[index] = value;
    }

    void Begin() {
        Put("yard.scene.json", Yard);
        Put("game/places/yard.walk.json", Rules);
        Start();
        // The path finder writes its result through this access, so it has to be set before a way
        // is asked for.
        SetSharedPathDataAccess(new Numbers(path));
    }

    [Fact]
    public void A_scene_can_be_walked_in_as_it_stands() {
        Begin();
        InitMap("yarddata.bytes");
        Assert.Equal(new Vector2(24, 24), GetMapSize());
        Assert.Equal(3.1f, GetHighestWalkHeight(-3, 6), 0.06f);
        // Ground and deck lie above each other at this spot; the height of 0.3 that is asked from
        // picks the lower one.
        Assert.Equal(0, GetNearlyWalkHeight(new(-3, 0.3f, 6), false), 0.06f);                  // under the deck
        Assert.True(IsWalkable(-6.5f, -6.5f));          // neither people nor the stage are in the way
        // The first place is the middle of the barrel. The second is 0.05 beside the face of the
        // wall, too near for a body to stand.
        Assert.False(IsWalkable(2, -6) || IsWalkable(-2.5f, 0.1f));

        GenericFindPathWithShareArr(new(-6, 0, -6), new(-3, 3.1f, 6), 0.1f);
        // The last of n points begins at slot 4n - 2: with two points x is in slot 6, the height
        // in 7 and z in 8. The goal (-3, 6) is written as -300 and 600.
        Assert.Equal((-300, 600), (path[4 * path[1] - 2], path[4 * path[1]]));
        Assert.InRange(path[4 * path[1] - 1], 300, 320);
        // Both goals have the same x and z, 12.4 metres from the start in a straight line. The
        // height tells the deck from the ground below it, and the way up by the steps is the
        // longer one.
        Assert.InRange(EstimateWalkablePathLength(new(-6, 0, -6), new(-3, 3.1f, 6)), 24, 40);
        Assert.InRange(EstimateWalkablePathLength(new(-6, 0, -6), new(-3, 0, 6)), 14, 30);
        Assert.Empty(Complaints);
    }

    /// <summary>Thinner than the points are apart at which a scene is looked at.</summary>
    [Theory]
    [InlineData(0)]
    [InlineData(17)]
    [InlineData(45)]
    public void A_way_goes_round_the_rail_of_a_fence(int turn) {
        // The rail is 0.06 thick and 12 long, and hangs between the heights 0.83 and 0.97, so a
        // look at the ground alone would miss it.
        Put("rail.mesh.json", """{ "shapes": [ { "shape": "Box", "size": [0.06, 0.14, 12], "position": [0, 0.9, 0] } ] }""");
        Put("yard.scene.json", $$"""
            { "objects": [
              { "position": [0, -0.5, 0], "scale": [24, 1, 24], "components": [ { "type": "BoxCollider" } ] },
              { "position": [0.1, 0, 0.1], "rotation": [0, {{turn}}, 0], "components": [ { "type": "MeshCollider", "mesh": "rail.mesh.json" } ] }
            ] }
            """);
        Put("game/places/yard.walk.json", """{ "scenes": ["yard.scene.json"], "from": [-12, -12], "to": [12, 12] }""");
        Start();
        InitMap("yarddata.bytes");
        // A point 3 metres from the middle, square to the rail: the x axis turned about the
        // upright axis by the same angle as the rail.
        var side = new Vector3(MathF.Cos(turn * MathF.PI / 180), 0, -MathF.Sin(turn * MathF.PI / 180)) * 3;
        // Straight through would be 6 metres. Round an end, 6 metres from the middle, it is about
        // 2 × √(3² + 6²) = 13.4, so anything under 12 has passed through the rail.
        Assert.InRange(EstimateWalkablePathLength(side, -side), 12, 24);
        Assert.Empty(Complaints);
    }

    [Fact]
    public void A_map_may_be_read_ahead() {
        Begin();
        PrepareMap("yarddata.bytes");
        Assert.True(CheckMapWalkable("yarddata.bytes", -3, 6));         // others may read it meanwhile
        InitMap("yarddata.bytes");
        Assert.Equal(3.1f, GetHighestWalkHeight(-3, 6), 0.06f);
        // What was prepared last is not what InitMap asks for next, so the map must go by the name
        // and not by whatever was read ahead.
        PrepareMap("nowheredata.bytes");
        InitMap("yarddata.bytes");                      // another one is wanted now
        Assert.Equal(3.1f, GetHighestWalkHeight(-3, 6), 0.06f);
        Assert.Empty(Complaints);
        PrepareMap("yarddata.bytes");
        ClearData();
        // Clearing right after a map was prepared must drop that one too, so that it does not turn
        // up later.
        Assert.False(IsWalkable(-6.5f, -6.5f));
    }

    [Fact]
    public void Other_scenes_are_asked_without_being_loaded() {
        Begin();
        Assert.True(CheckMapWalkable("yarddata.bytes", -3, 6));
        // The second place lies far outside the map, which has to count as not walkable instead of
        // failing.
        Assert.False(CheckMapWalkable("yarddata.bytes", 2, -6) || CheckMapWalkable("yarddata.bytes", 300, -6));
        Assert.True(SearchMapWalkable("yarddata.bytes", 40, 6, out float x, out float y, out float z));
        // The search starts at x = 40, beyond the edge at 12, and comes back to a place inside
        // that edge with z unchanged.
        Assert.Equal((11, 0, 6), (x, MathF.Round(y), z));
        // A place that can be walked on is its own answer, at the height of the deck and not of
        // the ground under it.
        Assert.True(SearchMapWalkable("yarddata.bytes", -3, 6, out _, out y, out _));
        Assert.Equal(3.1f, y, 0.06f);
        Assert.Empty(Complaints);
        // A map that does not exist answers no, both when it is asked from outside and after
        // InitMap has been called for it.
        Assert.False(CheckMapWalkable("nowheredata.bytes", 1, 1));
        InitMap("nowheredata.bytes");
        Assert.False(IsWalkable(1, 1));
    }

    [Fact]
    public void The_path_finder_s_map_is_shared_when_it_is_that_of_the_scene() {
        Begin();
        Assert.True(LoadSpace("yarddata.bytes"));
        Assert.Equal(3.1f, GetHighestWalkHeight(-3, 6), 0.06f);
        // With another map named here LoadSpace must refuse, and the refusal must not unload what
        // is there.
        LoadedMaps.GridName = "other_dynamicmapdata.bytes";
        Assert.False(LoadSpace("yarddata.bytes"));
        Assert.Equal(3.1f, GetHighestWalkHeight(-3, 6), 0.06f);         // the one before stays
        // Taken back so that the name does not reach into later tests.
        LoadedMaps.GridName = null;
    }

    /// <summary>
    /// Each case swaps one piece of the good rules. Moon lies at x = 40, outside a map that ends at
    /// 12, and -13 puts "to" below the -12 of "from".
    /// </summary>
    [Theory]
    [InlineData("\"Deck\": [-3, 6]", "\"Moon\": [40, 0]", "\"Moon\" can't be reached on foot")]
    [InlineData("yard.scene", "yarn.scene", "there is no file \"yarn.scene.json\"")]
    [InlineData("[12, 12]", "[-13, 12]", "expected \"from\" lower than \"to\"")]
    public void What_is_wrong_is_told(string right, string wrong, string fault) {
        Put("yard.scene.json", Yard);
        Put("game/places/yard.walk.json", Rules.Replace(right, wrong));
        Assert.StartsWith(fault, Assert.Single(Build()).Text);
    }

    /// <summary>Two long terraces, the upper one too high for a step, and a ramp at their far end.</summary>
    [Theory]
    [InlineData(140, true)]
    [InlineData(20, false)]
    public void A_long_way_round_a_ledge_is_told(int length, bool isTold) {
        // The tops lie at 0 and 0.7, side by side along z = 4. The third box joins both at the far
        // end with its top at 0.35, which splits the climb into two steps of 0.35. At 140 metres
        // the detour is long enough to be told, at 20 it is not.
        Put("yard.scene.json", $$"""
            { "objects": [
              { "position": [{{length / 2}}, -0.5, 2], "components": [ { "type": "BoxCollider", "size": [{{length}}, 1, 4] } ] },
              { "position": [{{length / 2}}, 0.2, 6], "components": [ { "type": "BoxCollider", "size": [{{length}}, 1, 4] } ] },
              { "position": [{{length + 4}}, -0.15, 4], "components": [ { "type": "BoxCollider", "size": [8, 1, 8] } ] }
            ] }
            """);
        Put("game/places/yard.walk.json", $$"""{ "scenes": ["yard.scene.json"], "from": [0, 0], "to": [{{length + 8}}, 8] }""");
        var faults = Build();
        Assert.Equal(isTold, faults.Exists(static f => f.Text.EndsWith("only a ledge lies between them", StringComparison.Ordinal)));
        // The short terraces must bring no fault of any kind; the long ones may have others beside
        // the one about the ledge.
        Assert.True(isTold || faults.Count == 0);
    }
}
