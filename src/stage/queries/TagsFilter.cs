namespace Vexmoor.DovelLib;

/// <summary>How the tags of an object must match those that are asked for.</summary>
public enum TagsFilter {
    /// <summary>Nothing passes.</summary>
    None,
    /// <summary>One bit in common.</summary>
    Any,
    /// <summary>Every bit that is asked for.</summary>
    All,
    /// <summary>The same bits.</summary>
    Exact
}
