namespace Kestrix.GameHost;

/// <summary>How far an entity's life has come.</summary>
[Flags]
public enum ServerEntityStatusFlag : byte {
    NONE = 0,

    /// <summary>All its values are there.</summary>
    CREATED = 1,
    DESTROYED = 2,

    /// <summary>Its document is in the store; changes go to the journal from now on.</summary>
    JOURNAL_BASE_START = 4,
    IS_PERSISTENT_ENTITY = 8,

    /// <summary>It is leaving for another server.</summary>
    MIGRATED = 16,

    /// <summary>Its first document is on the way to the store.</summary>
    CREATING_IN_DB = 32,

    /// <summary>Its client takes messages about other entities.</summary>
    CLIENT_READY = 64,
}
