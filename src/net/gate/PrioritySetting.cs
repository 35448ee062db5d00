namespace Client.Net;

/// <summary>What may become of a message that has waited too long for its frame.</summary>
public enum PrioritySetting : byte {
    /// <summary>It arrives, however late.</summary>
    NonReplaceable,

    /// <summary>It is dropped when a newer one of its kind has come.</summary>
    Replaceable,

    /// <summary>It is dropped.</summary>
    Discardable,
}
