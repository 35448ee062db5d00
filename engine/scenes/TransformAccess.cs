using System.Runtime.CompilerServices;

namespace Engine.Scenes;

/// <summary>Work on many transforms, several of them at the same time.</summary>
public interface ITransformJob {
    /// <summary>Does the work for the transform of one slot.</summary>
    void Run(int index, TransformAccess transform);
}

/// <summary>A transform as a job sees it. Only a job that was scheduled with "writes" may set anything.</summary>
public readonly unsafe struct TransformAccess {
    readonly Pose* pose;
    readonly bool writes;

    internal TransformAccess(Pose* pose, bool writes) {
        this.pose = pose;
        this.writes = writes;
    }

    /// <summary>The place within the parent.</summary>
    public Vector3 LocalPosition { get => pose->Position; set => Change()->Position = value; }
    /// <summary>The turn within the parent.</summary>
    public Quaternion LocalRotation { get => pose->Rotation; set => Change()->Rotation = value; }
    /// <summary>The size within the parent.</summary>
    public Vector3 LocalScale { get => pose->Scale; set => Change()->Scale = value; }
    /// <summary>Sets place and turn within the parent.</summary>
    public void SetLocalPose(Vector3 position, Quaternion rotation) {
        var changed = Change();
        changed->Position = position;
        changed->Rotation = rotation;
    }

    /// <summary>The place in the world.</summary>
    public Vector3 Position {
        get => Pose.WorldOf(pose).C3.AsVector3();
        set => Change()->Position = pose->Parent == null ? value : Pose.ToLocal(Pose.WorldOf(pose->Parent), Pose.WorldRotationOf(pose->Parent), value);
    }
    /// <summary>The turn in the world.</summary>
    public Quaternion Rotation {
        get => Pose.WorldRotationOf(pose);
        set => Change()->Rotation = pose->Parent == null ? value : Quaternion.Conjugate(Pose.WorldRotationOf(pose->Parent)) * value;
    }
    /// <summary>From its own space to the world.</summary>
    public Matrix4 LocalToWorld => Pose.WorldOf(pose);

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    Pose* Change() {
        if (!writes) throw new InvalidOperationException("The job was scheduled without writes");
        Pose.Mark(pose);
        return pose;
    }
}
