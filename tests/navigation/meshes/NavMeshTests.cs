/*
 * Asks the navigation mesh for ways and places, first without a mesh, then with one flat square,
 * and last with its object switched off. Ways are written into a script array, with the number of
 * corners in slot 1 and x, y and z of each after it.
 */
using System.Numerics;
using Client.Navigation;
using Engine.Graphics;
using Engine.Scenes;

namespace Navigation.Tests;

/// <summary>Ways over a navigation mesh, into an array of the scripts.</summary>
public sealed class NavMeshTests : NavigationTest {
    [Fact]
    public void It_answers_while_there_is_a_mesh() {
        var corners = new Numbers(40);
        PF_NavMesh.SetLuaHostArr(corners);
        // A stale count shows that a failed search, which returns 2, also sets the count to 0.
        corners.Slots[1] = 7;
        Assert.Equal((2, 0), (PF_NavMesh.CalculatePath(default, Vector3.UnitX, -1), corners.Slots[1]));
        var surface = new SceneObject("ground").Add<PF_NavMeshSurface>();
        surface.Mesh = new() { Positions = [new(0, 2, 0), new(0, 2, 9), new(9, 2, 0), new(9, 2, 9)], Indices = [0, 1, 2, 2, 1, 3] };
        Assert.Equal(0, PF_NavMesh.CalculatePath(new(1, 2, 1), new(8, 2, 8), -1));
        Assert.Equal([2, 1, 2, 1, 8, 2, 8], corners.Slots[1..8]);
        // The point lies 30 beyond the edge, so the nearest place is on the rim at x 9.
        Assert.True(PF_NavMesh.GetNearestValidPos(new(39, 2, 4), -1, out float x, out float y, out float z, out _));
        Assert.Equal((9, 2, 4), (x, y, z));
        foreach (float tolerance in (float[])[0.25f, 1e-9f]) Assert.True(PF_NavMesh.IsWalkablePos2D(4, 4, 0, 3, -1, out y, tolerance) && y == 2);
        // The surface at height 2 lies within 0 to 3, but not within 0 to 0 or 0 to -1.
        Assert.False(PF_NavMesh.IsWalkablePos2D(4, 4, 0, 0, -1, out _, 0.25f) || PF_NavMesh.IsWalkablePos2D(4, 4, 0, -1, -1, out _, 0.25f));
        surface.SceneObject.Active = false;
        Assert.False(PF_NavMesh.enabled || PF_NavMesh.IsPointValid(new(4, 2, 4), -1, 1, out _));
    }
}
