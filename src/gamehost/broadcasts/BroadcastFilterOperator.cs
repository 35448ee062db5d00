namespace Kestrix.GameHost;

public enum BroadcastFilterOperator {
    EQ,
    NE,
    GT,
    GTE,
    LT,
    LTE,

    /// <summary>How many there are.</summary>
    EnumEnd,
}
