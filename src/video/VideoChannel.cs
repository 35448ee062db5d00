namespace Vexmoor.Base;

/// <summary>Films of different channels play side by side.</summary>
public enum VideoChannel {
    /// <summary>Cut-scenes.</summary>
    Main,
    /// <summary>Making and choosing characters.</summary>
    Secondary,
    /// <summary>While something loads.</summary>
    Loading
}
