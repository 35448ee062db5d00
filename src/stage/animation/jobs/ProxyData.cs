using System.Numerics;
using Engine.Maths;
using Engine.Native;
using Format;

namespace Vexmoor.DOTSAnimation;

/// <summary>What jobs read and write of one part. The main thread changes it only while none of them runs.</summary>
unsafe struct ProxyData {
    // Its files. They were checked when they were loaded, so jobs follow them without looking.
    public Skeleton.Unmanaged* Skeleton;
    public byte* SkeletonBytes, ClipBytes;
    public AnimationClipInfo.Unmanaged* Clip;
    public int* AnimationBindings;

    // How it plays.
    public float AnimationTime, AnimationSpeed;
    public int UniversalAnimatorID, UpdateFrequency;
    public bool IsLoop, bForceSkipCull, bResetPose;
    public NativeArray<AnimationEvent> Events;

    // Whether it is worth the work: the frames in which a view last saw it, and in which it was last posed.
    public int SeenAt, PosedAt;
    public int DoneAt;                                  // the frame whose pose others may take over: all of it is there
    public ProxyData* WorkedOutBy;                      // in that frame: it, or the one whose pose it has taken over
    public bool IsCulled, IsBehind;                     // IsBehind: its clip went on while nobody saw it

    // Its pose.
    public int BoneCount;
    public BonePose* Pose;
    public Matrix4* BoneMatrices;                       // whoever takes over a pose has them only for his nodes
    public bool HasNodes;                               // that follow its bones
    public CurveIndexCacheShort4* CurveIndexCache;      // three a bone: where its curves were last
    public int SkinMatricesOffset;
    public bool bBoundsDirty;
    public Vector3 boundsCenter, boundsSize;
}

/// <summary>A bone within its parent.</summary>
struct BonePose {
    public Quaternion Rotation;
    public Vector3 Position, Scale;
}

/// <summary>Which keys four curves stood at.</summary>
struct CurveIndexCacheShort4 { public short x, y, z, w; }
