namespace Client.Stage;

/// <summary>How much this machine can do, as far as effects go.</summary>
public static class RD_GfxDeviceProfile {
    public static GfxDeviceTier CurrentTier { get; private set; } = GfxDeviceTier.High;

    public static void SetTier(GfxDeviceTier tier) => CurrentTier = tier;
}
