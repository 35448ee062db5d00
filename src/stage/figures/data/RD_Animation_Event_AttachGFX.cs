using MemoryPack;
using Vexmoor;

namespace Client.Stage;

/// <summary>An effect that comes at a time within a state, and moves by curves while its time lasts.</summary>
[MemoryPackable]
public sealed partial class RD_Animation_Event_AttachGFX : RD_Animation_Event_Base {
    public RD_GfxAttachedConfig? m_kAttachedConfig;
    /// <summary>The curves as they are written, called "Transform|PosX" and so on.</summary>
    public List<RD_AnimationData_1DCurve?>? m_kAnimationDataList_1D = [];
    /// <summary>It goes when the state ends.</summary>
    public bool m_bClearWhenAnimationEnd;
    public int m_iGfxID;
    public RD_AnimationData_1DCurve?
        m_kAnimationData_PosX, m_kAnimationData_PosY, m_kAnimationData_PosZ, m_kAnimationData_RotX, m_kAnimationData_RotY, m_kAnimationData_RotZ,
        m_kAnimationData_RotSelfX, m_kAnimationData_RotSelfY, m_kAnimationData_RotSelfZ, m_kAnimationData_ScaleUniform;

    /// <summary>Finds the curves by their names.</summary>
    public override void Init() {
        m_kAnimationData_PosX = m_kAnimationData_PosY = m_kAnimationData_PosZ = null;
        m_kAnimationData_RotX = m_kAnimationData_RotY = m_kAnimationData_RotZ = null;
        m_kAnimationData_ScaleUniform = null;
        foreach (var curve in m_kAnimationDataList_1D ?? []) {
            ReadOnlySpan<char> name = curve?.m_kDataName;
            int bar = name.IndexOf('|');
            if (bar < 0 || name[(bar + 1)..].Contains('|')) GS_Debug.LogError("AnimationData Have Error Name " + curve?.m_kDataName);
            else if (name[..bar] is "Transform") Take(name[(bar + 1)..], curve!);
        }
    }

    void Take(ReadOnlySpan<char> channel, RD_AnimationData_1DCurve curve) {
        switch (channel) {
            case "PosX": m_kAnimationData_PosX = curve; break;
            case "PosY": m_kAnimationData_PosY = curve; break;
            case "PosZ": m_kAnimationData_PosZ = curve; break;
            case "RotX": m_kAnimationData_RotX = curve; break;
            case "RotY": m_kAnimationData_RotY = curve; break;
            case "RotZ": m_kAnimationData_RotZ = curve; break;
            case "ScaleUniform": m_kAnimationData_ScaleUniform = curve; break;
        }
    }
}
