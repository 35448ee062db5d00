namespace Tq5.Security;

/// <summary>Which names leave the record of patched files.</summary>
public sealed class RetirementPlan {
    public List<string> Retire { get; } = [];

    /// <summary>Listed files that aren't here now, and stay on record.</summary>
    public List<string> KeepRegistered { get; } = [];

    /// <summary>Names that no file of a patch can have; they leave too.</summary>
    public List<string> Malformed { get; } = [];

    /// <summary>How many names earlier starts left to do.</summary>
    public int PendingSeen { get; internal set; }

    /// <summary>Only remember them: the record itself was just put back together.</summary>
    public bool DeferSave { get; set; }

    public bool Any => Retire.Count > 0;
}
