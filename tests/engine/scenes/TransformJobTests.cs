/*
 * Runs jobs over a list of transforms and checks what the calling thread sees before, during and
 * after them. Lift moves each object up and sets its world rotation to identity, while Read copies
 * a point of each object into native memory that the test inspects after waiting. Objects builds
 * the scene for both: child i sits at world place (i, 0, 0) below a parent turned by 90 degrees
 * about Z. Expected values follow from that layout.
 */
using System.Numerics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Engine.Scenes;

namespace Engine.Tests;

public unsafe class TransformJobTests : EngineTest {
    struct Lift : ITransformJob {
        public float By;
        public int SpinFor;
        public readonly void Run(int index, TransformAccess transform) {
            Thread.SpinWait(SpinFor);
            transform.Position += new Vector3(0, By, 0);
            transform.Rotation = Quaternion.Identity;
        }
    }
    struct Read : ITransformJob {
        /// <summary>
        /// Both pointers lead into arrays the test owns, so the job has to be waited for before
        /// those arrays are disposed.
        /// </summary>
        public Vector3* Places;
        public int* Seen, Gate;
        public readonly void Run(int index, TransformAccess transform) {
            int* gate = Gate;
            // Holds the worker back until the test stores 1. A null gate, the default, lets the
            // job run straight through.
            if (gate != null) Waiting.Until(() => Volatile.Read(ref *gate) == 1, "the gate is open");
            // With the parent's quarter turn, the child's own X axis points up, so object i yields
            // (i, 1, 0) before any Lift has run.
            Places[index] = transform.LocalToWorld.Point(Vector3.UnitX);
            Seen[index]++;
        }
    }

    /// <summary>Each below a parent that is turned and moved.</summary>
    static TransformList Objects(int count) {
        var list = new TransformList();
        for (int i = 0; i < count; i++) {
            var parent = new SceneObject($"parent {i}").Transform;
            parent.SetPose(new(i, 0, 0), Quaternion.Euler(0, 0, 90));
            list.Add(new SceneObject("child", parent).Transform);
        }
        return list;
    }

    [Fact]
    public void What_jobs_write_is_there_at_the_next_use() {
        using var list = Objects(500);
        for (int round = 1; round <= 20; round++) {
            uint version = list[7]!.PoseVersion;
            Job.Each(new Lift { By = 1, SpinFor = 200 }, list, writes: true);
            // No Wait: reading does it.
            for (int i = 499; i >= 0; i -= 31) {
                Assert.Equal(round, list[i]!.Position.Y, 0.01f);
                Assert.Equal(i, list[i]!.Position.X, 0.01f);
            }
            Assert.NotEqual(version, list[7]!.PoseVersion);
            // The world rotation is zero although the parent is turned by 90 degrees, so the job's
            // write must have been converted into the parent's space.
            Assert.Equal(0, list[7]!.EulerAngles.Z, 0.01f);
            // Out and back leaves the expected X unchanged, yet the parent is touched between two
            // jobs. Index 3 is the last one the loop above visits (499 - 16 * 31), so the next
            // round checks it.
            list[3]!.Parent!.Position += Vector3.UnitX;
            list[3]!.Parent!.Position -= Vector3.UnitX;
        }
    }

    [Fact]
    public void A_place_below_a_flat_parent_is_kept() {
        using var list = Objects(1);
        list[0]!.Parent!.LocalScale = default;          // about to pop up
        Job.Each(new Lift { By = 2 }, list, writes: true).Wait();
        // A parent scaled to zero can't be inverted, so there is no exact local place. What counts
        // is that job and direct assignment arrive at the same one; the length check keeps two
        // zeros from passing.
        var byJob = list[0]!.LocalPosition;
        list[0]!.LocalPosition = default;
        list[0]!.Position += new Vector3(0, 2, 0);
        Assert.Equal((list[0]!.LocalPosition, true), (byJob, byJob.Length() > 1));
    }

    [Fact]
    public void A_reading_job_sees_the_moment_of_its_scheduling_and_skips_the_missing() {
        using var list = Objects(100);
        list[5] = null;
        list[6]!.SceneObject.DestroyNow();
        using var places = new NativeArray<Vector3>(100);
        using var seen = new NativeArray<int>(100);
        // Without workers the job would run on this thread and wait for a gate that nobody is left
        // to open.
        int gate = Workers.Count > 0 ? 0 : 1;           // a single processor reads at once
        Job.AlwaysBeside = true;
        var job = Job.Each(new Read { Places = places.Pointer, Seen = seen.Pointer, Gate = &gate }, list, writes: false);
        Job.AlwaysBeside = false;
        // The parents move while the gate is still shut. The places read must nevertheless be the
        // old ones, at height 1.
        for (int i = 0; i < 100; i++) if (i is not (5 or 6)) list[i]!.Parent!.Position = new(0, -99, 0);       // doesn't wait
        Volatile.Write(ref gate, 1);
        job.Wait();
        for (int i = 0; i < 100; i++) {
            Assert.Equal(i is 5 or 6 ? 0 : 1, seen[i]);
            if (seen[i] > 0) Assert.True(Vector3.Distance(new(i, 1, 0), places[i]) < 1e-4f);
        }
        list.RemoveAt(0);
        Assert.Equal((99, list[0]), (list.Count, list[0]));
    }

    [Fact]
    public void Reading_behind_writing_sees_what_was_written() {
        using var list = Objects(200);
        using var places = new NativeArray<Vector3>(200);
        using var seen = new NativeArray<int>(200);
        var written = Job.Each(new Lift { By = 4, SpinFor = 500 }, list, writes: true);
        // No gate is given, so the order rests on the dependency alone. Lift has levelled the
        // rotation, hence the X axis adds to X: (i, 4, 0) + (1, 0, 0).
        Job.Each(new Read { Places = places.Pointer, Seen = seen.Pointer }, list, writes: false, after: written).Wait();
        for (int i = 0; i < 200; i++) Assert.True(Vector3.Distance(new(i + 1, 4, 0), places[i]) < 1e-3f);
    }

    [Fact]
    public void Destroying_waits_for_the_job() {
        for (int round = 0; round < 30; round++) {
            using var list = Objects(50);
            Job.Each(new Lift { By = 1, SpinFor = 300 }, list, writes: true);
            // The job may still be writing here. If it went on after the destruction, a late write
            // could land in the pose that the fresh object takes over, and its position wouldn't
            // be zero.
            for (int i = 0; i < 50; i++) list[i]!.Parent!.SceneObject.DestroyNow();
            Assert.Equal(Vector3.Zero, new SceneObject("fresh").Transform.Position);        // its pose was used before
        }
    }
}
