/*
 * Checks ray casts, sweeps and overlaps against colliders whose right answers follow from simple
 * sizes or from a slow look at each collider. The tests place objects with the helpers of the base
 * class and query them straight away, mostly with no simulation step in between. Two of them make
 * random changes and compare the answers with a plain list that is kept beside the world. The rest
 * cover triggers, layers, limits, memory use, broken rays and the moment at which a collider takes
 * over its mesh.
 */
using System.Numerics;
using Engine.Assets;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class QueryTests : CollisionTest {
    [Fact]
    public void Probes_stop_where_they_touch() {
        // All four shapes have their front at z = 9.5 when their sizes are left alone, so one
        // expected distance serves for the whole row.
        Thing<BoxCollider>(new(0, 0, 10));
        Thing<SphereCollider>(new(10, 0, 10));
        Thing<CapsuleCollider>(new(20, 0, 10));
        Thing<MeshCollider>(new(30, 0, 10), m => m.Mesh = Asset.BuiltIn<Mesh>("Cube"));
        // Sizes of a probe are half sizes. After a quarter turn about y the thin side of 0.1 lies
        // along z, so this one travels 9.5 - 0.1 = 9.4.
        var turned = Probe.Box(new(0.1f, 0.5f, 0.5f), Quaternion.Euler(0, 90, 0));
        for (int x = 0; x <= 30; x += 10) {
            ReadOnlySpan<(Probe, float)> probes = [(Probe.Sphere(0.25f), 0.25f), (Probe.Box(new(0.5f, 0.5f, 0.25f)), 0.25f), (turned, 0.1f)];
            foreach (var (probe, reach) in probes) {
                // The direction is two units long, but distances count in world units: a sphere of
                // 0.25 stops after 9.25, not after half of that.
                var hit = Assert.Single(Physics.SweepAll(probe, new(new(x, 0, 0), new(0, 0, 2)), 50));
                Assert.Equal(9.5f - reach, hit.Distance, 0.01f);
                Assert.Equal(9.5f, hit.Point.Z, 0.01f);
                Assert.True(hit.Normal.Z < -0.99f, $"{hit.Normal} at {x}");
                // The limit ends 0.1 before the touch, so even a near miss must stay out of the
                // result.
                Assert.Empty(Physics.SweepAll(probe, new(new(x, 0, 0), Vector3.UnitZ), 9.4f - reach));
            }
            // From z = 9.4 the sphere already reaches 9.65, beyond the front at 9.5. Such a sweep
            // still reports the collider, at distance 0 and with the reverse of its direction as
            // the normal.
            var inside = Assert.Single(Physics.SweepAll(Probe.Sphere(0.25f), new(new(x, 0, 9.4f), Vector3.UnitZ)));
            Assert.Equal((0, -Vector3.UnitZ), (inside.Distance, inside.Normal));
        }
    }

    [Fact]
    public void Overlaps_are_found_also_from_inside_solids() {
        // Three colliders share one centre: a box reaching to 2, a small trigger, and a cube mesh
        // scaled to reach 1.5. A mesh is only a surface, so a tiny probe at the centre finds the
        // first two but not the shell around it.
        var box = Thing<BoxCollider>(default, b => b.Size = new(4));
        var trigger = Thing<SphereCollider>(default, s => s.IsTrigger = true);
        var shell = Thing<MeshCollider>(default, m => m.Mesh = Asset.BuiltIn<Mesh>("Cube"));
        shell.Transform.LocalScale = new(3);
        Assert.Equal([box, trigger], Physics.Overlap(Probe.Sphere(0.01f), default).OrderBy(c => c.Id));
        Assert.Equal([box], Physics.Overlap(Probe.Sphere(0.01f), default, triggers: false));
        // At x = 1.5 the probe sits on the side of the shell and deep inside the box, so both
        // count.
        Assert.Equal([box, shell], Physics.Overlap(Probe.Box(new(0.1f)), new(1.5f, 0, 0), triggers: false).OrderBy(c => c.Id));
        Assert.Single(Physics.Overlap(Probe.Sphere(3), default, most: 1));
        Assert.Empty(Physics.Overlap(Probe.Sphere(3), default, layers: 1 << 5));
        // A box that is turned reaches less far along the axes, and farther between them.
        var turned = Probe.Box(new(1), Quaternion.Euler(0, 45, 0));
        // Turned by 45 degrees, the box reaches 1.41 along x but only 1 along the diagonal. At
        // (2.9, 2.9) its near face is 4.10 - 1 = 3.10 from the centre, while the corner of the
        // large box is at 2.83; unturned it would touch. At x = 3.3 it reaches back to 1.89,
        // inside the side at 2, which an unturned box would miss.
        Assert.Empty(Physics.Overlap(turned, new(2.9f, 0, 2.9f)));
        Assert.Single(Physics.Overlap(turned, new(3.3f, 0, 0)));
    }

    [Fact]
    public void Those_in_one_place_are_each_found_wherever_they_go() {
        var random = new RandomSource(3);
        // The second and third place are 0.2 apart, so boxes there overlap and a probe at one
        // finds those of both. The last is so far out that neighbouring floats are 64 apart;
        // colliders only get there by being moved, and may come back.
        Vector3[] places = [default, new(5, 0, 0), new(5, 0.2f, 0), new(0, 0, 9), new(1e9f, 0, 0)];
        var all = new List<Collider>();
        for (int turn = 0; turn < 3000; turn++) {
            // The upper end is exclusive, and Max keeps the range from being empty while there are
            // no colliders; the guards below then keep the index from being used.
            int which = random.Range(0, Math.Max(1, all.Count));
            switch (random.Range(0, 8)) {
                case < 2 when all.Count < 90: all.Add(Thing<BoxCollider>(places[random.Range(0, 4)], b => b.IsTrigger = turn % 3 == 0)); break;
                case 2 when all.Count > 60: all[which].SceneObject.DestroyNow(); all.RemoveAt(which); break;
                case 3 when all.Count > 0: all[which].Enabled ^= true; break;
                case 4 when all.Count > 0: all[which].IsTrigger ^= true; break;
                // A kinematic body comes or goes under a living collider, which must stay findable
                // through the change.
                case 5 when all.Count > 0 && turn % 5 == 0:
                    if (all[which].SceneObject.Get<RigidBody>() is { } body) body.DestroyNow(); else all[which].SceneObject.Add<RigidBody>().IsKinematic = true;
                    break;
                case > 5 when all.Count > 0: all[which].Transform.Position = places[random.Range(0, 5)]; break;
            }
            if (turn % 10 == 0)
                foreach (var place in places[..4]) {
                    // The plain list gives the truth: enabled and nearer than 0.5, which takes in
                    // the neighbour 0.2 away but not the next place. Triggers count too, since the
                    // query includes them unless told otherwise.
                    var there = all.Where(c => c.Enabled && Vector3.Distance(c.Transform.Position, place) < 0.5f);
                    Assert.Equal(there.Select(static c => c.Id).Order(), Physics.Overlap(Probe.Sphere(0.01f), place).Select(static c => c.Id).Order());
                }
        }
        Warnings.Clear();
        // A body lies on all of them as on one, and falls when the last is gone.
        foreach (var c in all) c.SceneObject.DestroyNow();
        // Twenty boxes lie in exactly the same place with their top at 0.5, so the ball of radius
        // 0.5 rests at y = 1 as long as one of them is left.
        var pile = Enumerable.Range(0, 20).Select(static _ => Thing<BoxCollider>(default, static b => b.Size = new(4, 1, 4))).ToList();
        var ball = Body<SphereCollider>(new(0, 1, 0));
        foreach (var c in pile) {
            Step(4);
            Assert.Equal(1, ball.Transform.Position.Y, 0.02f);
            c.SceneObject.DestroyNow();
        }
        Step(20);
        Assert.True(ball.Transform.Position.Y < 0.8f);
    }

    [Fact]
    public void The_tree_finds_what_a_look_at_everything_finds() {
        var random = new RandomSource(11);
        Vector3 Place(float size) => new(random.Range(-size, size), random.Range(-size, size), random.Range(-size, size));
        var all = new List<Collider>();
        var group = new SceneObject("group").Transform;
        for (int i = 0; i < 600; i++) {
            // Kinds take turns, and stretched scales and random angles make bounds that differ
            // much from the shapes within.
            Collider c = (i % 3) switch { 0 => Thing<BoxCollider>(Place(50)), 1 => Thing<SphereCollider>(Place(50)), _ => Thing<CapsuleCollider>(Place(50)) };
            c.Transform.LocalScale = new(random.Range(1f, 8f), random.Range(1f, 8f), random.Range(1f, 8f));
            c.Transform.EulerAngles = Place(180);
            if (i % 2 == 0) c.Transform.SetParent(group);
            all.Add(c);
        }
        List<CastHit> hits = [];
        int met = 0;
        for (int i = 0; i < 400; i++) {
            // Moving the parent moves half of the colliders without touching their own transforms,
            // and the next query must already know it.
            if (i % 4 == 0) group.Position = Place(10);
            if (i % 7 == 0) all[random.Range(0, all.Count)].Enabled ^= true;
            var ray = new Ray(Place(60), Place(1).Normalized());
            var expected = new List<(float Distance, Collider Collider)>();
            foreach (var c in all) {
                // The distance goes in as the limit and comes out as the place of the hit, so it
                // has to start at 80 again for each collider.
                float distance = 80;
                var normal = Vector3.Zero;
                if (c.Enabled && c.ShapeNow().Meets(ray, ref distance, ref normal)) expected.Add((distance, c));
            }
            expected.Sort((a, b) => a.Distance.CompareTo(b.Distance));
            Physics.RayCastAll(ray, 80, into: hits);
            Assert.Equal(expected.Select(e => e.Collider), hits.Select(h => h.Collider!));
            Assert.Equal(expected.Count > 0, Physics.RayCast(ray, out var first, 80));
            // With nothing expected, the default tuple holds a null collider, which is also what a
            // missed cast leaves behind.
            Assert.Equal(expected.FirstOrDefault().Collider, first.Collider);
            // A limit on the count must keep the two nearest, not the first two that the search
            // comes upon.
            Assert.Equal(expected.Take(2).Select(e => e.Collider), Physics.RayCastAll(ray, 80, most: 2).Select(h => h.Collider!));
            met += hits.Count;
        }
        // If the rays met nothing, all comparisons above would hold without proving anything.
        Assert.True(met > 200);
    }

    [Fact]
    public void Queries_allocate_nothing_and_bear_nonsense() {
        for (int i = 0; i < 50; i++) Thing<BoxCollider>(new(i, 0, 10));
        Thing<MeshCollider>(default, m => m.Mesh = Field(20, (_, _) => -2));
        List<CastHit> hits = [];
        List<Collider> found = [];
        var moving = Thing<SphereCollider>(new(0, 0, 5));
        // The lists are made outside and filled again through "into", so a result costs no memory.
        // The sphere moves within the measured part, which makes the cost of following it count as
        // well.
        Assert.Equal(0, LeastAllocated(() => {
            for (int i = 0; i < 50; i++) {
                moving.Transform.Position = new(i, 0, 5);
                Physics.RayCast(new(new(i, 0, 0), Vector3.UnitZ), out _);
                Physics.RayCastAll(new(new(0, 0, 10), Vector3.UnitX), into: hits);
                Physics.SweepAll(Probe.Sphere(1), new(new(i, 5, 0), -Vector3.UnitY), into: hits);
                Physics.Overlap(Probe.Sphere(3), new(i, 0, 8), into: found);
            }
        }));
        // No direction, an origin that is no number, a direction that is no number, and an endless
        // one: each has to end as a plain miss.
        ReadOnlySpan<Ray> broken = [
            new(default, default), new(new(float.NaN), Vector3.UnitZ), new(default, new(float.NaN)), new(default, new(float.PositiveInfinity)),
        ];
        foreach (var ray in broken) {
            Assert.False(Physics.RayCast(ray, out var hit));
            Assert.Null(hit.Collider);
            Assert.Empty(Physics.SweepAll(Probe.Sphere(1), ray));
        }
    }

    struct Baking : IJob {
        public int Mesh;
        public readonly void Run() => MeshCollider.Bake(Mesh);
    }

    [Fact]
    public void Surfaces_are_taken_over_when_they_are_set() {
        // NaN stands for a miss, so that a missing surface can be compared like a height.
        static float Height() => Physics.RayCast(new(new(0.3f, 50, 0.4f), -Vector3.UnitY), out var hit) ? hit.Point.Y : float.NaN;
        var mesh = Field(200, (_, _) => 1);
        Job.Run(new Baking { Mesh = mesh.Id }).Wait();
        var ground = Thing<MeshCollider>(default, m => m.Mesh = mesh);
        Assert.Equal(1, Height(), 0.001f);
        // What was baked is not done again.
        Assert.True(LeastAllocated(() => ground.Mesh = mesh) < 1000);

        // New positions alone change nothing for the collider: the height stays 1 until the mesh
        // is set again, even though it is the same object.
        mesh.Positions = [.. mesh.Positions.Select(p => p + Vector3.UnitY)];
        Assert.Equal(1, Height(), 0.001f);
        ground.Mesh = mesh;
        Assert.Equal(2, Height(), 0.001f);
        ground.Transform.LocalScale = new(1, -1, 1);    // a mirror: the front still looks away from the ground
        Assert.Equal(float.NaN, Height());
        Assert.True(Physics.RayCast(new(new(0.3f, -50, 0.4f), Vector3.UnitY), out var fromBelow));
        Assert.Equal(-1, fromBelow.Normal.Y, 0.001f);
        ground.Mesh = null;
        Assert.False(Physics.RayCast(new(new(0.3f, -50, 0.4f), Vector3.UnitY), out _));
    }

    [Fact]
    public void A_mesh_without_area_is_no_surface_and_says_so_once() {
        // The first triangle lies on one line, the second has a corner that is no number, and the
        // third names a corner that does not exist, so none is left to hit.
        var line = new Mesh { Name = "line", Positions = [default, Vector3.UnitX, Vector3.UnitX * 2, new(float.NaN)], Indices = [0, 1, 2, 0, 1, 3, 0, 1, 99] };
        var ground = Thing<MeshCollider>(default, m => m.Mesh = line);
        // Switching off and on gives the collider a second chance to complain, but only one
        // warning may be there in the end.
        ground.Enabled = false;
        ground.Enabled = true;
        Assert.False(Physics.RayCast(new(new(0.5f, 1, 0), -Vector3.UnitY), out _));
        Assert.Contains("line", Assert.Single(Warnings));
    }
}
