using Engine.Graphics;
using Vexmoor.Runtime.Resource;

namespace Client.Stage;

/// <summary>Gives a part of a figure a bright rim, as when it is chosen or hit.</summary>
public sealed class RD_Fresnel {
    static readonly ObjectPool<RD_Fresnel> s_kPool = new(static () => new(), null, null, null, 32, 256);

    bool m_bOnFresnel;
    RD_Renderer? m_kRdRender;

    public static RD_Fresnel Acquire(RD_Renderer kRdRender) {
        var rim = s_kPool.Get();
        rim.OnInit(kRdRender);
        return rim;
    }

    /// <summary>Takes a rim that still shines away.</summary>
    public static void Release(RD_Fresnel? fresnel) {
        if (fresnel == null) return;
        if (fresnel.m_kRdRender == null) throw new InvalidOperationException("This rim has been given back already");
        if (fresnel.m_bOnFresnel) fresnel.CancleFresnel();
        fresnel.m_kRdRender = null;
        s_kPool.Recycle(fresnel);
    }

    public void OnInit(RD_Renderer kRdRender) => m_kRdRender = kRdRender;

    /// <summary>By the number of a group. Materials that the group leaves out stay as they are.</summary>
    public void ApplyFresnel(int iId, int eType) {
        if (RD_Utils.GetFresnelParamGroup(iId) is not { } group || m_kRdRender == null) return;
        m_bOnFresnel = true;
        for (int i = 0; i < Math.Min(group.m_kFresnelParamList.Count, m_kRdRender.m_kMaterials.Count); i++) {
            var (rim, material) = (group.m_kFresnelParamList[i], m_kRdRender.m_kMaterials[i]);
            if (!rim.m_bDeactive && Rim.IsFor(material)) m_kRdRender.SetRim(material, new(1, rim.m_kColor, rim.m_fOffset, rim.m_fScale));
        }
    }

    public void CancleFresnel() {
        m_bOnFresnel = false;
        if (m_kRdRender == null) return;
        foreach (var material in m_kRdRender.m_kMaterials) if (Rim.IsFor(material)) m_kRdRender.SetRim(material, m_kRdRender.RimOf(material) with { On = 0 });
    }
}
