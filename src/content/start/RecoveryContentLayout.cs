namespace Client.Content;

/// <summary>The files of a content root that belong to none of the game's packs.</summary>
public static class RecoveryContentLayout {
    public const string
        Bootstrap = "recovery-bootstrap.json", Active = "active.json", Manifest = "recovery-compatibility-manifest.json",
        Identity = "recovery-build-identity.json", Payloads = "LuaPayload/";

    /// <summary>Where content lies that was staged for this program.</summary>
    public static string ResolveRoot(string persistentDataPath) =>
        string.IsNullOrWhiteSpace(persistentDataPath) ? throw new RecoveryPolicyException("persistent_data_path_missing")
            : Path.Combine(Path.GetFullPath(persistentDataPath), "RodavadEzovNative", "v1");

    public static string NormalizeLogicalPath(string? value) => RecoveryPathRules.NormalizeRelativeFile(value);
}
