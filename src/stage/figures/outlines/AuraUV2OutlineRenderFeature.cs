using Client.Stage;
using Engine;
using Engine.Graphics;

namespace Vexmoor;

/// <summary>Who is outlined, and with what.</summary>
[Stored]
public sealed partial class AuraUV2OutlineSettings {
    public int Event = PassPosition.AfterOpaque;
    public FilterSettings filterSettings = new() { RenderQueueType = RenderQueueType.All };
    public Material? overrideMaterial;
    public int overrideMaterialPassIndex;
    /// <summary>It hides what lies behind it.</summary>
    public bool Depth;
}

/// <summary>
/// Draws everybody on a layer once more, with the material of an outline.
/// <see cref="OutlineRendererRegistry"/> switches it off while nobody has one.
/// </summary>
[Stored]
public sealed partial class AuraUV2OutlineRenderFeature : RenderFeature {
    public AuraUV2OutlineSettings settings = new();

    AuraUV2OutlineRenderPass? pass;

    protected override void OnCreated() {
        settings.Event = Math.Max(settings.Event, PassPosition.BeforeDepth);
        pass = new(settings);
    }

    protected override void AddPasses(RenderView view) { if (pass != null) view.Add(pass); }
}

/// <summary>What <see cref="AuraUV2OutlineRenderFeature"/> draws.</summary>
public sealed class AuraUV2OutlineRenderPass : RenderPass {
    const int LastQueue = 3100;
    const string k_GpuSkinKeyword = "GPUSKIN_ON";

    static readonly ValueName useShear = "_Use_Shear", shearMatrix = "_ShearMatrix";

    readonly ObjectFilter filter;

    public AuraUV2OutlineRenderPass(AuraUV2OutlineSettings settings) {
        filter = settings.filterSettings.ToFilter(LastQueue, "Forward", "CharacterMaskDark");
        filter.State = settings.Depth ? "depth less-equal on" : "";
        (overrideMaterial, overrideMaterialPassIndex, Position) = (settings.overrideMaterial, settings.overrideMaterialPassIndex, settings.Event);
        // With the first value for every shader all figures are looked up anew: now, not when somebody is first pointed at.
        if (!ShaderValues.Global.Has(shearMatrix)) ShaderValues.Global.SetMatrix(shearMatrix, default);
    }

    /// <summary>None: their own.</summary>
    public Material? overrideMaterial { get => filter.Material; set => filter.Material = value; }
    public int overrideMaterialPassIndex { get => filter.Pass; set => filter.Pass = value; }

    protected override void Draw(RenderView view, CommandList commands) {
        var registry = OutlineRendererRegistry.Instance;
        if (overrideMaterial.Alive() && overrideMaterial.HasKeyword(k_GpuSkinKeyword) != registry.NeedGpuSkin())
            overrideMaterial.SetKeyword(k_GpuSkinKeyword, registry.NeedGpuSkin());
        // One leans as all do: the view decides it.
        foreach (var (_, owner) in registry.GetRendererOwners()) {
            if (!owner.TryGetOutlineShearInfo(out int uses, out var matrix)) continue;
            if (ShaderValues.Global.GetMatrix(shearMatrix) != matrix) ShaderValues.Global.SetMatrix(shearMatrix, matrix);
            if (overrideMaterial.Alive() && overrideMaterial.Has(useShear) && overrideMaterial.GetInt(useShear) != uses)
                overrideMaterial.SetInt(useShear, uses);
            break;
        }
        commands.Draw(view.Visible, filter);
    }
}
