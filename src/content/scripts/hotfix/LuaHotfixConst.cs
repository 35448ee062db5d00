using System.Globalization;

namespace Client.Content;

/// <summary>Where script patches are kept between runs. Each process has a folder of its own, so that several don't disturb each other.</summary>
public static class LuaHotfixConst {
    public const string FileExtension = ".bytes";

    public static int ProcessId => Environment.ProcessId;
    public static string ExternalDataPath => RuntimeConst.PersistentDataPath;
    public static string LuaHotfixDir => Path.Combine(ExternalDataPath, "lua_hotfix");

    /// <summary>A copy of the newest patch that an earlier run has got.</summary>
    public static string LastLuaHotfixPath => Path.Combine(LuaHotfixDir, "lua_hotfix" + FileExtension);

    public static string CurrentLuaHotfixDir => Path.Combine(LuaHotfixDir, ProcessId.ToString(CultureInfo.InvariantCulture));
}
