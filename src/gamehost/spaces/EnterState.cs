namespace Kestrix.GameHost;

/// <summary>Whether an entity is among those who can see each other in a space.</summary>
public enum EnterState {
    /// <summary>It never was.</summary>
    ENTERING,
    ENTERED,
    LEAVE,
}
