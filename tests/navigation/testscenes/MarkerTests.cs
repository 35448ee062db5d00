/*
 * Copies a scene object that carries a way point and an outline, and checks that its copy keeps
 * the id, the neighbour and the points.
 */
using System.Numerics;
using Client.Navigation;
using Engine.Scenes;
using ModelGridDataTool;

namespace Navigation.Tests;

/// <summary>What makers of maps put into scenes by hand.</summary>
public sealed class MarkerTests : NavigationTest {
    [Fact]
    public void Marks_are_whole_in_each_copy() {
        var mark = new SceneObject("mark");
        var (next, point, outline) = (new SceneObject("next"), mark.Add<DebugWayPoint>(), mark.Add<PolygonColliderData>());
        (point.Id, point.NeighborGoList) = (7, [next]);
        outline.SavePoints([new(1, 2, 3), new(4, 5, 6)]);
        var copy = mark.Copy();
        // Emptying the source after the copy shows that they share no points: two must remain
        // there, none here.
        outline.SavePoints([]);
        Assert.Equal((7, next), (copy.Get<DebugWayPoint>()!.Id, copy.Get<DebugWayPoint>()!.NeighborGoList[0]));
        Assert.Equal([new Vector3(1, 2, 3), new(4, 5, 6)], copy.Get<PolygonColliderData>()!.LoadPoints());
        Assert.Equal((2, 0), (copy.Get<PolygonColliderData>()!.GetPointCount(), outline.GetPointCount()));
    }
}
