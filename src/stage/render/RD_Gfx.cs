using Client.Base;
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Engine.Scenes;

namespace Client.Stage;

/// <summary>An effect in the world. Only what decals need is here yet: they are seen or not, and have a colour and a shape.</summary>
public sealed partial class RD_Gfx : Component, IDisplayPart {
    static readonly ValueName colour = "_Color", ring = "_FanRing";

    static readonly HashSet<RD_Gfx> decals = [];        // those that are seen
    static bool othersNeedDepth;

    readonly List<Renderer> layers = [];

    /// <summary>It lies on what is drawn already, and must know how far away that is.</summary>
    [Stored] public bool IsDecal;

    /// <summary>The bone that it hangs on, if it hangs on one.</summary>
    public Transform? m_cachedTrans;

    /// <summary>Its number, which scripts know it by; -1 while it has none.</summary>
    public int gfxHandleId { get; internal set; } = -1;

    /// <summary>Shows it on a layer, or hides it.</summary>
    public void SetVisible(bool active, int defaultLayer) {
        foreach (var layer in Layers()) layer.SceneObject.Layer = active ? defaultLayer : UT_Layer.ID_HIDE;
        foreach (var layer in layers) layer.Enabled = active;
        NeedDepth(active);
    }

    /// <summary>Sets a value that its shaders know by a number.</summary>
    public void SetParticleShaderParam(int iShaderKey, float fRate) { foreach (var layer in Layers()) layer.Values.SetFloat($"_Param{iShaderKey}", fRate); }

    /// <summary>The shape of effects that are a piece of a ring.</summary>
    public void SetFanRing(float outerRadius, float innerRadius, float angle) { foreach (var layer in Layers()) layer.Values.SetVector(ring, new(outerRadius, innerRadius, angle, 0)); }

    public void ChangeColor(Colour color) { foreach (var layer in Layers()) layer.Values.SetColour(colour, color); }

    // What figures do with their effects.
    public float m_fPlaySpeed = 1;
    public long m_kResHandle;
    public void Active(bool bAutoDestory = false) { if (gfxHandleId < 0) RD_GfxManager.Register(this); }
    public void ChangeVisible(bool visible) => SetVisible(visible, visible ? SceneObject.Layer : 0);
    public void SetPartColor(Colour color) => ChangeColor(color);
    public void OpenStreamEffect(string texturePath, float intensity, float x, float y, Colour color) { }
    public void OpenStreamEffect(int iTextureId, float intensity, float x, float y, Colour color) { }
    public void SetParent(Transform? parent, bool worldPositionStays = true) => Transform.SetParent(parent, worldPositionStays);
    public void ResetTransform() => Vexmoor.EngineExtension.ResetLocal(Transform);
    public bool CacheRdVisibleTransReal(RD_VisibleBase visibles, int boneIndex, int iRolePart = -1) => (m_cachedTrans = visibles.GetRealBoneTrans(boneIndex)) != null;
    public void SetCachedTransParent(bool worldPositionStays = true) => SetParent(m_cachedTrans, worldPositionStays);
    public void SetRenderLayer(int layer) => SetVisible(true, layer);
    public void SetRenderLayer_ForUI(int layer) => SetVisible(true, layer);
    public void ResetRenderLayer() { }
    public void EnableShearMatrix(long ownerUuid) { }
    public void SetCasterTag(GfxCasterTag caster) { }

    protected override void OnEnabled() => NeedDepth(true);

    protected override void OnDisabled() => NeedDepth(false);

    void NeedDepth(bool isSeen) {
        if (!IsDecal || !(isSeen ? decals.Add(this) : decals.Remove(this))) return;
        var pipeline = RenderPipeline.Current;
        if (isSeen && decals.Count == 1) (othersNeedDepth, pipeline.NeedsDepth) = (pipeline.NeedsDepth, true);
        else if (decals.Count == 0) pipeline.NeedsDepth = othersNeedDepth;
    }

    List<Renderer> Layers() => SceneObject.GetAllBelow(true, layers);
}
