/*
 * Keeps the look of one sprite and writes effects such as outlines, alpha and dissolving straight
 * into the material its renderer holds at that moment. The stored colour, offsets and flips are
 * only kept here: the base CheckDirtyUpdate is empty, and a derived sprite overrides it to turn
 * them into a picture, called from Tick and ForceRefreshLockDisplay. Dissolving spans several
 * calls: ActiveDissolve starts a load, OnDissolveTexture receives it, and CloseDissolve or
 * destruction gives the texture back. Without a live renderer and material, the material setters
 * leave quietly.
 */
using System.Numerics;
using Client.Stage;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;
using Vexmoor.Base;
using ZkAsset;

namespace Game.Render;

/// <summary>One sprite that is drawn with the shaders of figures. Whatever is set counts for everybody who shares its material.</summary>
public partial class RD_RenderBase : Component {
    public static readonly ValueName
        ProName_OffsetX = "_OffsetX", ProName_OffsetY = "_OffsetY",
        ProName_Alpha = "_Alpha", ProName_Color = "_Color", ProName_MainTex = "_MainTex",
        ProName_SpriteUV = "_SpriteUV", ProName_RectUV = "_RectUV",
        ProName_Scale = "_Scale", ProName_MeshOffset = "_MeshOffset", ProName_Rotate = "_Rotate", ProName_FlipX = "_FlipX", ProName_FlipY = "_FlipY",
        ProName_DecalSrcBlend = "_DecalSrcBlend", ProName_DecalDstBlend = "_DecalDstBlend",
        ProName_OutlineWidth = "_OutlineWidth", ProName_OutlineWidth2 = "_OutlineWidth2",
        ProName_OutlineAlpha = "_OutlineAlpha", ProName_OutlineAlpha2 = "_OutlineAlpha2",
        ProName_OutLineColor = "_OutLineColor", ProName_OutLineColor2 = "_OutLineColor2",
        ProName_DissolveOn = "_Dissolve", ProName_DissolveTex = "_DissolveTex",
        ProName_DissolveColor = "_DissolveColor", ProName_DissolveStrength = "_DissolveStrength",
        ProName_ObstructedColor = "_ObstructedColor", ProName_ObstructedOutColor = "_ObstructedOutlineColor",
        ProName_Order = "_Order", ProName_DepthPlaneOffset = "_DepthPlaneOffset",
        ProName_OpenLDepth = "_OpenLDepth", ProName_OpenGhost = "_OpenGhost", ProName_GhostColor = "_GhostColor";

    // From the numbers of one graphics library to those of another; what it doesn't know is the last one.
    static readonly byte[] sourceBlends = [0, 0, 1, 3, 6, 5, 10, 7, 8, 2, 4, 9, 5, 8], targetBlends = [0, 0, 1, 3, 6, 5, 10, 1, 8, 2, 4, 9, 5, 8];
    /// <summary>
    /// Answer for numbers outside both tables, so the -1 that m_iSrcBlend and m_iDstBlend start
    /// with becomes 10.
    /// </summary>
    const int OtherBlend = 10;

    [Stored] public Sprite? m_kSprite;
    [Stored] public MeshRenderer? m_kMeshRender;
    /// <summary>With sharp edges, and with soft ones.</summary>
    [Stored] public Material? m_kMaterial, m_kAlphaBlendMaterial;

    // How it looks, for those who refresh it.
    [Stored] public Colour m_kColor = Colour.White;
    [Stored] public Vector2 m_kScale = Vector2.One, m_kOffsetPos, m_kOffsetWorldPos, m_kAnchorPos, m_kMeshOffset = new(0, 2);
    [Stored] public Vector4 m_kRectUV;
    [Stored] public float m_kRotate, bottomY;
    [Stored] public bool m_kFlipX, m_kFlipY;
    [Stored] public int m_iSrcBlend = -1, m_iDstBlend = -1;
    [Stored] public string _roleLayer = "Role";

    protected float m_fLogicScale = 1, m_fLastAlpha;
    protected bool m_bColorDirty, m_bLockUpdate;
    Vector2 m_kLastPos;
    /// <summary>
    /// Tells a texture that arrives late whether it is still wanted, and makes SetDissolveStrength
    /// write 0 whatever it is given while no dissolve runs.
    /// </summary>
    bool m_bDissolveActive;
    /// <summary>
    /// What the loader gave for the dissolve texture; 0 means there is nothing to give back.
    /// </summary>
    long m_iDissolveAsyncId;

    /// <summary>
    /// Looked up anew on each call, so after a switch between the two materials new values go to
    /// the other one, while those set before stay where they were written.
    /// </summary>
    Material? Shared => m_kMeshRender.Alive() && m_kMeshRender.Material is { } material && material.Alive() ? material : null;

    public Sprite? GetSprite() => m_kSprite;
    public Vector2 GetLastPos() => m_kLastPos;

    // ---- its life ----

    public virtual void OnGetFromPool() {
        SceneObject.Active = true;
        SetRenderActive(true);
    }

    /// <summary>
    /// Only hides the renderer: the scene object stays active, and values written to the material
    /// remain for the next user.
    /// </summary>
    public virtual void OnReleaseToPool() => SetRenderActive(false);

    public void SetRenderActive(bool active) { if (m_kMeshRender.Alive()) m_kMeshRender.Enabled = active; }

    public virtual void Tick() => CheckDirtyUpdate(true);

    /// <summary>Brings the picture up to date. Kinds of sprites say how.</summary>
    public virtual void CheckDirtyUpdate(bool force) { }

    /// <summary>
    /// Draws nothing itself; the mark waits for a CheckDirtyUpdate that reads it.
    /// </summary>
    public void ForceUpdate() => m_bColorDirty = true;

    /// <summary>
    /// Position and lock are set before the refresh, so that an override of CheckDirtyUpdate
    /// already sees both.
    /// </summary>
    public virtual void ForceRefreshLockDisplay(Vector3 lastPos) {
        (m_kLastPos, m_bLockUpdate) = (new(lastPos.X, lastPos.Y), true);
        CheckDirtyUpdate(true);
    }

    public virtual void SetLogicScale(float scale) => m_fLogicScale = scale;
    public virtual void InitGhost(Colour color) { }
    public virtual void SetOpenLDepth(float m_fDepth) { }

    // ---- its material ----

    public virtual void SwitchToAlphaBlend() { if (m_kMeshRender.Alive() && m_kAlphaBlendMaterial.Alive()) m_kMeshRender.Material = m_kAlphaBlendMaterial; }
    public virtual void SwitchToAlphaTest() { if (m_kMeshRender.Alive() && m_kMaterial.Alive()) m_kMeshRender.Material = m_kMaterial; }

    /// <summary>How it shows through what hides it: inside, and its edge.</summary>
    public virtual void SetObstructColor(Colour cIn, Colour cOut) {
        if (Shared is not { } material) return;
        // ActiveHighlightOutLine writes the same width, so whichever of the two ran last decides
        // it.
        material.SetFloat(ProName_OutlineWidth, 1);
        material.SetColour(ProName_ObstructedColor, cIn);
        material.SetColour(ProName_ObstructedOutColor, cOut);
    }

    /// <summary>Two lines round it.</summary>
    public virtual void ActiveHighlightOutLine(
        bool active, float r, float g, float b, float r2, float g2, float b2, float width1, float width2, float alpha1, float alpha2) {
        if (Shared is not { } material) return;
        material.SetPass("HighLightOutline", active);
        material.SetColour(ProName_OutLineColor, new(r, g, b));
        material.SetColour(ProName_OutLineColor2, new(r2, g2, b2));
        material.SetFloat(ProName_OutlineWidth, width1);
        material.SetFloat(ProName_OutlineWidth2, width2);
        material.SetFloat(ProName_OutlineAlpha, alpha1);
        material.SetFloat(ProName_OutlineAlpha2, alpha2);
    }

    public virtual void ForceChangeAlpha(float a) {
        if (Shared is not { } material) return;
        material.SetFloat(ProName_Alpha, a);
        // Remembered only once a material has taken it; without one the former value stays.
        m_fLastAlpha = a;
    }

    public void SetDepthPlaneOffsetProperty(float depthPlaneOffset) => Shared?.SetFloat(ProName_DepthPlaneOffset, depthPlaneOffset);

    // ---- dissolving ----

    /// <summary>Lets it dissolve, whatever the first argument says; <see cref="CloseDissolve"/> ends it.</summary>
    public virtual void ActiveDissolve(bool active, string texturePath, float r, float g, float b) {
        if (Shared is not { } material) return;
        material.SetColour(ProName_DissolveColor, new(r, g, b));
        material.SetKeyword("_DISSOLVE_ON", true);
        material.SetInt(ProName_DissolveOn, 1);
        // Must be set before the load begins, since OnDissolveTexture drops whatever arrives while
        // this is false.
        m_bDissolveActive = true;
        // An empty path changes only colour and switches; a texture from an earlier call stays in
        // the material, and its id stays held.
        if (texturePath.Length == 0) return;
        ForgetDissolveTexture();
        // The callback keeps the material of this moment, so the texture reaches the one that was
        // switched to dissolving even if the renderer has another by then. Without a loader the id
        // is 0.
        m_iDissolveAsyncId = CoreSetting.m_kResourceLoader?.LoadUObjectToID(texturePath, (int)LoadType.Texture, id => OnDissolveTexture(id, material)) ?? 0;
    }

    public virtual void CloseDissolve() {
        // Comes before the material check, so that the texture is given back even when renderer or
        // material is already gone.
        ForgetDissolveTexture();
        m_bDissolveActive = false;
        if (Shared is not { } material) return;
        material.SetColour(ProName_DissolveColor, Colour.White);
        material.SetKeyword("_DISSOLVE_ON", false);
        material.SetInt(ProName_DissolveOn, 0);
        material.SetTexture(ProName_DissolveTex, null);
    }

    /// <summary>How much of it has gone.</summary>
    public virtual void SetDissolveStrength(float vaule) => Shared?.SetFloat(ProName_DissolveStrength, m_bDissolveActive ? vaule : 0);

    void OnDissolveTexture(long id, Material material) {
        if (!m_bDissolveActive || !material.Alive()) return;            // it was given back when that ended
        var texture = CoreSetting.m_kResourceLoader?.GetIDObject(id) as Texture2D;
        material.SetTexture(ProName_DissolveTex, texture);
        // A load that brought no texture still has an id, which is given back here.
        if (texture == null) ForgetDissolveTexture();
    }

    void ForgetDissolveTexture() {
        if (m_iDissolveAsyncId > 0) CoreSetting.m_kResourceLoader?.UnLoadUObjectByID(m_iDissolveAsyncId);
        // Cleared so that a second call, such as destruction after CloseDissolve, doesn't unload
        // the same id twice.
        m_iDissolveAsyncId = 0;
    }

    protected override void OnDestroyed() => ForgetDissolveTexture();

    // ---- blending ----

    public static int GetOpenGlBlendFromDirectXSrc(int dxBlend) => (uint)dxBlend < (uint)sourceBlends.Length ? sourceBlends[dxBlend] : OtherBlend;
    /// <summary>
    /// The cast to uint turns negative numbers into huge ones, so one comparison guards both ends:
    /// 4 gives 6, while -1 and 14 give 10. The tables differ only at 7, which is 1 here and 7 for
    /// the source.
    /// </summary>
    public static int GetOpenGlBlendFromDirectXDest(int dxBlend) => (uint)dxBlend < (uint)targetBlends.Length ? targetBlends[dxBlend] : OtherBlend;
}
