using Client.Base;
using Engine;

namespace Client.Stage;

// Effects that hang on it.
public partial class RD_VisibleBase {
    // With the number that each had then: with another one it serves somebody else.
    List<(RD_Gfx Gfx, long Handle)>? m_kAttachedGfxList;

    /// <summary>Hangs an effect on a bone; without such a bone it stays where it is. It ends with the figure.</summary>
    public virtual void AddAttachedGfx(RD_Gfx? gfx, int boneIndex) {
        if (!gfx.Alive() || AttachedGfxs().Contains(gfx)) return;
        bool isStill = false;
        if (gfx.CacheRdVisibleTransReal(this, boneIndex)) {
            isStill = gfx.m_cachedTrans == m_kRootFixedBone || gfx.m_cachedTrans == m_kBodyFixedBone || gfx.m_cachedTrans == m_kHeadFixedBone;
            gfx.SetCachedTransParent(false);
            gfx.ResetTransform();
        }
        gfx.Active();
        Own(gfx, true, isStill);
    }

    /// <summary>It is seen where the figure is, and what hangs on that goes on with it.</summary>
    internal void Own(RD_Gfx gfx, bool hangs, bool isStill = false) {
        if (hangs) (m_kAttachedGfxList ??= []).Add((gfx, gfx.gfxHandleId));
        bool isShown = m_kRenderer.Alive()
            ? m_kRenderer.GetRenderer() is not { } shown || shown.SceneObject.Layer != UT_Layer.ID_HIDE
            : IsVisible();
        gfx.SetVisible(isShown, GetDefaultLayer());
        gfx.EnableShearMatrix(isStill || !m_bEnableShearMatrix ? -1 : m_lUuid);
        gfx.SetCasterTag(m_bCanShearMatrix || this is RD_Visible_Animator { m_bPreviewMode: true } ? GfxCasterTag.Self : GfxCasterTag.Scene);
    }

    public virtual void ReleaseAttachedGfxs() {
        foreach (var gfx in AttachedGfxs()) RD_GfxManager.Instance.UnRegisterGfx(gfx.gfxHandleId, false);
        m_kAttachedGfxList?.Clear();
    }

    /// <summary>Those that still belong to it.</summary>
    protected AttachedEffects AttachedGfxs() => new(m_kAttachedGfxList);

    protected readonly struct AttachedEffects(List<(RD_Gfx Gfx, long Handle)>? all) {
        public Each GetEnumerator() => new(all);

        public bool Contains(RD_Gfx gfx) {
            foreach (var other in this) if (other == gfx) return true;
            return false;
        }

        public struct Each(List<(RD_Gfx Gfx, long Handle)>? all) {
            int at = all?.Count ?? 0;

            public RD_Gfx Current { get; private set; } = null!;

            // From the end, so that what has gone can be dropped on the way.
            public bool MoveNext() {
                while (--at >= 0) {
                    var (gfx, handle) = all![at];
                    if (gfx.Alive() && gfx.gfxHandleId == handle) {
                        Current = gfx;
                        return true;
                    }
                    all.RemoveAt(at);
                }
                return false;
            }
        }
    }
}
