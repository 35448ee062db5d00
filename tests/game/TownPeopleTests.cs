using System.Numerics;
using Bay;
using Kestrix.GameHost;

namespace Client.Tests;

/// <summary>The town's people on their errands.</summary>
public sealed class TownPeopleTests {
    [Fact]
    public void Who_is_on_the_way_looks_for_another_when_something_changes() {
        int changes = 0;
        var from = new List<Vector3>();
        var ways = new Ways((place, goal) => {
            from.Add(place);
            return changes == 0 ? [place, goal] : null;
        }, () => changes);
        using var world = LocalWorld.Start(Town.Of("sailor 0 1 10 0 0 | 50 0 0", ways));
        for (int i = 0; i < 5000 && from.Count == 0; i++) world.Update(0.1f);
        for (int i = 0; i < 50; i++) world.Update(0.1f);
        Assert.Single(from);                            // as long as nothing changes, one is enough
        changes++;
        for (int i = 0; i < 10; i++) world.Update(0.1f);
        Assert.Equal(2, from.Count);
        Assert.InRange(from[1].X, 11, 49);               // from where it was just then; now it stays there
    }
}
