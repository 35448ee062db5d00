namespace Kestrix.Telemetry;

/// <summary>Ends a metric's name.</summary>
public enum UnitType {
    None,
    Times,
    Seconds,
    Milliseconds,
    Microseconds,
    Bytes,
    Percent,
    Count,
}
