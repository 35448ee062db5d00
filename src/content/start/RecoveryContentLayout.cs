namespace Client.Content;

public static class RecoveryContentLayout {
    /// <summary>Where content lies that was staged for this program.</summary>
    public static string ResolveRoot(string persistentDataPath) =>
        string.IsNullOrWhiteSpace(persistentDataPath) ? throw new RecoveryPolicyException("persistent_data_path_missing")
            : Path.Combine(Path.GetFullPath(persistentDataPath), "RodavadEzovNative", "v1");
}
