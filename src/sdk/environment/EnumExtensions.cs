using System.Reflection;

namespace Zk;

/// <summary>What attributes say about a value of an enumeration; its name where they say nothing.</summary>
public static class EnumExtensions {
    public static string GetFuncName(this Enum val) => Attribute<ZkSDKShareFunc>(val)?.Data ?? val.ToString();

    public static string GetShareType(this Enum val) => Attribute<ZkSDKShareModule>(val)?.Data ?? val.ToString();

    static T? Attribute<T>(Enum val) where T : Attribute => val.GetType().GetField(val.ToString())?.GetCustomAttribute<T>();
}
