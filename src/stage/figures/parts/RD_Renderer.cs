/*
 * Keeps a part's renderer supplied with private material copies and decides on which layer its
 * object is drawn. OnGetFromPool makes the copies when there are none and shows existing ones
 * again; OnReleaseToPool resets them from their sources but keeps them, while OnDestroyed and
 * ReleaseGhost destroy them. Two layers are remembered: m_iDefaultLayer, where the part belongs,
 * and m_iCacheLayer, which SetVisible(true) puts back after hiding. Attached effects take on the
 * part's visibility. Ghosts come in another way: InitGhost copies materials from the renderer
 * itself, not from m_kData.
 */
using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Motion;
using Engine.Scenes;
using Vexmoor.Base;
using Vexmoor.DOTSAnimation;
using EngineRenderer = Engine.Graphics.Renderer;
using LODLevels = Client.Stage.RD_VisibleBase.LODLevels;

namespace Client.Stage;

/// <summary>
/// Draws one part of a figure with materials of its own: the body, hair, a tool. The other files hold how its meshes and textures
/// come, and what its materials can do.
/// </summary>
public sealed partial class RD_Renderer : Component, IPoolObject, IDisplayPart, IRenewed {
    /// <summary>Copies that belong to this part.</summary>
    [Kept("as new when it is given back")] public readonly List<Material> m_kMaterials = [];

    [Stored] public RD_RendererData? m_kData;
    [Stored] public EngineRenderer? m_kRenderer;
    /// <summary>Its depth counts only once something of it can be seen.</summary>
    [Stored] public bool m_bUseShaderZWrite;

    /// <summary>
    /// Each effect is noted with the handle it had when attached. An entry counts only while the
    /// two still agree, so an object that has since got another handle is left alone.
    /// </summary>
    readonly List<(RD_Gfx Gfx, long Handle)> m_kAttachedGfxList = [];
    /// <summary>
    /// -1 means not set yet: SetVisible(true) then shows the part on layer 0, and ResetRenderLayer
    /// does nothing.
    /// </summary>
    int m_iDefaultLayer = -1, m_iCacheLayer = -1;
    /// <summary>
    /// Negative until the first OnGetFromPool, then fixed, so layers set during one use don't carry
    /// over into the next.
    /// </summary>
    [Kept("as its template says")] int templateLayer = -1;
    bool m_bHostVisible = true;

    public bool UseShaderZWrite { get => m_bUseShaderZWrite; set => m_bUseShaderZWrite = value; }
    public EngineRenderer? GetRenderer() => m_kRenderer.Alive() ? m_kRenderer : null;
    public List<Material> GetMaterials() => m_kMaterials;
    public RD_RendererData? GetRendererData() => m_kData;
    /// <summary>What holds the mesh of a part that doesn't bend.</summary>
    public MeshRenderer? GetMeshFilter() => GetRenderer() as MeshRenderer;
    public int GetDefaultLayer() => m_iDefaultLayer;

    /// <summary>
    /// The first material speaks for the whole part; without materials the answer is white.
    /// </summary>
    internal Engine.Maths.Colour Colour => m_kMaterials.Count > 0 ? m_kMaterials[0].GetColour(baseColour) : Engine.Maths.Colour.White;

    bool Is(RoleModelPartType type) => m_kData.Alive() && m_kData.partType == type;

    // ---- its life ----

    public partial void Renew();

    public void OnGetFromPool() {
        SceneObject.Active = true;
        if (templateLayer < 0) templateLayer = m_iDefaultLayer < 0 ? SceneObject.Layer : m_iDefaultLayer;
        m_iDefaultLayer = m_iCacheLayer = templateLayer;
        if (GetRenderer() is { } shown) {
            shown.Enabled = true;
            if (m_kMaterials.Count == 0) _createMaterials(); else ShowMaterials();
            SetVisible(true);
            m_bShaderZWrite = m_bUseShaderZWrite;
            // Alpha begins at 0, so depth writing waits too: an invisible part would otherwise
            // still cover what lies behind it.
            if (m_bShaderZWrite) SetZWrite(false);
            SetAlpha(0);
            shown.SceneObject.Active = true;
        }
        if (Is(RoleModelPartType.Head)) OpenEyes();
    }

    /// <summary>Nothing that was loaded for it stays.</summary>
    public void OnReleaseToPool() {
        ReleaseAttachedGfxs();
        foreach (var effect in AllEffectTextures) effect.Close();
        OutlineRendererRegistry.Instance.Unregister(GetRenderer());
        if (GetRenderer() is { } shown) shown.Enabled = false;
        SetMesh(null);
        int slot = 0;
        // Walks the sources in the order of _createMaterials and skips dead ones likewise, which
        // keeps the pairs right: with sources A, null, B, copy 0 takes A's values and copy 1 takes
        // B's.
        foreach (var source in Sources) if (source.Alive() && slot < m_kMaterials.Count) m_kMaterials[slot++].CopyFrom(source);
        UnloadAll();
        RD_Fresnel.Release(m_kFresnelComp);
        m_kFresnelComp = null;
    }

    protected override void OnDestroyed() {
        UnloadAll();
        foreach (var effect in AllEffectTextures) effect.Close();
        OutlineRendererRegistry.Instance.Unregister(GetRenderer());
        _destroyMaterials();
    }

    // ---- materials ----

    List<Material?> Sources =>
        m_kMaterailLODLevel == LODLevels.LODX && m_kData is { sharedMaterialsLODX: { Count: > 0 } finest } ? finest : m_kData?.sharedMaterials ?? [];

    void _createMaterials() {
        foreach (var source in Sources) {
            if (!source.Alive()) continue;
            var copy = source.Copy();
            RodavadEzovEditorCharacterShader.UseCompatibleCharacterShader(copy);
            m_kMaterials.Add(copy);
        }
        while (textures.Count < m_kMaterials.Count) textures.Add(new());
        ShowMaterials();
    }

    void ShowMaterials() {
        // The renderer gets a collection of its own, so after adding or removing copies in
        // m_kMaterials this must run again.
        if (GetRenderer() is { } shown) shown.Materials = [.. m_kMaterials];
        DOTSAnimator?.SetMaterials(m_kMaterials);
    }

    void _destroyMaterials() {
        // The renderer lets go of the copies before they are destroyed, so it isn't left holding
        // dead materials.
        if (GetRenderer() is { } shown) shown.Materials = [];
        foreach (var material in m_kMaterials) material.DestroyNow();
        m_kMaterials.Clear();
        m_kInitialDirectionControlValues.Clear();
    }

    // ---- layers ----

    /// <summary>Shows it where it belongs, or hides it.</summary>
    public void SetVisible(bool visible) {
        m_bHostVisible = visible;
        if (GetRenderer() is { } shown) {
            shown.SceneObject.Layer = visible ? Math.Max(0, m_iCacheLayer) : UT_Layer.ID_HIDE;
            OutlineRendererRegistry.Instance.Follow(shown);
        }
        foreach (var (gfx, handle) in m_kAttachedGfxList) if (gfx.Alive() && gfx.gfxHandleId == handle) gfx.SetVisible(visible, m_iDefaultLayer);
    }

    public void ChangeVisible(bool visible) => SetVisible(visible);

    public void SetRenderEnable(bool enable) { if (GetRenderer() is { } shown) shown.Enabled = enable; }

    // Where it is drawn unless somebody says otherwise: outlines go by layers, and stay until they are closed.
    int OwnLayer => !IsHighlighted ? sideLayer >= 0 ? sideLayer : m_iDefaultLayer
        : m_iDefaultLayer == UT_Layer.ID_PLAYER ? UT_Layer.ID_PLAYEROUTLINE : UT_Layer.ID_ROLEOUTLINE;

    /// <summary>
    /// A negative OwnLayer means none is known yet, and the present layer stays.
    /// </summary>
    void TakeOwnLayer() { if (OwnLayer is >= 0 and var own) SetRenderLayer(own); }

    public void SetDefaultRenderLayer(int layer) {
        m_iDefaultLayer = layer;
        TakeOwnLayer();
    }

    /// <summary>What is hidden, or not ready to be seen, only takes it over later.</summary>
    public void SetRenderLayer(int layer) {
        if (GetRenderer() is not { } shown) return;
        // A hidden part told to use layer 5 stays hidden and only caches the 5; the next
        // SetVisible(true) moves it there.
        if (shown.SceneObject.Layer != UT_Layer.ID_HIDE && shown.SceneObject.Layer != UT_Layer.ID_PRERENDER) {
            shown.SceneObject.Layer = layer;
            OutlineRendererRegistry.Instance.Follow(shown);
        }
        m_iCacheLayer = layer;
    }

    /// <summary>
    /// Moves even a hidden part, unlike SetRenderLayer. Ending the highlight and the side layer
    /// makes OwnLayer answer this same layer afterwards.
    /// </summary>
    public void SetRenderLayer_ForUI(int layer) {
        if (GetRenderer() is not { } shown) return;
        OutlineRendererRegistry.Instance.Unregister(shown);
        (IsHighlighted, sideLayer) = (false, -1);
        shown.SceneObject.Layer = m_iCacheLayer = m_iDefaultLayer = layer;
    }

    public void ResetRenderLayer() {
        if (GetRenderer() is not { } shown || m_iDefaultLayer < 0) return;
        // Cached before the check for hiding, so a hidden part also returns on the right layer.
        m_iCacheLayer = OwnLayer;
        if (shown.SceneObject.Layer == UT_Layer.ID_HIDE) return;
        shown.SceneObject.Layer = m_iCacheLayer;
        OutlineRendererRegistry.Instance.Follow(shown);
    }

    // ---- effects that hang on it ----

    public void AddAttachedGfx(RD_Gfx? gfx, int boneIndex) {
        // The same effect under the same handle is taken once; with a new handle it counts as
        // another one.
        if (!gfx.Alive() || m_kAttachedGfxList.Contains((gfx, gfx.gfxHandleId))) return;
        gfx.SetParent(Transform);
        gfx.ResetTransform();
        gfx.Active();
        m_kAttachedGfxList.Add((gfx, gfx.gfxHandleId));
        // An effect joining a hidden part has to start hidden, since SetVisible reaches only those
        // already in the list.
        gfx.SetVisible(m_bHostVisible, m_iDefaultLayer);
        gfx.EnableShearMatrix(-1);
    }

    public void ReleaseAttachedGfxs() {
        foreach (var (gfx, handle) in m_kAttachedGfxList) if (gfx.Alive() && gfx.gfxHandleId == handle) RD_GfxManager.Instance.UnRegisterGfx(handle, false);
        m_kAttachedGfxList.Clear();
    }

    // ---- copies that stay behind ----

    /// <summary>Makes a copy of a part a ghost in one colour, with materials of its own.</summary>
    public void InitGhost(Engine.Maths.Colour colour) {
        m_kRenderer = SceneObject.Get<EngineRenderer>();
        if (GetRenderer() is not { } shown) return;
        // Copies are made only when there are none; a further call just recolours those it has.
        if (m_kMaterials.Count == 0) {
            foreach (var shared in shown.Materials) if (shared.Alive()) m_kMaterials.Add(shared.Copy());
            shown.Materials = [.. m_kMaterials];
        }
        foreach (var material in m_kMaterials) {
            material.SetFloat(openGhost, 1);
            material.SetColour(baseColour, colour);
        }
        // A ghost doesn't pass through OnGetFromPool, so its default layer comes from the object
        // as it stands.
        m_iDefaultLayer = SceneObject.Layer;
        ActiveHighlightOutLine(false);
    }

    public void ReleaseGhost() => _destroyMaterials();
}
