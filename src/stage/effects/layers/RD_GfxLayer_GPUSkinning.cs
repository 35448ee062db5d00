/*
 * Switches pairs of animators and renderers on and off with the layer. Init checks that both lists
 * exist and are equally long; if not, it drops the animator list, and Switch then leaves the
 * figures as they are. HideRenderer needs the renderers alone, so it still works after lists of
 * different length.
 */
using Engine;
using Engine.Graphics;
using Engine.Motion;

namespace Client.Stage;

/// <summary>Animated figures in an effect: each animator has the renderer at the same place of the other list.</summary>
public sealed partial class RD_GfxLayer_GPUSkinning : RD_GfxLayerBase {
    [Stored] public List<Animator>? m_kGPUAnimPlayerList;
    [Stored] public List<Renderer>? m_kMeshRendererList;

    public override void Init() {
        base.Init();
        if (m_kGPUAnimPlayerList == null) Log.Error($"特效 {m_kGfxName} Layer_GPUSkinning GPUAnimPlayerList Is Nil", this);
        if (m_kMeshRendererList == null) {
            Log.Error($"特效 {m_kGfxName} Layer_GPUSkinning MeshRendererList Is Nil", this);
            m_kGPUAnimPlayerList = null;
        } else if (m_kGPUAnimPlayerList != null && m_kGPUAnimPlayerList.Count != m_kMeshRendererList.Count) {
            // Null keeps Switch from running: with 3 animators and 2 renderers it would reach past
            // the end of the renderers at index 2.
            m_kGPUAnimPlayerList = null;
            Log.Error($"特效 {m_kGfxName} Layer_GPUSkinning RendererList和GPUSkinningList 不匹配", this);
        }
    }

    public override void Active(float fAnimationLength) {
        Switch(true);
        base.Active(fAnimationLength);
    }

    public override void Deactive() {
        base.Deactive();
        Switch(false);
    }

    /// <summary>
    /// Stays false even if the flags for camera, movement, rotation or scale have set bNeedUpdate.
    /// </summary>
    public override bool GetNeedUpdate() => false;

    /// <summary>Hides the figures from one place of the list to another.</summary>
    public void HideRenderer(int iStartIdx, int iEndIdx) {
        if (m_kMeshRendererList == null) {
            Log.Error($"特效 {m_kGfxName} Layer_GpuSkining: RendererList is Null", this);
            return;
        }
        // Both ends are included. In a list of 4, 1 to 3 hides three figures, while 1 to 4 is
        // logged and hides none.
        if (iEndIdx < iStartIdx || iStartIdx < 0 || iEndIdx >= m_kMeshRendererList.Count) {
            Log.Error($"特效 {m_kGfxName} Layer_GpuSkining:HideRenderer 无效参数 Start:{iStartIdx}  End:{iEndIdx}  RenderListLen:{m_kMeshRendererList.Count} ", this);
            return;
        }
        // The animators stay enabled, and the next Active shows the figures again through Switch.
        for (int i = iStartIdx; i <= iEndIdx; i++) if (m_kMeshRendererList[i].Alive()) m_kMeshRendererList[i].Enabled = false;
    }

    void Switch(bool on) {
        if (m_kGPUAnimPlayerList == null || m_kMeshRendererList == null) return;
        for (int i = 0; i < m_kGPUAnimPlayerList.Count; i++) {
            // Either half of a pair may be destroyed; the other one is still switched.
            if (m_kMeshRendererList[i].Alive()) m_kMeshRendererList[i].Enabled = on;
            if (m_kGPUAnimPlayerList[i].Alive()) m_kGPUAnimPlayerList[i].Enabled = on;
        }
    }
}
