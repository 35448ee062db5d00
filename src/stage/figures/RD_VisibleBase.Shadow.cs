/*
 * Shows a figure's ground shadow in one of two ways: through RoleShadowManager together with
 * others, or through the renderer of its own shadow node. _initShadow finds that node once and
 * switches the shadow on each time it runs; later changes pass through SetShadowActive, which
 * ignores figures without a shadow. The colour is remembered whichever way is in use, so it
 * survives a switch between them.
 */
using System.Numerics;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

// The soft shadow at its feet: drawn together with those of all others, or an object of its own.
public partial class RD_VisibleBase {
    static readonly ValueName colour = "_BaseColor";

    protected static readonly Quaternion ShadowDefaultQuaternion = Quaternion.Euler(90, 0, 0);

    [Stored] public Transform? m_kShadow;
    /// <summary>It is drawn together with others; else by a renderer of its own.</summary>
    [Stored] public bool m_bSupportInstShadow {
        get;
        set {
            if (field == value) return;
            // Goes before the assignment, because _setShadowActive looks at the old value to know
            // which way of drawing has to be ended.
            if (m_bIsNotInPool) SetShadowActive(false);
            field = value;
            if (!m_bIsNotInPool || !m_bHasShadow) return;
            TakeShadowMaterial();
            RefreshShadowActive();
        }
    } = true;

    bool bIsShadowInited;
    Renderer? m_kShadowRenderer;
    Material? m_kShadowMaterial;
    Colour m_kShadowMaterialColor = Colour.White;
    /// <summary>
    /// Negative while no index is given; then a change of alpha isn't passed on to the manager.
    /// </summary>
    int m_ShadowIndex = -1;

    public Transform? Shadow => m_kShadow;
    public bool m_bHasShadow { get; private set; }

    public void SetShadowActive(bool active) { if (m_bHasShadow) _setShadowActive(active); }

    /// <summary>It sits on something whose shadow stands for both.</summary>
    protected virtual bool IsSeated => false;

    protected void RefreshShadowActive() => SetShadowActive(IsShown && !m_bIsDeactivate && !IsSeated);

    void _initShadow() {
        if (!bIsShadowInited) {
            bIsShadowInited = true;
            if (!m_kShadow.Alive()) m_kShadow = Transform.Find(ShadowName);
            if (m_kShadow.Alive()) {
                // From here on the renderer's Enabled decides whether the shadow is seen, not the
                // node.
                m_kShadow.SceneObject.Active = true;
                m_kShadowRenderer = m_kShadow.SceneObject.Get<Renderer>();
            }
            m_bHasShadow = m_kShadowRenderer.Alive();
        }
        TakeShadowMaterial();
        SetShadowActive(true);
    }

    void TakeShadowMaterial() {
        // The own material is taken only when its own renderer first needs it, and kept for later
        // switches.
        if (!m_bHasShadow || m_bSupportInstShadow || m_kShadowMaterial.Alive()) return;
        m_kShadowMaterial = m_kShadowRenderer!.OwnMaterial();
        _setShadowColor(m_kShadowMaterialColor);
    }

    void _setShadowActive(bool active) {
        if (!m_bSupportInstShadow) {
            if (m_kShadowRenderer.Alive()) m_kShadowRenderer.Enabled = active;
            return;
        }
        // Off even when the shadow is wanted, or it would be drawn twice.
        if (m_kShadowRenderer.Alive()) m_kShadowRenderer.Enabled = false;
        if (active) RoleShadowManager.AddTransform(this);
        else RoleShadowManager.RemoveTransform(this);
    }

    protected void _setShadowColor(Colour color) {
        if (m_kShadowMaterial.Alive()) m_kShadowMaterial.SetColour(colour, color);
        m_kShadowMaterialColor = color;
        if (m_ShadowIndex >= 0) RoleShadowManager.UpdateAlpha(m_ShadowIndex, color.A);
    }

    /// <summary>How much of it is left beside somebody whose materials fade by themselves.</summary>
    internal void FadeShadow(float alpha) => _setShadowColor(m_kShadowMaterialColor with { A = alpha });

    /// <summary>Lays it flat below the figure, however that leans.</summary>
    internal virtual void _refreshShadowTransform() {
        // Built from the parent's pose and not from the figure's Transform, which Simulate2D
        // tilts.
        if (m_bHasShadow && m_kShadow.Alive()) m_kShadow.SetPose(m_kParentPosition, m_kParentRotation * ShadowDefaultQuaternion);
    }

    // ---- for those who draw them together ----

    public Vector3 ShadowPosition() => m_kShadow.Alive() ? m_kShadow.Position : default;
    public Vector3 ShadowEularAngles() => m_kShadow.Alive() ? m_kShadow.EulerAngles : default;
    public Quaternion ShadowRotation() => m_kShadow.Alive() ? m_kShadow.Rotation : Quaternion.Identity;
    public float ShadowAlpha() => m_kShadowMaterialColor.A;
    public Transform? GetShadowTransform() => m_kShadow;
    /// <summary>
    /// A negative layer from the renderer falls back to the figure's own.
    /// </summary>
    public int ShadowLayer() => m_kRenderer.Alive() && m_kRenderer.GetDefaultLayer() is >= 0 and var layer ? layer : GetDefaultLayer();
    public void SetShadowIndex(int index) => m_ShadowIndex = index;

    public Vector3 ShadowScale() {
        if (!m_kShadow.Alive()) return default;
        var scale = m_kShadow.WorldScale;
        float wide = Math.Max(scale.X, scale.Y);
        // A Z below the wider of X and Y becomes half of that: (2, 3, 1) gives Z 1.5, while (2, 3,
        // 4) stays. It can also shrink: (2, 2, 1.5) gives Z 1.
        return scale.Z < wide ? scale with { Z = wide / 2 } : scale;
    }
}
