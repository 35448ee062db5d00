/*
 * Finds the render feature that draws particles into a smaller picture, sets its scale and
 * switches it on or off. The three public setters go through Find and do nothing when it returns
 * null.
 */
using Client.Stage;
using Engine;
using Engine.Graphics;
using Vexmoor.OffScreenParticle;

namespace OffScreenParticle;

/// <summary>Switches the drawing of particles into a smaller picture.</summary>
public static class OSPUtils {
    /// <summary>That of the main camera; of several the last.</summary>
    public static OffScreenParticleRenderFeature? GetOSPRenderFeature() {
        var paths = RenderPipeline.Current.Paths;
        if (RD_RenderSetting.m_kMainCamera is not { } camera || paths.Count == 0) return null;
        // A camera path outside the list is moved to the nearest end: with 2 paths, 5 becomes 1.
        return paths[Math.Clamp(camera.Path, 0, paths.Count - 1)].Features.OfType<OffScreenParticleRenderFeature>().LastOrDefault();
    }

    /// <summary>1 to 16 times smaller.</summary>
    public static void SetOSPScale(OffScreenParticleRenderFeature? feature, int scaleLevel, bool bAutoGetRenderFeature) {
        if (Find(feature, bAutoGetRenderFeature) is { } found) found.setting.scalingLevel = Math.Clamp(scaleLevel, 1, 16);
    }

    public static void OpenOSPScale(OffScreenParticleRenderFeature? feature, bool bAutoGetRenderFeature) {
        if (Find(feature, bAutoGetRenderFeature) is { } found) found.Active = true;
    }

    public static void CloseOSPScale(OffScreenParticleRenderFeature? feature, bool bAutoGetRenderFeature) {
        // Only the switch changes; the scale stays for the next opening.
        if (Find(feature, bAutoGetRenderFeature) is { } found) found.Active = false;
    }

    /// <summary>
    /// A given feature wins; the main camera's is looked up only if looks is true. Finding none is
    /// logged here, so callers needn't.
    /// </summary>
    static OffScreenParticleRenderFeature? Find(OffScreenParticleRenderFeature? feature, bool looks) {
        if (feature == null && looks) feature = GetOSPRenderFeature();
        if (feature == null) Log.Error("[OSP] OffScreenParticleRenderFeature not found. Please ensure it is added to the camera renderer.");
        return feature;
    }
}
