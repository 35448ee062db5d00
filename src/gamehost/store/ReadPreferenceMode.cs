namespace Kestrix.GameHost;

/// <summary>Which copy of a store answers.</summary>
public enum ReadPreferenceMode {
    Primary = 1,
    PrimaryPreferred,
    Secondary,
    SecondaryPreferred,
    Nearest,
}
