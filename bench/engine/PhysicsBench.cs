/*
 * Measures ray casts, falling bodies and walking figures, each in a headless app that In starts
 * and stops. Block makes hilly meshes with houses, which serve as the town for the rays and as one
 * of the grounds for Walk. Rays builds the same town twice, as MeshColliders for Physics and as
 * static shapes in a solver World of its own, so that both sides answer the same rays. Bodies and
 * Walk let things settle before they measure.
 */
using System.Numerics;
using Engine;
using Engine.Collisions;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Jitter2;
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using RigidBody = Engine.Collisions.RigidBody;
using Jitter2.LinearMath;

namespace Bench;

public static class PhysicsBench {
    /// <summary>
    /// 100 blocks x 2,500 squares x 2 triangles make the 500,000. The blocks stand 20 to a row, so
    /// the town is 1,000 by 250.
    /// </summary>
    const int Blocks = 100, Side = 50;                  // each block is a mesh of 50 x 50 squares

    [Bench("engine/rays", "1,000 rays a frame against a town of 500,000 triangles, beside the solver's own triangles")]
    public static void Rays(BenchReport report) => In(() => {
        // The fixed seed gives the same rays in each run.
        var random = new RandomSource(5);
        var world = new World();
        var ground = world.CreateRigidBody();
        ground.MotionType = MotionType.Static;
        var blocks = new List<Mesh>();
        int triangles = 0;
        for (int i = 0; i < Blocks; i++) {
            var mesh = Block(i);
            blocks.Add(mesh);
            triangles += mesh.Indices.Length / 3;
        }
        // Baked before any collider uses the meshes, so that the preparation is timed by itself.
        double baked = Seconds(() => { foreach (var mesh in blocks) MeshCollider.Bake(mesh.Id); });
        for (int i = 0; i < Blocks; i++) {
            var place = new Vector3(i % 20 * Side, 0, i / 20 * Side);
            // Inactive until its position and mesh are set, so that it comes to life once, with
            // both in place.
            var block = new SceneObject("block") { Active = false }.Add<MeshCollider>();
            block.Transform.Position = place;
            block.Mesh = blocks[i];
            block.SceneObject.Active = true;
        }
        double loaded = Seconds(() => {
            for (int i = 0; i < Blocks; i++) {
                // Must match the place of the collider above. All shapes hang on one body that
                // stays at the origin, so the offset goes into the vertices.
                var at = new Vector3(i % 20 * Side, 0, i / 20 * Side);
                var triangles = TriangleMesh.Create<Vector3>([.. blocks[i].Positions.Select(p => p + at)], blocks[i].Indices);
                // A static body needs no mass from its shapes, so Preserve spares working it out.
                ground.AddShapes(TriangleShape.CreateAllShapes(triangles), MassInertiaUpdateMode.Preserve);
            }
        });
        report.Line($"{triangles:N0} triangles: prepared in {BenchReport.Text(baked)}, by the solver in {BenchReport.Text(loaded)}");

        var rays = new Ray[1000];
        for (int i = 0; i < rays.Length; i++) {
            // Half of them look for the ground below a figure, the others look across the town.
            var from = new Vector3(random.Range(0f, 20 * Side), random.Range(15f, 25f), random.Range(0f, Blocks / 20 * Side));
            // Even rays go straight down; odd ones go in a random direction that dips slightly.
            rays[i] = new(from, i % 2 == 0 ? -Vector3.UnitY : new Vector3(random.Range(-1f, 1f), -0.2f, random.Range(-1f, 1f)).Normalized());
        }
        int met = 0;
        void Ours() { foreach (var ray in rays) if (Physics.RayCast(ray, out _, 500)) met++; }
        // Each side sets met to zero and returns it, so the result is the number of hits in one
        // pass and can be compared.
        report.Compare("1,000 rays", () => { met = 0; Ours(); return met; }, "the solver", () => {
            met = 0;
            foreach (var ray in rays)
                if (world.DynamicTree.RayCast(new(ray.Origin.X, ray.Origin.Y, ray.Origin.Z), new(ray.Direction.X, ray.Direction.Y, ray.Direction.Z),
                    500, null, null, out _, out _, out _)) met++;
            return met;
        });
        report.Allocated("1,000 rays", Ours);

        var moving = new Transform[100];
        // Added only after the comparison, as the solver's world has no such capsules.
        for (int i = 0; i < moving.Length; i++) {
            moving[i] = new SceneObject("figure").Add<CapsuleCollider>().Transform;
            moving[i].Position = rays[i].Origin;
        }
        int turn = 0;
        void Moving() {
            for (int i = 0; i < rays.Length; i++) {
                // Before every tenth ray one collider moves, 100 in a pass. The first pass takes
                // figure 0 to ray 1 and figure 1 to ray 12; turn keeps growing, so later passes
                // choose other places.
                if (i % 10 == 0) moving[i / 10].Position = rays[(i + ++turn) % 1000].Origin;
                if (Physics.RayCast(rays[i], out _, 500)) met++;
            }
        }
        // The still rays are timed anew, because the 100 capsules are now in the scene for both
        // measurements.
        double still = report.Time(Ours), moved = report.Time(Moving);
        report.Line($"100 colliders moved between the rays: {BenchReport.Text(moved)}, all still {BenchReport.Text(still)}: "
            + $"{moved / still:0.00} times as long");
        report.Allocated("with colliders moved", Moving);
        world.Dispose();
    });

    [Bench("engine/bodies", "300 bodies that fall and lie in a heap")]
    public static void Bodies(BenchReport report) => In(() => {
        // The box is 1 high and centred at -0.5, so its top is at y = 0.
        var ground = new SceneObject("ground").Add<BoxCollider>();
        (ground.Size, ground.Transform.Position) = (new(100, 1, 100), new(0, -0.5f, 0));
        for (int i = 0; i < 300; i++) {
            var thing = new SceneObject("thing");
            // Three layers of 10 x 10: thing 234 starts at (4.4, 4, 3.3).
            thing.Transform.Position = new(i % 10 * 1.1f, 1 + i / 100 * 1.5f, i / 10 % 10 * 1.1f);
            if (i % 2 == 0) thing.Add<BoxCollider>(); else thing.Add<SphereCollider>();
            thing.Add<RigidBody>();
        }
        // 100 steps of 0.02 are two seconds, in which the bodies fall before the clock starts.
        for (int i = 0; i < 100; i++) Physics.Step(0.02f);
        report.Line($"a step: {BenchReport.Text(report.Time(() => Physics.Step(0.02f)))}");
        report.Allocated("a step", () => Physics.Step(0.02f));
    });

    [Bench("engine/walkers", "100 figures that walk a step")]
    public static void Walkers(BenchReport report) {
        In(() => {
            var ground = new SceneObject("ground").Add<BoxCollider>();
            (ground.Size, ground.Transform.Position) = (new(100, 1, 100), new(0, -0.5f, 0));
            Walk(report, "on a box", 0);
        });
        In(() => {
            new SceneObject("block").Add<MeshCollider>().Mesh = Block(0);
            // The figures start at 12 here, since the ground has hills and houses that they must
            // begin above.
            Walk(report, "over hills and against walls", 12);
        });
    }

    static void Walk(BenchReport report, string where, float height) {
        var all = new CharacterMover[100];
        for (int i = 0; i < all.Length; i++) {
            all[i] = new SceneObject("figure").Add<CharacterMover>();
            all[i].SceneObject.Add<CapsuleCollider>().Centre = new(0, 0.9f, 0);
            // 10 x 10 figures 4 apart, from 5 to 41, so they stay well inside a block of 50.
            all[i].Transform.Position = new(5 + i % 10 * 4, height, 5 + i / 10 * 4);
        }
        int steps = 0;
        void Step() {
            // The direction turns round after 60 steps, so the figures walk to and fro and do not
            // leave the ground. Even ones walk along x, odd ones along z.
            float ahead = steps++ / 60 % 2 == 0 ? 2 : -2;
            for (int i = 0; i < all.Length; i++) all[i].Move(new(i % 2 == 0 ? ahead : 0, 0, i % 2 == 0 ? 0 : ahead));
        }
        // Step is part of the frame only while the figures land. It is removed afterwards, so that
        // the timed calls are the only ones that move them.
        FrameLoop.Add(FrameStage.Update, Step);
        App.RunFrames(240);                             // they land
        FrameLoop.Remove(FrameStage.Update, Step);
        report.Line($"{where}: {BenchReport.Text(report.Time(Step) / all.Length)} for each");
        report.Allocated(where, Step);
    }

    // Hilly ground with houses in rows.
    static Mesh Block(int number) {
        var positions = new List<Vector3>();
        var indices = new List<int>();
        for (int z = 0; z <= Side; z++)
            for (int x = 0; x <= Side; x++) {
                // Points 3 to 7 of every ten in both directions belong to a house and are raised
                // by 6 to 8: x = 4 in block 3 gives 6 + 7 % 3 = 7. The steep squares at the edge
                // become the walls.
                int house = x % 10 is > 2 and < 8 && z % 10 is > 2 and < 8 ? 6 + (x + number) % 3 : 0;
                // The number shifts the noise, so the blocks have different hills.
                positions.Add(new(x, Calc.Noise(x * 0.1f + number, z * 0.1f) * 2 + house, z));
            }
        for (int z = 0; z < Side; z++)
            for (int x = 0; x < Side; x++) {
                // A row has Side + 1 = 51 points, so b is the point one row further on. For x = 2,
                // z = 1 that is a = 53 and b = 104, with the triangles 53, 104, 54 and 54, 104,
                // 105.
                int a = z * (Side + 1) + x, b = a + Side + 1;
                indices.AddRange([a, b, a + 1, a + 1, b, b + 1]);
            }
        return new() { Positions = [.. positions], Indices = [.. indices] };
    }

    /// <summary>
    /// Runs the work a single time, as baking and building the town are meant to happen once.
    /// </summary>
    static double Seconds(Action work) {
        var watch = System.Diagnostics.Stopwatch.StartNew();
        work();
        return watch.Elapsed.TotalSeconds;
    }

    /// <summary>
    /// The app is stopped before its folder is deleted, and both happen even if the work throws.
    /// </summary>
    static void In(Action work) {
        string folder = Directory.CreateTempSubdirectory("bench").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        try { work(); } finally {
            App.Stop();
            Directory.Delete(folder, true);
        }
    }
}
