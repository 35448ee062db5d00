/*
 * Builds a small grid's mesh with and without its lines, and checks vertices, indices and ray hits
 * while a cell is coloured, coloured again and reset.
 */
using System.Numerics;
using Engine.Collisions;
using Engine.Maths;
using Engine.Scenes;
using SceneEditor.Scene;

namespace Navigation.Tests;

public sealed class SceneGridTests : NavigationTest {
    [Fact]
    public void Squares_and_lines_lie_where_the_cells_are() {
        var grid = new SceneObject("Grid").Add<SceneGrid>();
        grid.SetParams(default, 3, 2, 1);
        grid.ComputeMesh(true);
        // 3 by 2 cells need 4 + 3 lines, and two ends for each make 14 vertices.
        Assert.Equal((14, 1), (grid.Shown!.VertexCount, grid.Shown.PartCount));         // only lines

        grid.SetGridInfo(2, 1, 9, Colour.White, 3);
        grid.SetGridInfo(2, 1, 5, Colour.White);        // in place of that one
        grid.ComputeMesh(true);
        // The square is drawn in by 0.0125 from each edge of its cell, at the height that was
        // given last.
        Assert.Equal([new(2.0125f, 5, 1.0125f), new(2.0125f, 5, 1.9875f), new(2.9875f, 5, 1.9875f), new(2.9875f, 5, 1.0125f)], grid.Shown.Positions[..4]);
        Assert.Equal([0, 1, 2, 2, 3, 0], grid.Shown.Indices);
        // 4 corners come before the 14 line ends, and the lines are part 1.
        Assert.Equal((18, 14), (grid.Shown.VertexCount, grid.Shown.IndexCount(1)));
        Assert.True(Physics.RayCast(new(new(2.5f, 9, 1.5f), -Vector3.UnitY), out var hit));
        Assert.Equal(5, hit.Point.Y, 0.001f);

        grid.ResetGridInfo(2, 1);
        grid.ComputeMesh(false);
        Assert.Equal(0, grid.Shown.VertexCount);
        Assert.False(Physics.RayCast(new(new(2.5f, 9, 1.5f), -Vector3.UnitY), out _));
    }
}
