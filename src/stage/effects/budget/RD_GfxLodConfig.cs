/*
 * Holds the numbers that bound how many particles may live at once, by platform and device tier,
 * with weights for each kind of scene. GetDevicePreset picks the platform first and then the tier
 * within it, while GetSceneConfig picks the weights. Both hand out the stored objects themselves,
 * so a change to a result is a change to this asset.
 */
using Engine;
using Engine.Assets;

namespace Client.Stage;

public enum GfxSceneType { Social, PvP, PvE }

/// <summary>How much a machine can do.</summary>
public enum GfxDeviceTier { Lowest, Low, Medium, High, Ulta }

/// <summary>How many particles may live at once, and how soon that is looked at again.</summary>
public sealed partial class RD_GfxLodConfig : Asset {
    [Stored] public int scoreLow = 2, scoreMedium = 4, scoreHigh = 6;
    [Stored] public RD_GfxSceneConfig socialConfig = new(), pvpConfig = new(), pveConfig = new();
    [Stored] public RD_GfxPlatformDevicePreset androidPreset = new(), iosPreset = new(), pcPreset = new();
    /// <summary>Seconds.</summary>
    [Stored] public float refreshInterval = 0.5f;
    /// <summary>Metres from the player.</summary>
    [Stored] public float distanceNear = 15, distanceMid = 30, distanceFar = 50;

    /// <summary>
    /// Social shares the last arm with any value outside the enum, so a new kind of scene gets the
    /// social weights until it has an arm.
    /// </summary>
    public RD_GfxSceneConfig GetSceneConfig(GfxSceneType type) => type switch {
        GfxSceneType.PvE => pveConfig,
        GfxSceneType.PvP => pvpConfig,
        _ => socialConfig,
    };

    /// <summary>
    /// Anything that isn't a phone takes the PC presets; the system only decides between the two
    /// phone presets. Medium shares the last arm with unknown tiers, so a 7 cast to the enum gets
    /// the medium preset. Callers must expect null, as a preset may be empty.
    /// </summary>
    public RD_GfxDevicePreset? GetDevicePreset(GfxDeviceTier tier) {
        var platform = !Engine.App.Device.IsPhone ? pcPreset : OperatingSystem.IsIOS() ? iosPreset : androidPreset;
        return tier switch {
            GfxDeviceTier.Lowest => platform.lowestPreset,
            GfxDeviceTier.Low => platform.lowPreset,
            GfxDeviceTier.High => platform.highPreset,
            GfxDeviceTier.Ulta => platform.ultaPreset,
            _ => platform.mediumPreset
        };
    }
}

[Stored]
public sealed partial class RD_GfxDevicePreset { public int maxTotalParticles = 50000; }

[Stored]
public sealed partial class RD_GfxPlatformDevicePreset {
    /// <summary>
    /// A new asset starts from these figures, not from the 50000 that the class gives to a preset
    /// made without them.
    /// </summary>
    public RD_GfxDevicePreset? ultaPreset = new() { maxTotalParticles = 700 };
    public RD_GfxDevicePreset? highPreset = new() { maxTotalParticles = 500 };
    public RD_GfxDevicePreset? mediumPreset = new() { maxTotalParticles = 400 };
    public RD_GfxDevicePreset? lowPreset = new() { maxTotalParticles = 300 };
    public RD_GfxDevicePreset? lowestPreset = new() { maxTotalParticles = 300 };
}

/// <summary>What counts in a kind of scene.</summary>
[Stored]
public sealed partial class RD_GfxSceneConfig {
    public RD_GfxEffectTypeWeights effectTypeWeights = new();
    public RD_GfxCasterTagWeights casterTagWeights = new();
}

[Stored]
public sealed partial class RD_GfxEffectTypeWeights { public int scene, pet, cloth, battle, common, tutorial, mount; }

[Stored]
public sealed partial class RD_GfxCasterTagWeights { public int scene, self, ally, enemyPlayer, mob, boss; }
