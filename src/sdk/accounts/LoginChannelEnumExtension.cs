using System.ComponentModel;
using System.Reflection;

namespace Zk;

/// <summary>Which module and which class serve a way to sign in.</summary>
public static class LoginChannelEnumExtension {
    public static string GetSdkId(this Enum value) => Attribute<SDKID>(value)?.Remark ?? value.ToString();

    /// <summary>None when the platform's module does all of the work.</summary>
    public static Type? GetLoginClass(this Enum value) => typeof(Login).Assembly.GetType($"Zk.{value.GetSdkId()}Login");

    public static string GetEnumDescription(this Enum value) => Attribute<DescriptionAttribute>(value)?.Description ?? value.ToString();

    static T? Attribute<T>(Enum value) where T : Attribute => value.GetType().GetField(value.ToString())?.GetCustomAttribute<T>();
}
