namespace Zk;

/// <summary>The module of the platform that shares there.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ZkSDKShareModule(string data) : Attribute {
    public string Data => data;
}
