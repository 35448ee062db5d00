using Client.Base;
using Engine;
using Engine.Maths;

namespace Client.Stage;

// How it looks: whether it is seen, on which layer, in which colour, and what the materials of its part do.
public partial class RD_VisibleBase {
    /// <summary>How often it was hidden; it is seen at 0.</summary>
    public int m_iHideCount;
    /// <summary>When it began to dissolve, in seconds of the game.</summary>
    public float fStartDissolveTime;

    protected int m_iDefaultLayer = -1;
    protected Colour m_TempColor = Colour.White;
    protected int m_iFresnelID;
    protected FresnelFunctionType m_eFresnelType;
    protected bool m_bFresnelOpen, m_bFresnelDirty, m_bDissolveOpen;
    /// <summary>What the whole figure was last told to be.</summary>
    protected bool IsShown = true;
    bool m_bEnableFlash;
    float m_fEndFlashTime, m_fDissolveTime = 1;

    // ---- seen or not ----

    public bool IsVisible() => m_iHideCount < 1;

    /// <summary>Hides it. As many calls of <see cref="Show"/> bring it back.</summary>
    public void Hide() { if (m_iHideCount++ == 0) ChangeVisible(false); }

    public void Show() {
        if (m_iHideCount > 0) m_iHideCount--;
        if (m_iHideCount == 0) ChangeVisible(true);
    }

    public virtual void ChangeVisible(bool active) {
        IsShown = active;
        if (m_kRenderer.Alive()) m_kRenderer.SetVisible(active);
        RefreshShadowActive();
        foreach (var gfx in AttachedGfxs()) gfx.SetVisible(active, GetDefaultLayer());
    }

    /// <summary>0 shows it, -1 hides it; a plain visual has no parts to choose.</summary>
    public virtual void HidePart(int partHideMask, int fadeFrame = 0) { if (partHideMask is 0 or -1) ChangeVisible(partHideMask == 0); }

    public void SetRenderEnable(bool enable) {
        m_kRenderer!.SetRenderEnable(enable);
        if (m_kShadowRenderer.Alive()) m_kShadowRenderer.Enabled = enable;
    }

    // ---- layers ----

    public int GetDefaultLayer() => m_iDefaultLayer < 0 ? SceneObject.Layer : m_iDefaultLayer;

    /// <summary>Until it goes back to its pool.</summary>
    public virtual void SetDefaultRenderLayer(int layer) {
        m_iDefaultLayer = layer;
        if (m_kRenderer.Alive()) m_kRenderer.SetDefaultRenderLayer(layer);
        RoleShadowManager.FollowLayer(this);
    }

    public virtual void SetRenderLayer_ForUI(int layer) {
        m_iDefaultLayer = layer;
        if (m_kRenderer.Alive()) m_kRenderer.SetRenderLayer_ForUI(layer);
        RoleShadowManager.FollowLayer(this);
        foreach (var gfx in AttachedGfxs()) gfx.SetRenderLayer_ForUI(layer);
    }

    public virtual void SetRenderLayer(int layer) {
        if (m_kRenderer.Alive()) m_kRenderer.SetRenderLayer(layer);
        foreach (var gfx in AttachedGfxs()) gfx.SetRenderLayer(layer);
    }

    public virtual void ResetRenderLayer() {
        if (m_kRenderer.Alive()) m_kRenderer.ResetRenderLayer();
        foreach (var gfx in AttachedGfxs()) gfx.SetRenderLayer(GetDefaultLayer());         // they take what they were told last for their own
    }

    // ---- colours ----

    public virtual void SetRenderColor(float r, float g, float b, float a) {
        m_TempColor = new(r, g, b, a);
        if (m_kRenderer.Alive()) m_kRenderer.SetColor(m_TempColor);
        _setShadowColor(new(1, 1, 1, a));
    }

    public void ResetRenderColor() => SetRenderColor(1, 1, 1, 1);

    public void SetPartColor(Colour color) => SetRenderColor(color.R, color.G, color.B, color.A);

    /// <summary>That of the figure that it is a part of, if it is one.</summary>
    public virtual Colour GetSelfColor() => m_kParent?.GetSelfColor() ?? m_TempColor;

    public virtual void SetGlitterColor(float r, float g, float b, float a) { if (m_kRenderer.Alive()) m_kRenderer.SetGlitterColor(new(r, g, b, a)); }

    public void ResetGlitterColor() => SetGlitterColor(0, 0, 0, 1);

    // Scripts may call these; nothing of the kind is left to do.
    public virtual void SetObstructColor(float r1 = 1, float g1 = 1, float b1 = 1, float a1 = 1, float r2 = 1, float g2 = 1, float b2 = 1, float a2 = 1) { }
    public virtual void SwitchToAlphaBlend() { }
    public virtual void SwitchToAlphaTest() { }
    public virtual void UpdateDisplay() { }

    // ---- outlines and rims ----

    public virtual void OpenOutLine(float r, float g, float b, float r2, float g2, float b2, float width1, float width2, float alpha1, float alpha2) {
        if (m_kRenderer.Alive()) m_kRenderer.ActiveHighlightOutLine(true, r, g, b, r2, g2, b2, width1, width2, alpha1, alpha2);
    }

    public virtual void CloseOutLine() { if (m_kRenderer.Alive()) m_kRenderer.ActiveHighlightOutLine(false); }

    public virtual void OpenPermanentRedOutLine() { if (m_kRenderer.Alive()) m_kRenderer.ActivePermanentOutLine(true, UT_Layer.ID_FACTION2OUTLINE); }
    public virtual void OpenPermanentBlueOutLine() { if (m_kRenderer.Alive()) m_kRenderer.ActivePermanentOutLine(true, UT_Layer.ID_FACTION1OUTLINE); }
    public virtual void ClosePermanentOutLine() { if (m_kRenderer.Alive()) m_kRenderer.ActivePermanentOutLine(false, 0); }

    public virtual void SetOpenLDepth(float m_fDepth) { if (m_kRenderer.Alive()) m_kRenderer.SetOpenLDepth(m_fDepth); }

    /// <summary>Asks for a bright rim, by the number of its colours. Roles show it with their next tick.</summary>
    public void ApplyFresnel(int iId, FresnelFunctionType eType) {
        if (m_bFresnelOpen && iId == m_iFresnelID && eType == m_eFresnelType) return;
        (m_iFresnelID, m_eFresnelType, m_bFresnelOpen, m_bFresnelDirty) = (iId, eType, true, true);
    }

    public void CancleFresnel() { if (m_bFresnelOpen) (m_bFresnelOpen, m_bFresnelDirty) = (false, true); }

    public virtual void _ApplyFresnel(int iId, FresnelFunctionType eType) {
        if (m_kRenderer.Alive()) m_kRenderer.ApplyFresnel(iId, (int)eType);
        m_bFresnelDirty = false;
    }

    public virtual void _CancleFresnel() {
        if (m_kRenderer.Alive()) m_kRenderer.CancleFresnel();
        m_bFresnelDirty = false;
    }

    // ---- what materials do ----

    /// <summary>Seconds. One that flashes already ends when it was to end.</summary>
    public virtual void StartFlash(float fDuration) {
        if (m_bEnableFlash) return;
        (m_fEndFlashTime, m_bEnableFlash) = ((float)Time.Game + fDuration, true);
        if (m_kRenderer.Alive()) m_kRenderer.SetFlashState(1);
    }

    public virtual void StopFlash() {
        m_bEnableFlash = false;
        if (m_kRenderer.Alive()) m_kRenderer.SetFlashState(0);
    }

    public virtual void SetBeFrozen(bool active) { if (m_kRenderer.Alive()) m_kRenderer.SetBeFrozen(active); }

    /// <summary>A texture flows over it, or over the parts of a role that a mask names.</summary>
    public virtual void OpenStreamEffect(string texturePath, float intensity, float x, float y, Colour color, int iPartMask = -1) {
        if (m_kRenderer.Alive()) m_kRenderer.OpenStreamEffect(texturePath, intensity, x, y, color);
    }
    public virtual void OpenStreamEffect(int iTextureId, float intensity, float x, float y, Colour color, int iPartMask = -1) {
        if (m_kRenderer.Alive()) m_kRenderer.OpenStreamEffect(iTextureId, intensity, x, y, color);
    }
    void IDisplayPart.OpenStreamEffect(string texturePath, float intensity, float x, float y, Colour color) =>
        OpenStreamEffect(texturePath, intensity, x, y, color, -1);
    void IDisplayPart.OpenStreamEffect(int iTextureId, float intensity, float x, float y, Colour color) =>
        OpenStreamEffect(iTextureId, intensity, x, y, color, -1);
    public virtual void CloseStreamEffect() { if (m_kRenderer.Alive()) m_kRenderer.CloseStreamEffect(); }

    public virtual void SetStoneEffect(bool active, int iTextureId = -1, Colour kStoneBrightnessColor = default, Colour kStoneShadowskColor = default) {
        if (m_kRenderer.Alive()) m_kRenderer.SetStoneEffect(active, iTextureId, kStoneBrightnessColor, kStoneShadowskColor);
    }

    public virtual void SetDarkEffect(bool active) { if (m_kRenderer.Alive()) m_kRenderer.SetDark(active); }
    public virtual void SetDirectionControlEffect(bool invert) { if (m_kRenderer.Alive()) m_kRenderer.SetDirectionControl(invert); }
    public virtual void SetWolfPartEnable(int iActive) { if (m_kRenderer.Alive()) m_kRenderer.SetWolfPartEnable(iActive); }
    public virtual void SetFireColor(bool bActive, int iMaterialIndex = 0, Colour kFireColor = default) {
        if (m_kRenderer.Alive()) m_kRenderer.SetFireColor(bActive, iMaterialIndex, kFireColor);
    }

    // ---- dissolving ----

    /// <summary>It is gone after half of these seconds, and stays so until it is closed.</summary>
    public void OpenDissolve(float time, string texture, float r, float g, float b) {
        (fStartDissolveTime, m_fDissolveTime, m_bDissolveOpen) = ((float)Time.Game, time, true);
        _refreshDissolve(time, texture, r, g, b);
    }

    public void CloseDissolve() {
        if (!m_bDissolveOpen) return;
        m_bDissolveOpen = false;
        _refreshDissolve();
        _setShadowColor(new(1, 1, 1, m_TempColor.A));
    }

    public virtual void RefreshDissolveStrength(float m_fStrength) {
        if (m_kRenderer.Alive()) m_kRenderer.SetDissolveStrength(m_fStrength);
        _setShadowColor(new(1, 1, 1, Math.Clamp((1 - m_fStrength) * m_TempColor.A, 0, 1)));
    }

    internal virtual void _refreshDissolve(float time = 1, string texture = "", float r = 1, float g = 1, float b = 1) =>
        Dissolve(m_kRenderer, texture, r, g, b);

    protected void Dissolve(RD_Renderer? part, string texture, float r, float g, float b) {
        if (!part.Alive()) return;
        if (m_bDissolveOpen) part.ActiveDissolve(true, texture, r, g, b);
        else part.CloseDissolve();
    }

    // ---- copies that stay behind ----

    /// <summary>Leaves a fading copy of its pose behind every so many seconds.</summary>
    public void OpenGhost(float interval, float alphaTime, Colour color) {
        if (!m_kVisibleComs.TryGetValue(VisibleCom_Type_Enum.Ghost, out var trail)) m_kVisibleComs.Add(VisibleCom_Type_Enum.Ghost, trail = new RD_GhostCom());
        trail.Build(this, [interval, alphaTime, color]);
        trail.Active();
    }

    /// <summary>Those that are there still fade.</summary>
    public void CloseGhost() => m_kVisibleComs.GetValueOrDefault(VisibleCom_Type_Enum.Ghost)?.DeActive(false);

    /// <summary>Adds its part renderers to a list.</summary>
    public virtual void GetAllRenders(List<RD_Renderer> renders) { if (m_kRenderer.Alive()) renders.Add(m_kRenderer); }
}
