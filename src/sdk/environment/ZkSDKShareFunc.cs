namespace Zk;

/// <summary>The function of the platform's modules that shares in this way.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ZkSDKShareFunc(string data) : Attribute {
    public string Data => data;
}
