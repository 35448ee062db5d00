namespace Zk;

/// <summary>A module of the platform has no such function.</summary>
public sealed class SDKMethodNotFoundException : Exception {
    public SDKMethodNotFoundException() { }
    public SDKMethodNotFoundException(string message) : base(message) { }
}
