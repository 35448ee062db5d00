namespace Zk;

/// <summary>Another name for a value of an enumeration where it names a module.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class SDKID(string remark) : Attribute {
    public string Remark => remark;
}
