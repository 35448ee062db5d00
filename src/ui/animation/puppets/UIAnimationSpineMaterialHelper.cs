using System.Diagnostics.CodeAnalysis;
using Engine;
using Engine.Graphics;
using Engine.Motion;

namespace UIAnimation;

/// <summary>Lends copies of a puppet's materials to several who change them at once. The last one to give them back brings back the look before.</summary>
public static class UIAnimationSpineMaterialHelper {
    const string fadingKeyword = "_CANVAS_GROUP_COMPATIBLE";

    sealed class RTRef(PuppetLook look) { public readonly PuppetLook Look = look; public int iRefCount; }

    static readonly Dictionary<PuppetGraphic, RTRef> s_tRTRefs = [];

    /// <summary>The copies; none for a puppet that isn't drawn into a texture.</summary>
    public static List<Material>? AcquireRTMaterials(PuppetGraphic? graphic) {
        if (!IsRTPath(graphic)) return null;
        if (!s_tRTRefs.TryGetValue(graphic, out var lent)) {
            s_tRTRefs[graphic] = lent = new(PuppetLook.Begin(graphic));
            if (graphic.DrawnMaterial.HasKeyword(fadingKeyword)) foreach (var copy in lent.Look.Copies) copy.SetKeyword(fadingKeyword, true);
        }
        lent.iRefCount++;
        return lent.Look.Copies;
    }

    /// <summary>Once for each call of <see cref="AcquireRTMaterials"/>.</summary>
    public static void ReleaseRTMaterials(PuppetGraphic? graphic) {
        if (graphic is null || !s_tRTRefs.TryGetValue(graphic, out var lent) || --lent.iRefCount > 0) return;
        lent.Look.End();
        s_tRTRefs.Remove(graphic);
    }

    /// <summary>What draws a puppet whose materials are lent.</summary>
    public static PuppetDisplay? GetRenderTexture(PuppetGraphic? graphic) => graphic is not null ? s_tRTRefs.GetValueOrDefault(graphic)?.Look.Display : null;
    /// <summary>The copies that are lent.</summary>
    public static List<Material>? GetRTMaterials(PuppetGraphic? graphic) => graphic is not null ? s_tRTRefs.GetValueOrDefault(graphic)?.Look.Copies : null;
    /// <summary>Whether a puppet is drawn into a texture first.</summary>
    public static bool IsRTPath([NotNullWhen(true)] PuppetGraphic? graphic) => graphic.Alive() && graphic.SceneObject.Get<PuppetDisplay>() != null;
}
