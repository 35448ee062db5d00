using Client.Base;
using Client.Stage;
using Engine;
using Engine.Scenes;
using Vexmoor;

namespace Client.UI;

/// <summary>An element of a pool that goes back there by itself after some time.</summary>
public sealed partial class UI_Live2d : Component, IRenewed {
    const int KindOfUI = 2;

    /// <summary>Its number in the pool; -1: none yet.</summary>
    public int iHandleId = -1;
    /// <summary>Milliseconds.</summary>
    [Stored] public int m_iTotalTime = 2000;

    float m_fStartProcessTime;
    bool m_bActive;

    static float Now => UT_TimeManager.Instance?.m_fProcessTime ?? 0;

    /// <summary>Tells it its number in the pool; its time begins anew.</summary>
    public void SetHandleId(int id) {
        if (id < 1 || id == iHandleId) return;
        iHandleId = id;
        Begin();
    }

    public partial void Renew();

    void Begin() => (m_bActive, m_fStartProcessTime) = (true, Now);

    protected override void OnStart() => Begin();

    protected override void OnLateUpdate() {
        if (!m_bActive || iHandleId < 1 || (Now - m_fStartProcessTime) * 1000 < m_iTotalTime) return;
        int id = iHandleId;
        (m_bActive, iHandleId) = (false, -1);
        RD_RenderSetting.DeallocByID.Tell(KindOfUI, id, false);
    }
}
