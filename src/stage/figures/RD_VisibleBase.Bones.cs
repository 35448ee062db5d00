using System.Numerics;
using Engine;
using Engine.Scenes;

namespace Client.Stage;

// Its bones, and the nodes that things hang on.
public partial class RD_VisibleBase {
    [Stored] public List<Transform> m_kBoneTransList = [];
    /// <summary>Scripts may keep here what they like; a figure needs none.</summary>
    public object? m_animControllerPb;

    protected readonly Dictionary<string, Transform> m_kBoneTransMap = [];
    protected Transform? m_kUnitRootTransform;
    protected Vector3 m_kSeatLocalOffset;
    protected bool m_bFixedOffsetDirty;
    Transform? m_kDBodyBone, m_kDHeadPointBone;
    [Kept("as its template says")] float? m_fBodyBindPoseY, m_fHeadPointBindPoseY;
    bool hasBones;

    /// <summary>Nodes that keep still while the figure moves, for effects that shall not tremble with it.</summary>
    public Transform? m_kRootFixedBone { get; private set; }
    public Transform? m_kBodyFixedBone { get; private set; }
    public Transform? m_kHeadFixedBone { get; private set; }
    public bool m_bHasRootFixedBone => m_kRootFixedBone.Alive();
    public bool m_bHasBodyFixedBone => m_kBodyFixedBone.Alive();
    public bool m_bHasHeadFixedBone => m_kHeadFixedBone.Alive();
    protected bool HasFixedBones => m_bHasRootFixedBone || m_bHasBodyFixedBone || m_bHasHeadFixedBone;

    /// <summary>A node by its number in the list of the scripts; the figure itself when it has none of that name.</summary>
    public virtual Transform GetBoneTrans(int index) => GetBoneTrans(BindName(index));

    /// <summary>A node by its name or path; the figure itself when there is none.</summary>
    public virtual Transform GetBoneTrans(string name) {
        if (GetRealBoneTrans(name) is { } known) return known;
        return name.Length > 0 && Transform.Find(name) is { } found ? found : Transform;         // looked for each time: parts go to others
    }

    /// <summary>A node by its number; none when the figure has none of that name.</summary>
    public virtual Transform? GetRealBoneTrans(int index) => GetRealBoneTrans(BindName(index));
    public virtual Transform? GetRealBoneTrans(string name) => m_kBoneTransMap.TryGetValue(name, out var bone) && bone.Alive() ? bone : null;

    /// <summary>A node of one of its parts, such as the mount, by its number; a plain figure has no parts.</summary>
    public virtual Transform? GetPartBoneTrans(int index, RoleModelPartType eRolePart) => GetPartBoneTrans(BindName(index), eRolePart);
    public virtual Transform? GetPartBoneTrans(string name, RoleModelPartType eRolePart) => null;
    public virtual Transform? GetRealPartBoneTrans(int index, RoleModelPartType eRolePart) => GetRealPartBoneTrans(BindName(index), eRolePart);
    public virtual Transform? GetRealPartBoneTrans(string name, RoleModelPartType eRolePart) => null;

    static string BindName(int index) => NameOf(RD_Utils.m_kBindIndexMappingNameList, index);

    // Once; a copy that is made inactive gets here before its first callback.
    void FindBones() {
        if (hasBones) return;
        hasBones = m_kBoneTransList.Count > 0;
        foreach (var bone in m_kBoneTransList) if (bone.Alive()) m_kBoneTransMap.TryAdd(bone.Name, bone);
        m_kRootFixedBone = GetRealBoneTrans(DRootFixed);
        m_kBodyFixedBone = GetRealBoneTrans(DBodyFixed);
        m_kHeadFixedBone = GetRealBoneTrans(DHeadPointFixed);
        (m_kDBodyBone, m_kDHeadPointBone) = (GetRealBoneTrans(DBody), GetRealBoneTrans(DHeadPoint));
        m_fBodyBindPoseY ??= m_kDBodyBone?.LocalPosition.Y;             // later they may be where the last user has left them
        m_fHeadPointBindPoseY ??= m_kDHeadPointBone?.LocalPosition.Y;
    }

    // ---- nodes that keep still ----

    protected void _reparentFixedBonesToRoot() { if (m_kUnitRootTransform.Alive()) HangFixedBones(m_kUnitRootTransform); }

    void _restoreFixedBonesOriginalParent() {
        m_kSeatLocalOffset = Vector3.Zero;
        HangFixedBones(Transform);
        m_kUnitRootTransform = null;
    }

    void HangFixedBones(Transform root) {
        if (m_bHasRootFixedBone) {
            m_kRootFixedBone!.SetParent(root);
            m_kRootFixedBone.SetLocalPose(Vector3.Zero, Quaternion.Identity);
        }
        Hang(m_kBodyFixedBone, m_fBodyBindPoseY);
        Hang(m_kHeadFixedBone, m_fHeadPointBindPoseY);

        void Hang(Transform? bone, float? height) {
            if (!bone.Alive()) return;
            bone.SetParent(root);
            bone.SetLocalPose(new(0, height ?? 0, 0), Quaternion.Identity);
            bone.LocalScale = Vector3.One;
        }
    }

    protected void _refreshFixedBoneOffsets() {
        m_bFixedOffsetDirty = false;
        if (!m_kUnitRootTransform.Alive()) return;
        if (m_bHasBodyFixedBone) m_kBodyFixedBone!.LocalPosition = m_kSeatLocalOffset + new Vector3(0, m_fBodyBindPoseY ?? 0, 0);
        if (m_bHasHeadFixedBone) m_kHeadFixedBone!.LocalPosition = m_kSeatLocalOffset + new Vector3(0, m_fHeadPointBindPoseY ?? 0, 0);
    }
}
