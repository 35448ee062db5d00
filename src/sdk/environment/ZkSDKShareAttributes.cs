namespace Zk;

/// <summary>The function of the platform's modules that shares in this way.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ZkSDKShareFunc(string data) : Attribute {
    public string Data => data;
}

/// <summary>The module of the platform that shares there.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class ZkSDKShareModule(string data) : Attribute {
    public string Data => data;
}
