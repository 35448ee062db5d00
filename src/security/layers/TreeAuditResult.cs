namespace Tq5.Security;

/// <summary>How the patch folder differs from its list.</summary>
public sealed class TreeAuditResult {
    /// <summary>Links among them.</summary>
    public List<string> UnlistedToDelete { get; } = [];

    /// <summary>Files that only the letter case tells from one of the list, or from the list itself. They count as unlisted.</summary>
    public List<string> CaseConflicts { get; } = [];

    public List<PatchManifestMember> SizeMismatch { get; } = [];
    public List<PatchManifestMember> Absent { get; } = [];

    /// <summary>Names that the program has on record, and the list doesn't.</summary>
    public List<string> RegisteredUnlisted { get; } = [];

    public bool NeedsRepair => CaseConflicts.Count > 0 || SizeMismatch.Count > 0;
}
