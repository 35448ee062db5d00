/*
 * Keeps the outlined renderers with their owners, and counts them by layer mask; whether a count
 * is above zero decides if the outline features of that mask are switched on. Register and Follow
 * go through Count, Unregister and the cleaning through Uncount, and both end in
 * ModifyLayerMaskCount, which does the switching. The render pass asks for the owners and for
 * NeedGpuSkin when it draws.
 */
using System.Runtime.CompilerServices;
using Engine;
using Engine.Graphics;
using Vexmoor;
using EngineRenderer = Engine.Graphics.Renderer;

namespace Client.Stage;

/// <summary>Who is outlined, and how many on each layer, so that no outline is drawn where nobody has one.</summary>
public sealed class OutlineRendererRegistry {
    public static readonly OutlineRendererRegistry Instance = new();

    readonly Dictionary<EngineRenderer, RD_Renderer> m_kOutlineRendererOwners = [];
    readonly Dictionary<EngineRenderer, int> countedMasks = [];         // on which layer each was counted: it may be on another one by now
    readonly List<EngineRenderer> m_kInvalidRenderers = [];
    readonly Dictionary<int, int> m_kLayerMaskCount = [];
    // As long as the pipeline is there.
    readonly ConditionalWeakTable<RenderPipeline, Dictionary<int, List<AuraUV2OutlineRenderFeature>>> m_kLayerMaskToRenderFeature = [];
    bool m_NeedGpuSkin;

    OutlineRendererRegistry() { }

    public void Register(RD_Renderer? rendererOwner, EngineRenderer? renderer) {
        if (!rendererOwner.Alive() || !renderer.Alive()) return;
        m_kOutlineRendererOwners[renderer] = rendererOwner;
        Count(renderer);
        UpdateGpuSkinInfo();
    }

    /// <summary>A renderer lies on another layer: whoever was hidden, or appears.</summary>
    public void Follow(EngineRenderer renderer) { if (m_kOutlineRendererOwners.ContainsKey(renderer)) Count(renderer); }

    void Count(EngineRenderer renderer) {
        int mask = 1 << renderer.SceneObject.Layer;
        // One not counted yet gives 0 here, which no single bit equals. A renderer that moves from
        // layer 5 to 7 is taken off mask 32 and then added to mask 128; without that Uncount the
        // Add would throw for a key it already has.
        if (countedMasks.GetValueOrDefault(renderer) == mask) return;
        Uncount(renderer);
        countedMasks.Add(renderer, mask);
        ModifyLayerMaskCount(mask, 1);
    }

    public void Unregister(EngineRenderer? renderer) {
        if (renderer is null || !m_kOutlineRendererOwners.Remove(renderer)) return;
        Uncount(renderer);
        UpdateGpuSkinInfo();
    }

    /// <summary>All that are still there.</summary>
    public Dictionary<EngineRenderer, RD_Renderer> GetRendererOwners() {
        CleanInvalidRenderers();
        // The dictionary itself, not a copy: whoever walks through it must not register anybody
        // meanwhile.
        return m_kOutlineRendererOwners;
    }

    /// <summary>Some of them are bent by the GPU.</summary>
    public bool NeedGpuSkin() => m_NeedGpuSkin;

    public int CountOn(int mask) => m_kLayerMaskCount.GetValueOrDefault(mask);

    void ModifyLayerMaskCount(int mask, int delta) {
        int count = CountOn(mask) + delta;
        m_kLayerMaskCount[mask] = count;
        SetRenderFeatures(mask, count > 0);
    }

    void SetRenderFeatures(int mask, bool active) { foreach (var feature in GetRenderFeatures(mask)) feature.Active = active; }

    List<AuraUV2OutlineRenderFeature> GetRenderFeatures(int mask) {
        if (RenderPipeline.Current is not { } pipeline) return [];
        var features = m_kLayerMaskToRenderFeature.GetOrCreateValue(pipeline);
        // The search is done once for a pipeline and mask; an empty result is kept too.
        if (!features.TryGetValue(mask, out var known)) RD_Utils.getAuraRendererFeatures(mask, features[mask] = known = []);
        return known;
    }

    void UpdateGpuSkinInfo() {
        CleanInvalidRenderers();
        m_NeedGpuSkin = false;
        // Stops at the first owner that needs it; otherwise the last assignment leaves false.
        foreach (var owner in m_kOutlineRendererOwners.Values) if (m_NeedGpuSkin = owner.TryGetOutlineGpuSkinInfo(out bool has) && has) return;
    }

    void CleanInvalidRenderers() {
        foreach (var (renderer, owner) in m_kOutlineRendererOwners) if (!renderer.Alive() || !owner.Alive()) m_kInvalidRenderers.Add(renderer);
        foreach (var renderer in m_kInvalidRenderers) {
            m_kOutlineRendererOwners.Remove(renderer);
            Uncount(renderer);
        }
        m_kInvalidRenderers.Clear();
    }

    /// <summary>
    /// Goes by the mask noted when it was counted, so it also works for a renderer that has moved
    /// or is destroyed.
    /// </summary>
    void Uncount(EngineRenderer renderer) { if (countedMasks.Remove(renderer, out int mask)) ModifyLayerMaskCount(mask, -1); }
}
