/*
 * Moves the renderers of a piece that turn or travel in a loop. Adding the piece copies the file's
 * motions into native proxies. A refresh starts a job that writes to these, and the apply after it
 * waits for that job and hands the new poses to the renderers. Removal waits too, before it frees
 * the memory.
 */
using System.Numerics;
using Engine.Jobs;
using Engine.Maths;
using Engine.Native;
using Vexmoor.CustomScene.Runtime.Jobs;

namespace Vexmoor.CustomScene.Runtime.Rendering;

// What turns and moves in a loop.
public sealed unsafe partial class SubsceneProxy {
    JobHandle refreshed;

    /// <summary>One for each motion of the file.</summary>
    public NativeList<SC_SimpleMotionProxy> SimpleMotionProxies { get; private set; }

    /// <summary>
    /// Without motions the list stays default, and the other methods then do nothing by its
    /// IsCreated.
    /// </summary>
    void CreateSimpleMotionProxies() {
        if (Data.SimpleMotions.Count == 0) return;
        SimpleMotionProxies = new(Data.SimpleMotions.Count);
        // The count is read before the add, so IDs run 0, 1, 2 in file order.
        foreach (var motion in Data.SimpleMotions)
            SimpleMotionProxies.Add(new() {
                ID = SimpleMotionProxies.Count, MotionData = motion, ParentLocalToWorldMatrix = motion.LocalToWorldMatrix,
                Position = motion.OriPos, InitPosition = motion.OriPos, Rotation = motion.OriRot, InitRotation = motion.OriRot
            });
    }

    void DestroySimpleMotionProxies() {
        // The job holds a bare pointer into the list, which must outlive it.
        refreshed.Wait();
        if (SimpleMotionProxies.IsCreated) SimpleMotionProxies.Dispose();
        SimpleMotionProxies = default;
    }

    /// <summary>Begins to move everything on, beside the other pieces.</summary>
    internal void RefreshSimpleMotions(float delta) {
        if (!SimpleMotionProxies.IsCreated) return;
        var motions = Data.SimpleMotions.Offset;
        var job = new RefreshSimpleMotionsJob {
            DeltaTime = delta, SimpleMotionDataArray = new(motions), ByteBuffer = motions.Buffer,
            SimpleMotionProies = SimpleMotionProxies.Pointer,
        };
        refreshed = Job.Each(job, SimpleMotionProxies.Count, 4);
    }

    /// <summary>Brings the renderers to where their motions are.</summary>
    internal void ApplySimpleMotions() {
        if (!SimpleMotionProxies.IsCreated) return;
        refreshed.Wait();
        foreach (ref var motion in SimpleMotionProxies.Span) {
            // An unrotated, unscaled parent at (10, 0, 0) and a motion at (0, 2, 0) give (10, 2,
            // 0). A parent's scale stretches that offset, but the renderers keep scale one.
            var world = motion.ParentLocalToWorldMatrix * Matrix4.Pose(motion.Position, motion.Rotation, Vector3.One);
            foreach (int renderer in motion.MotionData.RenderIndices) SetMeshRendererTransform(renderer, world.C3.AsVector3(), world.Rotation, Vector3.One);
        }
    }
}
