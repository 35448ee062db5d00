namespace Kestrix.Property.Common;

/// <summary>Who gets a property, and what becomes of it.</summary>
public static class PropertyFlag {
    /// <summary>The player whose entity it is.</summary>
    public const uint OWN_CLIENT = 2;

    /// <summary>Players who see the entity.</summary>
    public const uint OTHER_CLIENTS = 4;

    /// <summary>Stored with the entity.</summary>
    public const uint PERSISTENT = 16;

    /// <summary>Moves with the entity to another server.</summary>
    public const uint MIGRATABLE = 32;

    public static bool IsOwnClient(uint flag) => (flag & OWN_CLIENT) != 0;

    public static bool IsOtherClient(uint flag) => (flag & OTHER_CLIENTS) != 0;
}

/// <summary>What the writer of an entity's properties includes.</summary>
[Flags]
public enum RetrievePropertiesFlags : byte {
    NONE = 0,
    META = 1,
    DATA = 2,
    BOTH = 3,
    DEFAULT_VALUE_OPTIMAZATION = 4,
    IGNORE_ID = 8,
}
