using System.Text;
using System.Text.Json;
using Engine;
using Vexmoor;

namespace Client.Content;

/// <summary>
/// Where the game's packs and scripts are read from: the folder that was staged for this program, or the shipped one. It is
/// decided once at each start, so that what was checked is what is used.
/// </summary>
public sealed class RecoveryContentRoot {
    const string Packs = "VFS/", Recovery = "Recovery/", Scripts = "LuaPayload";

    readonly string shipped;
    readonly string? staged;

    RecoveryContentRoot(string shipped, string? staged) => (this.shipped, this.staged) = (shipped, staged);

    public string PhysicalRoot => staged ?? shipped;

    /// <summary>Has the lists that content is checked against.</summary>
    public string ShippedRoot => shipped;

    public bool IsStaged => staged != null;

    /// <summary>Reads scripts and what goes with them; there from the moment that the root is open.</summary>
    public RecoveryFileContentReader? Reader { get; private set; }

    public RecoveryActiveDescriptor? Active { get; private set; }
    public string ContentSha256 { get; private set; } = "";

    /// <summary>Content was staged when there is an index or a folder of scripts.</summary>
    public static RecoveryContentRoot Find() => Find(Folders.Shipped, RecoveryContentLayout.ResolveRoot(AppConst.ExternalDataPath));

    internal static RecoveryContentRoot Find(string shipped, string staged) =>
        new(shipped, File.Exists(Path.Combine(staged, Packs, AssetMetaMapper.FileName)) || Directory.Exists(Path.Combine(staged, Scripts)) ? staged : null);

    // ---- files ----

    /// <summary>The file that is read for one of the shipped list. The staged folder has the scripts directly in it.</summary>
    public string PathOf(string listed) =>
        staged == null ? Path.Combine(shipped, listed)
        : listed.StartsWith(Packs, StringComparison.Ordinal) ? Path.Combine(staged, listed)
        : listed.StartsWith(Recovery, StringComparison.Ordinal) ? Path.Combine(staged, listed[Recovery.Length..])
        : Path.Combine(shipped, listed);

    /// <summary>The same for the player, who can't know where staged files lie.</summary>
    public string NameOf(string listed) => staged == null ? listed : PathOf(listed);

    // ---- opening it ----

    /// <summary>Proves that it has the content that the program expects. The error is a code that says what is wrong.</summary>
    public bool TryOpen(RecoveryBootstrapDescriptor? bootstrap, out string error) {
        try {
            error = "";
            Require(bootstrap != null, "recovery_bootstrap_missing");
            Require(bootstrap!.layout_version == "v1", "recovery_layout_version_mismatch");
            RecoveryPathRules.RequireSha256(bootstrap.manifest_sha256, "recovery_bootstrap_manifest_hash_invalid");
            RecoveryPathRules.RequireSha256(bootstrap.identity_sha256, "recovery_bootstrap_identity_hash_invalid");
            Require(bootstrap.staging_mode == RecoveryDescriptor.StagingMode, "recovery_staging_mode_unsupported");
            Require(bootstrap.staging_complete, "recovery_staging_incomplete");

            var reader = new RecoveryFileContentReader(staged ?? Path.Combine(shipped, Recovery), listed: ContentTree.NamesIn(shipped, Recovery));
            var active = ReadActive(reader);
            Require(active.staging_complete, "recovery_staging_incomplete");
            Require(active.layout_version == bootstrap.layout_version, "recovery_layout_version_mismatch");
            Require(active.staging_mode == bootstrap.staging_mode, "recovery_staging_mode_mismatch");
            Require((active.manifest_sha256, active.identity_sha256) == (bootstrap.manifest_sha256, bootstrap.identity_sha256),
                "recovery_active_descriptor_hash_mismatch");
            RequireFile(reader, RecoveryContentLayout.Manifest, bootstrap.manifest_sha256, "recovery_manifest_missing", "recovery_manifest_hash_mismatch");
            RequireFile(reader, RecoveryContentLayout.Identity, bootstrap.identity_sha256, "recovery_identity_missing", "recovery_identity_hash_mismatch");
            (Reader, Active, ContentSha256) = (reader, active, reader.ComputeTreeSha256());
            return true;
        } catch (RecoveryPolicyException e) { error = e.Code; } catch (Exception e) { error = "recovery_content_root_open_failed:" + e.GetType().Name; }
        return false;
    }

    static RecoveryActiveDescriptor ReadActive(RecoveryFileContentReader reader) {
        Require(reader.Exists(RecoveryContentLayout.Active), "recovery_active_descriptor_missing");
        try { return Json.Read<RecoveryActiveDescriptor>(reader.ReadAllText(RecoveryContentLayout.Active, Encoding.UTF8)); }
        catch (JsonException) { throw new RecoveryPolicyException("recovery_active_descriptor_invalid"); }
    }

    static void RequireFile(RecoveryFileContentReader reader, string path, string? digest, string missing, string different) {
        Require(reader.Exists(path), missing);
        Require(reader.ComputeSha256(path) == digest, different);
    }

    static void Require(bool isRight, string errorCode) { if (!isRight) throw new RecoveryPolicyException(errorCode); }

    public RecoveryContentRuntimeEvidence CreateRuntimeEvidence() =>
        new(Active?.layout_version ?? "", Active?.manifest_sha256 ?? "", Active?.identity_sha256 ?? "", ContentSha256,
            Active?.staging_mode ?? "", Active?.staging_complete ?? false);
}

/// <summary>What logs and reports say of the content.</summary>
public sealed record RecoveryContentRuntimeEvidence(
    string layout_version, string manifest_sha256, string identity_sha256, string content_sha256, string staging_mode, bool staging_complete);
