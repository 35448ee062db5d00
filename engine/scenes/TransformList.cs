namespace Engine.Scenes;

/// <summary>Transforms for a job. Jobs skip an empty slot, and one whose transform was destroyed.</summary>
public sealed unsafe class TransformList : IDisposable {
    readonly List<Transform?> slots = [];
    nint[] poses = [];                                  // of all slots, as long as nobody has changed them
    int known = -1;                                     // Transform.PosesLost when they were looked up

    /// <summary>How many slots there are.</summary>
    public int Count => slots.Count;
    /// <summary>The transform of a slot.</summary>
    public Transform? this[int index] { get => slots[index]; set => (slots[index], known) = (value, -1); }
    /// <summary>Adds a slot at the end.</summary>
    public void Add(Transform? transform) {
        slots.Add(transform);
        known = -1;
    }
    /// <summary>Takes a slot out; the last one takes its place.</summary>
    public void RemoveAt(int index) {
        slots[index] = slots[^1];
        slots.RemoveAt(slots.Count - 1);
        known = -1;
    }
    /// <summary>Lets go of all transforms.</summary>
    public void Dispose() {
        slots.Clear();
        known = -1;
    }

    /// <summary>The poses by slot, for the jobs that write them. The block belongs to the caller.</summary>
    internal Pose** Poses() {
        var block = (Pose**)NativeHeap.Allocate(slots.Count * (nint)sizeof(Pose*), clear: false);
        Known().CopyTo(new(block, slots.Count));
        return block;
    }

    /// <summary>The poses by slot, until the list or any of its transforms changes.</summary>
    internal Span<nint> Known() {
        if (known != Transform.PosesLost) {
            if (poses.Length < slots.Count) poses = new nint[slots.Capacity];
            for (int i = 0; i < slots.Count; i++) poses[i] = (nint)PoseOf(slots[i]);
            known = Transform.PosesLost;
        }
        return poses.AsSpan(0, slots.Count);
    }

    /// <summary>The same with copies of the poses as they are now, so that objects may move while a job reads.</summary>
    internal Pose** Copies() {
        nint pointers = slots.Count * (nint)sizeof(Pose*) + 15 & -16;
        var copies = (Pose**)NativeHeap.Allocate(pointers + slots.Count * (nint)sizeof(Pose), clear: false);
        var copy = (Pose*)((byte*)copies + pointers);
        for (int i = 0; i < slots.Count; i++, copy++) {
            var pose = PoseOf(slots[i]);
            copies[i] = pose == null ? null : copy;
            if (pose == null) continue;
            *copy = *Pose.Fresh(pose);
            copy->Parent = null;                        // its world values stand for themselves
        }
        return copies;
    }

    static Pose* PoseOf(Transform? transform) => transform.Alive() ? transform.Pose : null;
}
