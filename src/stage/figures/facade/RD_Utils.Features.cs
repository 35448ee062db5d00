/*
 * Finds outline features by name in the first render path and changes the materials they draw
 * with. The chosen figure and the chosen player have an AuraUV2OutlineRenderFeature each; resident
 * players use the material in the filter of a RenderObjectsFeature. Values are written straight
 * into those materials, so GetOutlines takes a copy of the looks and SetOutlines writes it back. A
 * missing path, feature or material makes the setters do nothing.
 */
using Engine;
using Engine.Graphics;
using Engine.Maths;
using Vexmoor;

namespace Client.Stage;

// The features of the picture: who is outlined, and how.
public static partial class RD_Utils {
    /// <summary>
    /// These must equal the names of the features in the render path, or the lookups find none.
    /// </summary>
    const string AuraOutlineRole = "AuraOutlineRole", AuraOutlinePlayer = "AuraOutlinePlayer", ResidentPlayerOutline = "ResidentPlayerOutline";

    static readonly ValueName OutlineProName_OutlineColor = "_OutlineColor", OutlineProName_Outline = "_Outline", OutlineProName_Alpha = "_Alpha";

    /// <summary>Switches an effect by its number; 0 is none.</summary>
    public static void URPFeature(int iEffectType, bool bActive) {
        // Negative numbers are passed over like 0.
        if (iEffectType > 0) URP_RenderFeatureControl.Instance.SetEffectActive(iEffectType, bActive);
    }

    public static void ResetUPRFeature() => URP_RenderFeatureControl.Instance.Reset();

    /// <summary>The outline of whom the player has chosen.</summary>
    public static void SetSelectOutline(float r, float g, float b, float a, float width) => SetOutline(AuraOutlineRole, new(r, g, b, a), width);

    public static void SetPlayerSelectOutline(float r, float g, float b, float a, float width) => SetOutline(AuraOutlinePlayer, new(r, g, b, a), width);

    /// <summary>
    /// Changes _Alpha only; the alpha inside the colour given to SetSelectOutline goes into
    /// _OutlineColor and is a separate value.
    /// </summary>
    public static void SetSelectOutlineAlpha(float a) => OutlineOf(AuraOutlineRole)?.SetFloat(OutlineProName_Alpha, a);

    public static void SetPlayerSelectOutlineAlpha(float a) => OutlineOf(AuraOutlinePlayer)?.SetFloat(OutlineProName_Alpha, a);

    public static void SetResidentPlayerOutlineAlpha(float a) {
        // ResidentOutline, unlike OutlineOf, doesn't test whether the material is alive, so it is
        // done here.
        if (ResidentOutline is { } material && material.Alive()) material.SetFloat(OutlineProName_Alpha, a);
    }

    /// <summary>The outline with this name; none when something else has it.</summary>
    public static AuraUV2OutlineRenderFeature? getAuraRendererFeature(string name) => CurrentPath?.GetRendererFeature(name) as AuraUV2OutlineRenderFeature;

    /// <summary>What draws some layers once more under this name; none when something else has it.</summary>
    public static RenderObjectsFeature? getRenderObjectsRendererFeature(string name) => CurrentPath?.GetRendererFeature(name) as RenderObjectsFeature;

    /// <summary>Adds the features that outline just these layers.</summary>
    public static void getAuraRendererFeatures(int layerMask, List<AuraUV2OutlineRenderFeature> list) {
        if (CurrentPath is not { } path) return;
        // The mask must match exactly: a feature for layers 0110 isn't found with 0010. Finds are
        // added behind what the list already holds.
        foreach (var feature in path.Features)
            if (feature is AuraUV2OutlineRenderFeature outline && outline.settings.filterSettings.LayerMask.Bits == layerMask) list.Add(outline);
    }

    /// <summary>How all of them look, to be set back.</summary>
    internal static (Material Material, Colour Colour, float Width, float Alpha)[] GetOutlines() =>
        [.. ((Material?[])[OutlineOf(AuraOutlineRole), OutlineOf(AuraOutlinePlayer), ResidentOutline]).OfType<Material>().Where(static m => m.Alive())
            .Select(static m => (m, m.GetColour(OutlineProName_OutlineColor), m.GetFloat(OutlineProName_Outline), m.GetFloat(OutlineProName_Alpha)))];

    internal static void SetOutlines((Material Material, Colour Colour, float Width, float Alpha)[] looks) {
        foreach (var (material, colour, width, alpha) in looks) {
            // A material may have died since GetOutlines took its look; the others are still set
            // back.
            if (!material.Alive()) continue;
            material.SetColour(OutlineProName_OutlineColor, colour);
            material.SetFloat(OutlineProName_Outline, width);
            material.SetFloat(OutlineProName_Alpha, alpha);
        }
    }

    static Material? ResidentOutline => getRenderObjectsRendererFeature(ResidentPlayerOutline)?.Filter.Material;

    static void SetOutline(string name, Colour colour, float width) {
        // Leaves _Alpha as it is, so a fade set before goes on.
        if (OutlineOf(name) is not { } material) return;
        material.SetColour(OutlineProName_OutlineColor, colour);
        material.SetFloat(OutlineProName_Outline, width);
    }

    /// <summary>
    /// A feature of another type, a missing override material and a dead one all end as null, so
    /// callers need just one test.
    /// </summary>
    static Material? OutlineOf(string name) => getAuraRendererFeature(name)?.settings.overrideMaterial is { } material && material.Alive() ? material : null;

    /// <summary>
    /// Only the first path counts; an empty list or a null first entry gives none.
    /// </summary>
    static RenderPath? CurrentPath => RenderPipeline.Current.Paths is [{ } first, ..] ? first : null;
}
