namespace Tq5.Security;

/// <summary>Whether the files of the patch folder may be used, and why not.</summary>
public sealed class PatchLayerCheckResult {
    public PatchLayerOutcome Outcome { get; internal set; }

    /// <summary>What is wrong with the list; none when the fault lies elsewhere.</summary>
    public PatchManifestError Error { get; internal set; }

    /// <summary>One line for the log.</summary>
    public string Detail { get; internal set; } = "";

    public PatchManifest? Manifest { get; internal set; }
    public TreeAuditResult? Audit { get; internal set; }
    public MemberCheckResult? Members { get; internal set; }

    /// <summary>Files that didn't belong there.</summary>
    public List<string> Deleted { get; } = [];

    /// <summary>Damaged files; one can stand here twice.</summary>
    public List<string> ToDeleteForRepair { get; } = [];

    /// <summary>Files that the folder's listing left out.</summary>
    public List<string> ListingMisses { get; } = [];

    /// <summary>Files that had to be there, and aren't.</summary>
    public List<PatchManifestMember> Missing { get; } = [];

    public string ManifestDigest { get; internal set; } = "";

    public bool IsTrusted => Outcome is PatchLayerOutcome.Ok or PatchLayerOutcome.OkAfterDelete;

    /// <summary>The first file that is wrong.</summary>
    public string? FirstOffender =>
        (Audit?.SizeMismatch.FirstOrDefault() ?? Members?.Failed.FirstOrDefault() ?? Members?.Vanished.FirstOrDefault() ?? Missing.FirstOrDefault())?.Path;

    public bool HasConfirmedDefect => FirstOffender != null;
}
