/*
 * Checks single ray casts against each kind of shape, with distances worked out from sizes and
 * positions. Colliders are moved, put on another layer or switched off between casts without
 * running a frame, so the queries themselves must see the newest state. A scaled sphere mesh then
 * shows that surfaces count from the front only and have no gaps between their triangles.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;

namespace Engine.Tests;

public sealed class RayTests : CollisionTest {
    [Fact]
    public void Each_shape_is_met_where_it_is() {
        // Doubling z brings the front of the box to 9, and radius 2 brings that of the sphere to
        // 8; the 0.1 by which rays pass above the centre shifts this by less than the tolerance.
        Thing<BoxCollider>(new(0, 0, 10)).Transform.LocalScale = new(1, 1, 2);
        Thing<SphereCollider>(new(10, 0, 10), s => s.Radius = 2);
        Thing<CapsuleCollider>(new(20, 0, 10));
        Thing<MeshCollider>(new(30, 0, 10), m => m.Mesh = Asset.BuiltIn<Mesh>("Cube"));
        foreach (var (x, distance) in (ReadOnlySpan<(float, float)>)[(0, 9), (10, 8), (20, 9.5f), (30, 9.5f)]) {
            Assert.True(Physics.RayCast(new(new(x, 0.1f, 0), new(0, 0, 3)), out var hit), $"nothing at {x}");
            Assert.Equal(distance, hit.Distance, 0.01f);
            Assert.Equal(-1, hit.Normal.Z, 0.01f);
            // A miss must also clear the hit that the cast before it filled.
            Assert.False(Physics.RayCast(new(new(x, 0.1f, 0), Vector3.UnitZ), out hit, distance - 0.1f));
            Assert.Null(hit.Collider);
        }
        // The caps of a capsule are round, and its ends are met from above.
        Assert.True(Physics.RayCast(new(new(20, 5, 10), -Vector3.UnitY), out var top));
        // From y = 5 down to the tip at y = 1, since a capsule is 2 high in all.
        Assert.Equal(4, top.Distance, 0.01f);
    }

    [Fact]
    public void Queries_see_what_has_just_moved_and_leave_solids_that_they_start_in() {
        var box = Thing<BoxCollider>(new(0, 0, 10));
        var ray = new Ray(default, Vector3.UnitZ);
        box.Transform.Position = new(0, 0, 4);
        Assert.True(Physics.RayCast(ray, out var hit));
        Assert.Equal(3.5f, hit.Distance, 0.001f);
        // Now the ray starts in the middle of the box, and a solid is not met from inside.
        box.Transform.Position = default;
        Assert.False(Physics.RayCast(ray, out _));
        box.Transform.Position = new(0, 0, 4);
        // Layer 2 is left out unless asked for; -1 has all bits set and so takes in each layer.
        box.SceneObject.Layer = 2;
        Assert.False(Physics.RayCast(ray, out _));
        Assert.True(Physics.RayCast(ray, out _, layers: -1));
        box.Enabled = false;
        Assert.False(Physics.RayCast(ray, out _, layers: -1));
    }

    [Fact]
    public void A_surface_is_met_from_its_front_by_every_ray_that_crosses_it() {
        var ground = Thing<MeshCollider>(default, m => m.Mesh = Asset.BuiltIn<Mesh>("Sphere"));
        ground.Transform.LocalScale = new(10);
        var random = new RandomSource(3);
        for (int i = 0; i < 500; i++) {
            var way = new Vector3(random.Range(-1f, 1f), random.Range(-1f, 1f), random.Range(-1f, 1f)).Normalized();
            Assert.True(Physics.RayCast(new(way * 20, -way), out var hit));
            Assert.Equal(5, hit.Point.Length(), 0.1f);
            Assert.True(Vector3.Dot(hit.Normal, way) > 0.95f);
            // From the centre the ray meets only the backs of the triangles, so it leaves the
            // sphere unseen.
            Assert.False(Physics.RayCast(new(default, way), out _));
        }
        Assert.Equal(0, LeastAllocated(() => { for (int i = 0; i < 100; i++) Physics.RayCast(new(new(0, 20, 0), -Vector3.UnitY), out _); }));
    }
}
