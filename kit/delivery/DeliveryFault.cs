namespace Delivery;

/// <summary>What a server does wrong when it is told to, so that a client can be seen to cope with it.</summary>
enum DeliveryFault {
    None,
    /// <summary>It knows no file.</summary>
    NotFound,
    /// <summary>It sends half, and closes the connection.</summary>
    ShortBody,
    /// <summary>It sends the whole file instead of the range.</summary>
    WholeFile,
    /// <summary>It says nothing at all.</summary>
    Silence,
    /// <summary>It falls silent in the middle.</summary>
    SilentBody,
    /// <summary>From the middle on a byte comes now and then.</summary>
    Trickle,
    /// <summary>It sends other bytes.</summary>
    WrongBytes,
    /// <summary>It sends other ranges than were asked for.</summary>
    WrongRange,
    /// <summary>Its answer never ends.</summary>
    Endless
}
