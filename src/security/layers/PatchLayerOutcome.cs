namespace Tq5.Security;

public enum PatchLayerOutcome {
    /// <summary>None is expected.</summary>
    NoLayer,
    /// <summary>Can be used as it was found.</summary>
    Ok,
    /// <summary>Can be used, now that files were deleted which didn't belong to it.</summary>
    OkAfterDelete,
    /// <summary>Nothing in there can be trusted.</summary>
    Drop,
    /// <summary>The list is right, and some files are damaged.</summary>
    Repair
}
