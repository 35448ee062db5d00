namespace Client.Content;

/// <summary>
/// What a content root is known by: the digests of its two lists, and whether all of it has arrived. The keys of the files are the names here.
/// </summary>
public abstract class RecoveryDescriptor {
    public const string StagingMode = "adb_app_owned";

    public string? layout_version, manifest_sha256, identity_sha256, staging_mode;
    public bool staging_complete;
}

/// <summary>Comes with the program: which content it expects.</summary>
public sealed class RecoveryBootstrapDescriptor : RecoveryDescriptor;

/// <summary>Lies in the content root: which content that is.</summary>
public sealed class RecoveryActiveDescriptor : RecoveryDescriptor;
