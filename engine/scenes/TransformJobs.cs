using Engine.Jobs;

namespace Engine.Scenes;

/// <summary>Jobs over transforms. While some write, the main thread waits for them before it touches any transform.</summary>
public static unsafe class TransformJobs {
    static JobHandle[] writing = new JobHandle[16];
    static int count;

    extension(Job) {
        /// <summary>Runs a job for every transform of a list. One that only reads sees them as they are now. While one that writes runs,
        /// the main thread waits for it at its next use of any transform, and no transform of the list may lie below another.</summary>
        public static JobHandle Each<T>(
            in T job, TransformList list, bool writes, int batch = 16, JobHandle after = default) where T : unmanaged, ITransformJob =>
            Schedule(job, list, writes, batch, after);
    }

    /// <summary>True from the scheduling of a job that writes until the main thread has waited for it.</summary>
    internal static bool AreWriting;

    static JobHandle Schedule<T>(in T job, TransformList list, bool writes, int batch, JobHandle after) where T : unmanaged, ITransformJob {
        MainThread.Check();
        if (Job.IsShort<Items<T>>(list.Count) && after.IsDone && (!AreWriting || AllDone())) {
            if (writes) Pose.TouchMany();
            fixed (nint* now = list.Known()) Job.Now(new Items<T> { Job = job, Poses = (Pose**)now, Writes = writes }, list.Count);
            return default;
        }
        // Behind a job that writes, one that reads must see what that one wrote: then it too works on the poses themselves.
        bool live = writes || AreWriting && !AllDone();
        bool others = AreWriting;
        AreWriting = false;                             // this is no use that must wait
        var poses = live ? list.Poses() : list.Copies();
        AreWriting = others;
        if (live) Pose.TouchMany();                     // whoever reads a pose from now on looks again
        var handle = Job.Beside(new Items<T> { Job = job, Poses = poses, Writes = writes }, list.Count, batch, after);
        if (live && !handle.IsDone) {
            if (count == writing.Length) Array.Resize(ref writing, count * 2);
            writing[count++] = handle;
            AreWriting = true;
        }
        FreeJob.After(handle, poses);
        return handle;
    }

    /// <summary>Waits for all jobs that write poses.</summary>
    internal static void Finish() {
        for (int i = 0; i < count; i++) writing[i].Wait();
        count = 0;
        AreWriting = false;
    }

    static bool AllDone() {
        for (int i = 0; i < count; i++) if (!writing[i].IsDone) return false;
        Finish();
        return true;
    }

    struct Items<T> : IItemJob where T : unmanaged, ITransformJob {
        public T Job;
        public Pose** Poses;
        public bool Writes;

        public void Run(int index) {
            var pose = Poses[index];
            if (pose != null) Job.Run(index, new(pose, Writes));
        }
    }
}
