using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Engine.UI;

namespace Client.UI;

/// <summary>Fills a graphic with soft edges, round or along a side. Its material has the shader "UI/UIFillSoft"; each graphic gets a copy of its own.</summary>
public sealed partial class CP_UIFillSoftController : Component, IMaterialModifier {
    /// <summary>How it fills.</summary>
    public enum ProgressMode { Radial, Linear }
    /// <summary>The way of a linear one.</summary>
    public enum LinearDirection { LeftToRight, RightToLeft, BottomToTop, TopToBottom }

    static readonly ValueName modeName = "_ProgressMode", progressName = "_Progress", edgeName = "_SoftEdge",
        startSoftName = "_StartSoft", endSoftName = "_EndSoft",
        angleName = "_StartAngle", clockwiseName = "_Clockwise", directionName = "_LinearDirection", gradientName = "_GradientTex";

    [Stored] public ProgressMode m_eMode;
    [Stored] public float m_fProgress = 0.5f, m_fSoftEdge = 0.05f;
    [Stored] public bool m_bStartSoft = true, m_bEndSoft = true;
    [Stored] public float m_fStartAngle = 90;
    [Stored] public bool m_bClockwise = true;
    [Stored] public LinearDirection m_eLinearDirection;
    /// <summary>Its colours from the start to the end.</summary>
    [Stored] public Texture2D? m_kGradientTex;
    /// <summary>None: the one on its object.</summary>
    [Stored] public Graphic? m_kGraphic;

    Material? m_kModifiedMaterial;

    /// <summary>How full it is, 0 to 1.</summary>
    public void SetProgress(float f) => Set(ref m_fProgress, Calc.Clamp(f, 0, 1));
    public float GetProgress() => m_fProgress;
    /// <summary>Where a round one begins, in degrees.</summary>
    public void SetStartAngle(float a) => Set(ref m_fStartAngle, Calc.Clamp(a - MathF.Floor(a / 360) * 360, 0, 360));
    public float GetStartAngle() => m_fStartAngle;
    /// <summary>The way of a round one.</summary>
    public void SetClockwise(bool b) => Set(ref m_bClockwise, b);
    public bool GetClockwise() => m_bClockwise;
    /// <summary>How soft it ends, 0 to 0.5.</summary>
    public void SetSoftEdge(float f) => Set(ref m_fSoftEdge, Calc.Clamp(f, 0, 0.5f));
    public float GetSoftEdge() => m_fSoftEdge;
    /// <summary>Whether it begins softly.</summary>
    public void SetStartSoft(bool b) => Set(ref m_bStartSoft, b);
    public bool GetStartSoft() => m_bStartSoft;
    /// <summary>Whether it ends softly.</summary>
    public void SetEndSoft(bool b) => Set(ref m_bEndSoft, b);
    public bool GetEndSoft() => m_bEndSoft;
    /// <summary>The way of a linear one, by its number.</summary>
    public void SetLinearDirection(int i) => Set(ref m_eLinearDirection, (LinearDirection)Calc.Clamp(i, 0, 3));
    public int GetLinearDirection() => (int)m_eLinearDirection;

    /// <inheritdoc/>
    public Material Modify(Material material) {
        if (!Enabled || !material.HasShader || material.Shader.Name != "UI/UIFillSoft") return material;
        if (m_kModifiedMaterial.Alive() && m_kModifiedMaterial.Shader != material.Shader) m_kModifiedMaterial.DestroyNow();
        if (!m_kModifiedMaterial.Alive()) m_kModifiedMaterial = material.Copy();
        var own = m_kModifiedMaterial;
        own.SetFloat(modeName, (int)m_eMode);
        own.SetFloat(progressName, m_fProgress);
        own.SetFloat(edgeName, m_fSoftEdge);
        own.SetFloat(startSoftName, m_bStartSoft ? 1 : 0);
        own.SetFloat(endSoftName, m_bEndSoft ? 1 : 0);
        own.SetFloat(angleName, m_fStartAngle);
        own.SetFloat(clockwiseName, m_bClockwise ? 1 : 0);
        own.SetFloat(directionName, (int)m_eLinearDirection);
        own.SetKeyword("_USE_GRADIENT", m_kGradientTex.Alive());
        if (m_kGradientTex.Alive()) own.SetTexture(gradientName, m_kGradientTex);
        return own;
    }

    protected override void OnEnabled() => Mark();
    protected override void OnDisabled() => Mark();
    protected override void OnDestroyed() { if (m_kModifiedMaterial.Alive()) m_kModifiedMaterial.Destroy(); }

    void Set<T>(ref T field, T value) {
        field = value;
        Mark();
    }

    void Mark() {
        if (!m_kGraphic.Alive()) m_kGraphic = SceneObject.Get<Graphic>();
        m_kGraphic?.MarkMaterial();
    }
}
