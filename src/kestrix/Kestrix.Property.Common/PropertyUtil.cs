namespace Kestrix.Property.Common;

public static class PropertyUtil {
    static bool s_enableDebug;

    /// <summary>Whether unknown names in stored properties are reported.</summary>
    public static bool EnableDebug => s_enableDebug;

    public static void SetPropertyDebug(bool flag) => s_enableDebug = flag;
}
