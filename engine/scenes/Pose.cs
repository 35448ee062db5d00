using System.Runtime.InteropServices;

namespace Engine.Scenes;

/// <summary>
/// Where one transform stands. Poses lie in native memory and never move, so jobs and children reach them by address.
/// A write stores the local value and raises one counter; a read of a world value brings the parents up to date first.
/// </summary>
unsafe struct Pose {
    public Quaternion Rotation;
    public Vector3 Position;
    public uint Checked;
    public Vector3 Scale;
    public uint Version;
    public Pose* Parent;                                // of a free pose: the next free one
    public uint ParentVersion;
    public ushort Written;
    public ushort Guarded;                              // somebody counts on it to stand still
    public Quaternion WorldRotation;
    public Matrix4 World;

    /// <summary>Rises with every write to any pose.</summary>
    public static uint Writes = 1;

    /// <summary>Rises with every write that went past the transforms: those of jobs and animators.</summary>
    public static uint BulkWrites;

    /// <summary>A guarded pose was written. It is guarded no longer, so whoever counts on any looks at them all, and takes this back.</summary>
    public static volatile bool IsDisturbed;

    const int ChunkSize = 1024;
    static Pose* free;

    /// <summary>What destroyed transforms point at: the pose of the origin, set back after each frame.</summary>
    public static readonly Pose* Lost = (Pose*)NativeMemory.AlignedAlloc((nuint)sizeof(Pose), 64);

    static Pose() => ResetLost();

    public static void ResetLost() => Lost->Clear();

    public static Pose* Take() {
        if (free == null) {
            var chunk = (Pose*)NativeMemory.AlignedAlloc((nuint)(sizeof(Pose) * ChunkSize), 64);
            for (int i = ChunkSize - 1; i >= 0; i--) { chunk[i].Version = 0; chunk[i].Parent = free; free = chunk + i; }
        }
        var p = free;
        free = p->Parent;
        p->Clear();
        return p;
    }

    public static void Give(Pose* p) { p->Parent = free; free = p; }

    /// <summary>Marks a write, after the value is stored.</summary>
    public static void Touch(Pose* p) { Mark(p); Writes++; }

    /// <summary>Marks one of many; also from jobs. <see cref="TouchMany"/> follows.</summary>
    public static void Mark(Pose* p) {
        p->Written = 1;
        if (p->Guarded != 0) Disturb(p);
    }

    static void Disturb(Pose* p) { p->Guarded = 0; IsDisturbed = true; }

    /// <summary>From now on <see cref="IsDisturbed"/> tells when the pose may have another place in the world.</summary>
    public static void Guard(Pose* p) { for (; p != null; p = p->Parent) p->Guarded = 1; }

    /// <summary>Marks that many were written, each of which says so itself.</summary>
    public static void TouchMany() { Writes++; BulkWrites++; }

    /// <summary>The same pose with its world values up to date.</summary>
    public static Pose* Fresh(Pose* p) { if (p->Checked != Writes) Refresh(p); return p; }

    static void Refresh(Pose* p) {
        if (TransformJobs.AreWriting) TransformJobs.Finish();
        var up = p->Parent;
        if (up != null && Fresh(up)->Version != p->ParentVersion) { p->ParentVersion = up->Version; p->Written = 1; }
        if (p->Written != 0) {
            p->Written = 0;
            p->Version++;
            var local = Matrix4.Pose(p->Position, p->Rotation, p->Scale);
            if (up == null) { p->World = local; p->WorldRotation = p->Rotation; }
            else { p->World = up->World * local; p->WorldRotation = up->WorldRotation * p->Rotation; }
        }
        p->Checked = Writes;
    }

    /// <summary>A point of the world in the space of a pose, scale included.</summary>
    public static Vector3 ToLocal(in Matrix4 world, Quaternion worldRotation, Vector3 point) {
        if (world.Determinant3 != 0 && world.Inverse.Point(point) is var local && float.IsFinite(local.X + local.Y + local.Z)) return local;
        return Quaternion.Conjugate(worldRotation).Turn(point - world.C3.AsVector3());           // flat: the way that is left
    }

    /// <summary>What <see cref="Fresh"/> would bring, without writing anything: for jobs, which share the parents.</summary>
    public static Matrix4 WorldOf(Pose* p) {
        if (p->IsFresh) return p->World;
        var local = Matrix4.Pose(p->Position, p->Rotation, p->Scale);
        return p->Parent == null ? local : WorldOf(p->Parent) * local;
    }

    /// <summary>The turn in the world as <see cref="Fresh"/> would bring it, without writing anything.</summary>
    public static Quaternion WorldRotationOf(Pose* p) =>
        p->IsFresh ? p->WorldRotation : p->Parent == null ? p->Rotation : WorldRotationOf(p->Parent) * p->Rotation;

    readonly bool IsFresh => Written == 0 && (Parent == null || Parent->Version == ParentVersion && Parent->IsFresh);

    // The version goes on rising when a pose is used again, so nobody takes a new object's pose for an old one.
    void Clear() {
        uint version = Version;
        this = default;
        Version = version;
        Rotation = Quaternion.Identity;
        Scale = Vector3.One;
        Written = 1;
        Writes++;
    }
}
