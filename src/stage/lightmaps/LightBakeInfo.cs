/*
 * Copies what a light holds about its baking and writes it back later, or writes a record filled
 * by hand, as StoredSunlight does.
 */
using Engine;
using Engine.Graphics;

namespace Client.Stage;

/// <summary>What the lightmaps of one set know of the sun.</summary>
[Stored]
public partial struct LightBakeInfo {
    public Light? directionalLight;
    public int probeOcclusionLightIndex, occlusionMaskChannel;
    public BakeKind lightmapBakeType;
    public int mixedLightingMode;
    public bool isBaked;

    public void SetFromLight(Light light) {
        directionalLight = light;
        var bake = light.Bake;
        probeOcclusionLightIndex = bake.Probe;
        occlusionMaskChannel = bake.Channel;
        lightmapBakeType = bake.Kind;
        mixedLightingMode = bake.MixedMode;
        isBaked = bake.IsBaked;
    }

    public readonly void Apply() {
        // A light that is unset or gone is skipped. The light's whole record is replaced, so
        // fields left at their default overwrite what it had.
        if (directionalLight.Alive())
            directionalLight.Bake = new() {
                Probe = probeOcclusionLightIndex,
                Channel = occlusionMaskChannel,
                Kind = lightmapBakeType,
                MixedMode = mixedLightingMode,
                IsBaked = isBaked,
            };
    }
}
