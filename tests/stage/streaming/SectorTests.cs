/*
 * Checks what members and sectors gather from the objects below them, and how neighbouring grounds
 * are joined. Renderers of a known size are hung below a member, which works out its children,
 * renderers and bounds when told to update. For sectors the tests also link terrains on both sides
 * and look sectors up by number and type.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Effects;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.Tests;

namespace Stage.Tests;

public sealed class SectorTests : EngineTest {
    /// <summary>
    /// The box reaches one metre from the part's centre in each direction, so the bounds expected
    /// below can be added up by hand.
    /// </summary>
    static T Part<T>(Component above, float x) where T : Renderer, new() {
        var part = new SceneObject("part", above.Transform).Add<T>();
        part.Transform.Position = new(x, 0, 0);
        part.LocalBounds = new(default, Vector3.One);
        return part;
    }

    [Fact]
    public void A_member_knows_what_stands_below_it() {
        var member = new SceneObject("member").Add<Member>();
        member.ForceUpdate(true);
        // With nothing below it, a member still has a tiny box and not an empty one.
        Assert.Equal(new Bounds(default, new(0.005f)), member.TotalBounds);
        var (left, right) = (Part<MeshRenderer>(member, 0), Part<MeshRenderer>(member, 10));
        member.UpdateChildren();
        // The member counts as one of its own children. Parts at 0 and 10 reach from -1 to 11,
        // which is centre 5 and extent 6.
        Assert.Equal((3, 2, new Bounds(new(5, 0, 0), new(6, 1, 1))), (member.children.Count, member.renderers.Count, member.RenderBounds));
        right.SceneObject.DestroyNow();
        left.Enabled = false;
        member.Frozen = true;                           // only sectors can
        member.UpdateChildren();
        // The destroyed part is gone from both lists. The disabled one is still a child but gives
        // no renderer and no bounds.
        Assert.Equal((2, 0, default), (member.children.Count, member.renderers.Count, member.RenderBounds));
        left.Enabled = true;                            // it counts again
        member.UpdateChildren();
        Assert.Equal(new Bounds(default, Vector3.One), member.RenderBounds);
    }

    [Fact]
    public void Particles_dont_make_a_sector_larger_and_grounds_part_on_both_sides() {
        Sector New(int id) { var sector = new SceneObject("sector").Add<Sector>(); sector.id = id; sector.SceneObject.Add<Terrain>(); return sector; }
        var (a, b, c) = (New(1), New(2), New(3));
        Part<ParticleRenderer>(a, 50);
        a.UpdateChildren();
        // The particles are listed as a renderer, yet the bounds stay empty.
        Assert.Equal((1, default), (a.renderers.Count, a.RenderBounds));
        (a.RightTerrain, b.LeftTerrain, b.RightTerrain) = (b, a, c);
        a.ConnectTerrainNeighbors();
        b.ConnectTerrainNeighbors();
        a.DisonnectTerrainNeighbors();
        var (first, second) = (Sector.GetTerrain(a)!, Sector.GetTerrain(b)!);
        // Parting a from b clears the link in both terrains, while b and c stay joined.
        Assert.Equal((null, null, Sector.GetTerrain(c)), (first.Right, second.Left, second.Right));
        // A number is found only together with its type, and these sectors are tiny by default.
        Assert.Equal((b, null), (Sector.GetSector(2, SectorType.tiny), Sector.GetSector(2, SectorType.far)));
    }
}
