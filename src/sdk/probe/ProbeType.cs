namespace ZkNetProbe;

/// <summary>Who measures.</summary>
public enum ProbeType {
    /// <summary>Whatever suits this system.</summary>
    Auto,
    WindowsNative, Engine, AndroidNative, IOSNative
}
