namespace Kestrix.GameHost;

/// <summary>How an entity comes to be.</summary>
[Flags]
public enum CreateEntityFlag {
    NONE = 0,

    /// <summary>It is new, and its first document is on the way to the store.</summary>
    CREATING_IN_DB = 1,

    /// <summary>It comes from another server.</summary>
    TELEPORT = 2,
}
