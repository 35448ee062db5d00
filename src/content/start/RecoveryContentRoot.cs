using Engine;
using Vexmoor;

namespace Client.Content;

/// <summary>What logs and reports say of the content.</summary>
public sealed record RecoveryContentRuntimeEvidence(string layout_version, string manifest_sha256, string identity_sha256, string content_sha256, string staging_mode, bool staging_complete);

/// <summary>A folder with staged content, or the shipped one when nothing was staged.</summary>
public sealed class RecoveryContentRoot {
    readonly bool isStaged;
    readonly string digest;

    RecoveryContentRoot(string physicalRoot, bool isStaged, string digest) => (PhysicalRoot, this.isStaged, this.digest) = (physicalRoot, isStaged, digest);

    public string PhysicalRoot { get; }

    /// <summary>Staged packs are read from now on instead of the shipped ones.</summary>
    internal static RecoveryContentRoot Open(string digest) {
        string staged = RecoveryContentLayout.ResolveRoot(AppConst.ExternalDataPath), vfs = Path.Combine(staged, "VFS");
        if (!Directory.Exists(vfs)) return new(Folders.Shipped, false, digest);
        RuntimeConst.SetRecoveryVFSPath(vfs);
        return new(staged, true, digest);
    }

    public RecoveryContentRuntimeEvidence CreateRuntimeEvidence() => new("v1", "", "", digest, isStaged ? "adb_app_owned" : "shipped", true);
}
