namespace Client.Content;

/// <summary>What kind of scripts a build runs on; the same names as <see cref="RecoverySourceKind"/>.</summary>
public enum HybridRecoveryBuildVariant { EditorSource, ReconstructedPayload, OfficialPayload, RecoveredBaseline }

public static class HybridRecoveryBuildVariantParser {
    public static HybridRecoveryBuildVariant Parse(string? value) =>
        RecoveryPlatformParser.Parse<HybridRecoveryBuildVariant>(value, "unknown_recovery_build_variant");
}
