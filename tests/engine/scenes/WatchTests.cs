/*
 * Compares the engine's report of moved transforms with a simple model while a tree is changed at
 * random. Each step edits, watches, destroys or reparents an object, or takes the report and
 * checks it. The dictionary holds the watched objects with their matrices at the last look, and
 * Worked recomputes world matrices from local poses for comparison. Objects are the keys, not
 * transforms, because a step can replace an object's transform.
 */
using System.Numerics;
using Engine.Maths;
using Engine.Scenes;

namespace Engine.Tests;

public sealed class WatchTests : EngineTest {
    sealed class OtherTransform : Transform;

    // From the root down, without anything remembered.
    static Matrix4 Worked(Transform? t) => t == null ? Matrix4.Identity : Worked(t.Parent) * Matrix4.Pose(t.LocalPosition, t.LocalRotation, t.LocalScale);

    [Fact]
    public void Every_watched_transform_that_moved_is_told_once() {
        var told = new List<Transform>();
        for (int seed = 0; seed < 200; seed++) {
            var random = new Random(seed);
            var all = new List<SceneObject>();
            var seen = new Dictionary<SceneObject, Matrix4>();       // the watched ones, as they were at the last look
            SceneObject Any() => all[random.Next(all.Count)];
            for (int step = 0; step < 150; step++) {
                if (all.Count < 3 || random.Next(8) == 0) all.Add(new SceneObject($"{step}", all.Count > 0 && random.Next(3) > 0 ? Any().Transform : null));
                var o = Any();
                switch (random.Next(10)) {
                    case 0: case 1: o.Transform.LocalPosition += Vector3.UnitX; break;
                    case 2:
                        if (random.Next(2) == 0) o.Transform.LocalScale = new(random.Next(1, 4) / 2f);
                        else o.Transform.Rotation = Quaternion.Euler(step, 2 * step, 0);
                        break;
                    // TryAdd and Remove keep Watch and Unwatch strictly paired. The default matrix
                    // equals no real pose, so a newly watched transform must be reported at the
                    // next look even if it stood still.
                    case 3: if (seen.TryAdd(o, default)) o.Transform.Watch(); break;
                    case 4: if (seen.Remove(o)) o.Transform.Unwatch(); break;
                    case 5:
                        if (random.Next(4) != 0) break;
                        o.DestroyNow();
                        // Destroying takes along whatever lies below, so both collections are
                        // cleared of dead objects, not just of this one.
                        all.RemoveAll(static a => !a.Alive());
                        foreach (var gone in seen.Keys.Where(static a => !a.Alive()).ToArray()) seen.Remove(gone);
                        break;
                    case 6: if (o.Transform is not OtherTransform) o.Add<OtherTransform>(); break;
                    case 7: case 8:
                        var parent = random.Next(3) == 0 ? null : Any().Transform;
                        bool isBelow = false;
                        // Also true if the parent is the object itself, since the walk starts
                        // there. Such a move would close a loop.
                        for (var t = parent; t != null; t = t.Parent) isBelow |= t == o.Transform;
                        if (!isBelow) o.Transform.SetParent(parent, random.Next(2) == 0);
                        break;
                    default:
                        // The list still holds the previous report; the checks below count on it
                        // being replaced, not extended.
                        Transform.TakeMoved(told);
                        Assert.Equal(told.Count, told.Distinct().Count());
                        foreach (var (watched, before) in seen) {
                            var now = watched.Transform.LocalToWorld;
                            var (corner, expected) = (now.Point(Vector3.One), Worked(watched.Transform).Point(Vector3.One));
                            // The tolerance grows with the distance, as float errors do: a corner
                            // 100 units out may be off by 0.101.
                            Assert.True(Vector3.Distance(corner, expected) <= 1e-3f * (1 + corner.Length()),
                                $"seed {seed}, step {step}: {watched.Transform.Path} is elsewhere");
                            // Works in one direction: a changed matrix has to be reported, but a
                            // report without a change, as after a move there and back, is allowed.
                            Assert.True(now == before || told.Contains(watched.Transform), $"seed {seed}, step {step}: {watched.Transform.Path} has moved");
                            // Replaces the value of an existing key, which the running enumeration
                            // permits; adding a key would break it.
                            seen[watched] = now;
                        }
                        Assert.All(told, t => Assert.Contains(t.SceneObject, seen.Keys));
                        break;
                }
            }
            // Leaves nothing watched behind, which would otherwise turn up in the next seed's
            // report as unknown.
            foreach (var o in all) o.DestroyNow();
        }
    }
}
