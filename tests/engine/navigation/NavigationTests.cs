/*
 * Checks path finding on navigation surfaces, first on flat maps drawn as text and then on a mesh
 * built from boxes in the scene. Surface turns a drawing into an enabled surface, and Path turns a
 * search into one short string, so that a test can compare status and corners at once. The
 * searches are static and look at the surfaces that are enabled at that moment, so surfaces made
 * earlier in a test still take part in later searches. The last test runs the same scene twice,
 * the second time moved, turned and mirrored.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Graphics;
using Engine.Navigation;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class NavigationTests : EngineTest {
    // Squares of 1 m; a digit is the area, anything else a gap. The first line lies farthest away.
    static NavigationSurface Surface(Vector3 place, params string[] map) {
        // The digit of a square picks the list of indices, and that list becomes the submesh of
        // the same number, which is how the surface learns the area.
        var positions = new List<Vector3>();
        var parts = new List<int>[10];
        for (int row = 0; row < map.Length; row++)
            for (int x = 0; x < map[row].Length; x++) {
                if (!char.IsDigit(map[row][x])) continue;
                // Rows count downwards but z grows away from the viewer, so the last line of the
                // map lies at z = 0. Neighbours share no vertices, so the surface has to join them
                // by position.
                int z = map.Length - 1 - row, first = positions.Count;          // corners of its own, as where a texture ends
                positions.AddRange([new(x, 0, z), new(x, 0, z + 1), new(x + 1, 0, z), new(x + 1, 0, z + 1)]);
                (parts[map[row][x] - '0'] ??= []).AddRange([first, first + 1, first + 2, first + 2, first + 1, first + 3]);
            }
        var mesh = new Mesh { Positions = [.. positions] };
        for (int i = 0; i < parts.Length; i++) if (parts[i] != null) mesh.SetIndices(parts[i].ToArray(), i);
        var surface = new SceneObject("surface").Add<NavigationSurface>();
        surface.Transform.Position = place;
        surface.Mesh = mesh;
        return surface;
    }

    static string Path(Vector3 from, Vector3 to, int areas = -1) {
        // The list starts with one stray corner, so a search that did not empty it would show in
        // the string, even when nothing is found.
        var corners = new List<Vector3> { default };
        var status = NavigationSurface.FindPath(from, to, corners, areas);
        return $"{status}: {string.Join(" ", corners.Select(c => FormattableString.Invariant($"{c.X:0.##},{c.Z:0.##}")))}";
    }

    [Fact]
    public void Paths_go_tightly_round_corners() {
        Surface(default,
            "0000000",
            "0     0",
            "0 000 0",
            "0 0 0 0",
            "000 000");
        // The way leads along the lowest row and up the column at x = 2, so the one bend is the
        // inner corner at 2,1.
        Assert.Equal("Complete: 0.5,0.5 2,1 2.5,2.5", Path(new(0.5f, 0, 0.5f), new(2.5f, 0, 2.5f)));
        Assert.Equal("Complete: 0.5,0.5 2,1 3,2 4,2 5,1 6.5,0.5", Path(new(0.5f, 0, 0.5f), new(6.5f, 0, 0.5f)));
        // The ends lie 1 m above and below the surface and are brought onto it.
        Assert.Equal("Complete: 0.5,4.5 6.5,4.5", Path(new(0.5f, 1, 4.5f), new(6.5f, -1, 4.5f)));
        Assert.Equal("Complete: 0.2,0.2 0.8,0.2", Path(new(0.2f, 0, 0.2f), new(0.8f, 0, 0.2f)));
        // Both ends come onto the surface, if they are near it.
        Assert.Equal("Complete: 0,4.5 1,4.5", Path(new(-3, 0, 4.5f), new(1, 0, 4.5f)));
        // At 3 m the start was still taken to the edge; at 6 m it is too far away and there is no
        // path at all.
        Assert.Equal("None: ", Path(new(-6, 0, 4.5f), new(1, 0, 4.5f)));
    }

    [Fact]
    public void Areas_and_gaps_end_a_path_where_it_is_nearest() {
        Surface(default, "0001100 00");
        Assert.Equal("Complete: 0.5,0.5 6.5,0.5", Path(new(0.5f, 0, 0.5f), new(6.5f, 0, 0.5f)));
        // The areas are a mask of bits, so 1 allows area 0 alone, and the path stops at x = 3
        // where area 1 begins.
        Assert.Equal("Partial: 0.5,0.5 3,0.5", Path(new(0.5f, 0, 0.5f), new(6.5f, 0, 0.5f), areas: 1));
        Assert.Equal("Partial: 0.5,0.5 7,0.5", Path(new(0.5f, 0, 0.5f), new(9.5f, 0, 0.5f)));
        Surface(new(12, 0, 0), "00");
        // The goal lies on the second surface, from x = 12 to 14. No path leads across the gap, so
        // it ends at the edge of the first one, at x = 10.
        Assert.Equal("Partial: 8.5,0.5 10,0.5", Path(new(8.5f, 0, 0.5f), new(13.5f, 0, 0.5f)));
    }

    /// <summary>
    /// Notes how many surfaces are listed right after the base class has entered or removed this
    /// one.
    /// </summary>
    sealed class Counting : NavigationSurface {
        public readonly List<int> Counts = [];
        protected override void OnEnabled() { base.OnEnabled(); Counts.Add(All.Count); }
        protected override void OnDisabled() { base.OnDisabled(); Counts.Add(All.Count); }
    }

    [Fact]
    public void The_nearest_place_counts_while_its_surface_is_enabled() {
        // With no surface in the scene even a reach of 1000 m finds nothing.
        Assert.False(NavigationSurface.Nearest(default, 1000, out _, out int area));
        var surface = Surface(new(0, 2, 0), "0013");
        Assert.True(NavigationSurface.Nearest(new(3.5f, 5, 0.5f), 3.01f, out var place, out area));
        // The area comes back as a bit and not as a number: area 3 gives 8.
        Assert.Equal((new Vector3(3.5f, 2, 0.5f), 1 << 3), (place, area));
        Assert.True(NavigationSurface.Nearest(new(3.5f, 5, 0.5f), 10, out place, out area, areas: 1 << 1));
        // Area 1 covers x from 2 to 3, so its nearest point is on the border at x = 3, although
        // area 3 lies right below.
        Assert.Equal((new Vector3(3, 2, 0.5f), 1 << 1), (place, area));
        Assert.False(NavigationSurface.Nearest(new(3.5f, 5, 0.5f), 2.9f, out _, out _));
        surface.Transform.Position = new(0, 4, 0);
        // The surface rose by 2 m and is now 1 m away. Nothing was built again, so the search must
        // follow the transform.
        Assert.True(NavigationSurface.Nearest(new(3.5f, 5, 0.5f), 2.9f, out place, out _));
        Assert.Equal(4, place.Y);

        var counting = new SceneObject("counting").Add<Counting>();
        surface.Enabled = false;
        counting.Enabled = false;
        // Two were listed when this one came. The other was disabled before it, so none is left
        // when it goes.
        Assert.Equal([2, 0], counting.Counts);
        Assert.Equal("None: ", Path(default, Vector3.UnitX));
    }

    [Theory]
    [InlineData(0, 0, 1)]
    [InlineData(30, 90, -1)]                                                    // elsewhere, turned, and mirrored
    public void A_mesh_is_made_of_what_stands_there(float x, float turn, float width) {
        var place = new SceneObject("place") { Transform = { Position = new(x, 0, 0), EulerAngles = new(0, turn, 0), LocalScale = new(width, 1, 1) } };
        // The top of the floor is at y = 0, and the heights below count from there.
        Box(new(0, -0.5f, 0), new(20, 1, 20));
        Box(new(-2, 2, 0), new(16, 4, 1));                                      // a wall that leaves a gap at its right end
        // Each box stands on the floor and is 0.3 m higher than the one before. The tenth reaches
        // 3 m, level with the top of the roof that begins where it ends, at x = -4.25.
        for (int i = 0; i < 10; i++) Box(new(-9 + i * 0.5f, 0.15f * (i + 1), -8), new(0.5f, 0.3f * (i + 1), 2));       // stairs
        Box(new(-2.25f, 2.9f, -8), new(4, 0.2f, 4));                            // to a roof, under which one can stand
        Box(new(7, 1.2f, -7), new(4, 0.2f, 4));                                 // a table, under which nobody can, nor get onto it
        // It is not a child of the place, so it must be left out of the mesh.
        new SceneObject("elsewhere") { Transform = { Position = new(0, 1, 5) } }.Add<MeshRenderer>().Mesh = Asset.BuiltIn<Mesh>("Cube");
        var surface = place.Add<NavigationSurface>();
        (surface.Agent, surface.TakesOnlyChildren) = (1, true);
        surface.Build();

        var way = new List<Vector3>();
        // Goals and corners are given in the space of the place, so the same numbers hold for both
        // rows of data, mirrored or not.
        PathStatus Find(Vector3 to) {
            var found = NavigationSurface.FindPath(place.Transform.ToWorld(new(-8, 0, 5)), place.Transform.ToWorld(to), way);
            for (int i = 0; i < way.Count; i++) way[i] = place.Transform.ToLocal(way[i]);
            return found;
        }
        Assert.Equal(PathStatus.Complete, Find(new(-8, 0, -3)));
        Assert.Contains(way, p => p.X is > 6.2f and < 7);                       // as near to the wall as a figure is wide
        // The roof and the floor below it have the same x and z; only the height of the goal tells
        // them apart.
        Assert.Equal(PathStatus.Complete, Find(new(-1, 3, -8)));
        Assert.Equal(3, way[^1].Y, 0.1f);
        Assert.Equal(PathStatus.Complete, Find(new(-1, 0, -8)));
        Assert.Equal(0, way[^1].Y, 0.1f);
        Assert.Equal(PathStatus.Partial, Find(new(7, 1.3f, -7)));
        Assert.False(NavigationSurface.Nearest(place.Transform.ToWorld(new(7, 0, -7)), 1.5f, out _, out _) && way[^1].Y > 1);
        // The point is in the middle of the wall, 0.5 m from either face. Nothing within 0.6 m
        // means that the mesh keeps more than 0.1 m away from the wall.
        Assert.False(NavigationSurface.Nearest(place.Transform.ToWorld(new(-2, 0, 0)), 0.6f, out _, out _));

        void Box(Vector3 centre, Vector3 size) {
            var box = new SceneObject("box");
            // The parent comes first, and without keeping the world position, so that the values
            // set next are local to the place.
            box.Transform.SetParent(place.Transform, false);
            (box.Transform.LocalPosition, box.Transform.LocalScale) = (centre, size);
            box.Add<MeshRenderer>().Mesh = Asset.BuiltIn<Mesh>("Cube");
        }
    }
}
