using Engine;
using Vexmoor;

namespace Client.Content;

/// <summary>What logs and reports say of the content.</summary>
public sealed record RecoveryContentRuntimeEvidence(string layout_version, string manifest_sha256, string identity_sha256, string content_sha256, string staging_mode, bool staging_complete);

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

    public string ContentSha256 { get; private set; } = "";

    /// <summary>Content was staged when there is an index or a folder of scripts.</summary>
    public static RecoveryContentRoot Find() => Find(Folders.Shipped, RecoveryContentLayout.ResolveRoot(AppConst.ExternalDataPath));

    internal static RecoveryContentRoot Find(string shipped, string staged) =>
        new(shipped, File.Exists(Path.Combine(staged, Packs, AssetMetaMapper.FileName)) || Directory.Exists(Path.Combine(staged, Scripts)) ? staged : null);

    /// <summary>The file that is read for one of the shipped list. The staged folder has the scripts directly in it.</summary>
    public string PathOf(string listed) =>
        staged == null ? Path.Combine(shipped, listed)
        : listed.StartsWith(Packs, StringComparison.Ordinal) ? Path.Combine(staged, listed)
        : listed.StartsWith(Recovery, StringComparison.Ordinal) ? Path.Combine(staged, listed[Recovery.Length..])
        : Path.Combine(shipped, listed);

    /// <summary>The same for the player, who can't know where staged files lie.</summary>
    public string NameOf(string listed) => staged == null ? listed : PathOf(listed);

    /// <summary>All scripts that can run, by the names that the list has for them.</summary>
    public IEnumerable<string> FindScripts() {
        string folder = PathOf(Recovery + Scripts);
        return !Directory.Exists(folder) ? [] : Directory.EnumerateFiles(folder, "*.lua", SearchOption.AllDirectories).Select(file => $"{Recovery}{Scripts}/{Path.GetRelativePath(folder, file).Replace('\\', '/')}");
    }

    /// <summary>Packs and scripts are read from here from now on.</summary>
    internal void Use(string digest) {
        ContentSha256 = digest;
        if (staged != null) RuntimeConst.SetRecoveryVFSPath(Path.Combine(staged, Packs));
        RecoveryLuaRuntimeContext.Initialize(staged);
    }

    public RecoveryContentRuntimeEvidence CreateRuntimeEvidence() => new("v1", "", "", ContentSha256, staged != null ? "adb_app_owned" : "shipped", true);
}
