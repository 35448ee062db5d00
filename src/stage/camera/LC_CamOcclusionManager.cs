using System.Numerics;
using Client.Base;
using Engine;
using Engine.Collisions;
using Engine.Maths;
using Engine.Scenes;
using Game.Collider;
using Vexmoor.Base;

namespace Client.Stage;

/// <summary>Tells the scripts which monsters and people stand between the camera and the player.</summary>
public sealed class LC_CamOcclusionManager : Singleton<LC_CamOcclusionManager> {
    const float Width = 15, Beyond = 5;                 // of the box that is searched
    const int UsualInterval = 2;

    /// <summary>Hears the number of an entity, and whether it is in the way: true at every look, false once.</summary>
    public Action<long, bool>? m_OnOcclusionChange;

    readonly List<Collider> m_kColliderBufferArr = new(100);
    readonly HashSet<long> m_kExcludeIdSet = [];
    HashSet<long> m_kPreviousCollidersSet = [], m_kCurrentCollidersSet = [];
    int m_iDetectionInterval = UsualInterval, m_iFrameCounter;
    bool m_bEnable;
    Transform? m_kPlayer;

    public void OnTargetCreate() {
        m_kPlayer = LC_WorldManager.Instance.GetPlayer();
        m_bEnable = true;
    }

    /// <summary>Nobody is in the way any more.</summary>
    public void OnTargetRemove() {
        (m_kPlayer, m_bEnable, m_iFrameCounter) = (null, false, 0);
        var last = m_kPreviousCollidersSet;
        (m_kPreviousCollidersSet, m_kCurrentCollidersSet) = ([], []);
        m_kExcludeIdSet.Clear();
        foreach (long id in last) m_OnOcclusionChange.Tell(id, false);
    }

    /// <summary>The scripts end, and their player with them.</summary>
    internal void ForgetScripts() {
        OnTargetRemove();
        m_iDetectionInterval = UsualInterval;
    }

    /// <summary>More of those who are never told of, until the player goes.</summary>
    public void SetExcludeIdList(List<long> ids) => m_kExcludeIdSet.UnionWith(ids);

    /// <summary>Looks at every n-th call only.</summary>
    public void SetDetectionInterval(int n) => m_iDetectionInterval = Math.Max(n, 1);

    public bool GetCurStatus() => m_bEnable;

    /// <summary>Every second frame.</summary>
    public void LateUpdate() {
        if (!m_bEnable || !m_kPlayer.Alive() || LC_WorldManager.Instance.m_kMainCameraTr is not { } camera || ++m_iFrameCounter < m_iDetectionInterval) return;
        m_iFrameCounter = 0;
        Detect(camera.Position, m_kPlayer.Position);
    }

    void Detect(Vector3 eye, Vector3 player) {
        var way = player - eye;
        var box = Probe.Box(new Vector3(Width, Width, way.Length() + Beyond) / 2, Quaternion.Look(way.Normalized(), Vector3.UnitY));
        var (last, now) = (m_kPreviousCollidersSet, m_kCurrentCollidersSet);
        now.Clear();
        int characters = UT_Layer.MASK_MONSTER | UT_Layer.MASK_NPC;
        foreach (var collider in Physics.Overlap(box, eye + way / 2, characters, triggers: false, most: 100, into: m_kColliderBufferArr))
            if (CP_ColliderBase.GetColliderBase(collider) is { m_iUUID: not 0 and var id } && !m_kExcludeIdSet.Contains(id)) now.Add(id);
        (m_kPreviousCollidersSet, m_kCurrentCollidersSet) = (now, last);
        // Who hears it may end all this, and begin anew.
        foreach (long id in now) if (m_kPreviousCollidersSet == now) m_OnOcclusionChange.Tell(id, true);
        foreach (long id in last) if (m_kPreviousCollidersSet == now && !now.Contains(id)) m_OnOcclusionChange.Tell(id, false);
    }
}
