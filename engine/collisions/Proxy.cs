using Jitter2.Collision;
using Jitter2.LinearMath;

namespace Engine.Collisions;

/// <summary>A collider as the tree of boxes and the solver know it.</summary>
sealed class Proxy(Collider collider) : IDynamicTreeProxy {
    public readonly Collider Collider = collider;

    /// <summary>It takes part.</summary>
    public bool IsIn;
    /// <summary>It lies where it can be met.</summary>
    public bool IsInTree;
    /// <summary>It takes part, but lies nowhere.</summary>
    public bool IsLost;
    /// <summary>Unique among those that ever took part.</summary>
    public ulong Id;
    /// <summary>The body that carries it.</summary>
    public Carrier? Carrier;
    /// <summary>It was moved or changed since the last step.</summary>
    public bool HasMoved;

    /// <summary>Others in exactly the same box, of which only the first is in the tree.</summary>
    public Proxy? Ahead, Behind;
    /// <summary>The number of the box in which it came.</summary>
    public int KnownAt;

    public Shape Shape;
    public Vector3 Low, High;
    /// <summary>By so much its box in the trees is larger, since it moves.</summary>
    public float Room;
    /// <summary>That box.</summary>
    public Vector3 RoomLow, RoomHigh;
    /// <summary>Where the tree for queries has it.</summary>
    public int Spot;

    /// <summary>Where and how large it was when its body was last weighed.</summary>
    public Vector3 WeighedPlace, WeighedReach;

    /// <summary>On a body that the solver moves, a mesh only answers queries.</summary>
    public bool TouchesBodies => !Shape.IsSurface || Carrier is not { IsKinematic: false };

    public bool Counts(int layers, bool triggers) => (layers >> Collider.SceneObject.Layer & 1) != 0 && (triggers || !Collider.IsTrigger);

    int IDynamicTreeProxy.NodePtr { get; set; }
    int Jitter2.DataStructures.IPartitionedSetIndex.SetIndex { get; set; } = -1;
    JVector IDynamicTreeProxy.Velocity => default;
    JBoundingBox IDynamicTreeProxy.WorldBoundingBox => new(RoomLow.ToSolver(), RoomHigh.ToSolver());
}
