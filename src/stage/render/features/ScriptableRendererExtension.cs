using System.Runtime.CompilerServices;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>Finds features of a render path by their names.</summary>
public static class ScriptableRendererExtension {
    static readonly ConditionalWeakTable<RenderPath, Dictionary<string, RenderFeature>> s_renderFeatures = [];

    /// <summary>Of several with one name the last. What is added after the first question isn't found.</summary>
    public static RenderFeature? GetRendererFeature(this RenderPath renderer, string name) =>
        s_renderFeatures.GetValue(renderer, ByName).GetValueOrDefault(name);

    static Dictionary<string, RenderFeature> ByName(RenderPath renderer) {
        var features = new Dictionary<string, RenderFeature>();
        foreach (var feature in renderer.Features) if (feature != null) features[feature.Name] = feature;
        return features;
    }
}
