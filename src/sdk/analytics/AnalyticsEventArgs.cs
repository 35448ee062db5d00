namespace Zk;

/// <summary>How sending some events has ended: a <see cref="ResultCode"/>, or what the server's answer says.</summary>
public sealed class AnalyticsEventArgs(long result, string message) : EventArgs {
    public string Message { get; } = message;
    public long Result { get; } = result;
}
