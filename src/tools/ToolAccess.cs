using Client.Content;
using Client.Scripts;

namespace Client.Tools;

/// <summary>
/// Whether this copy of the game has its tools. It has them where it stands in the project that it was built from, and where the settings file
/// beside the program says "use_gm". What the network sends makes no difference, so no server can open them on a player's machine.
/// </summary>
public static class ToolAccess {
    /// <summary>Looked up once: nothing that comes later changes it.</summary>
    public static bool IsOn { get; } = Allows(ScriptSource.Project, LauncherConfig.GetOwnBuildConfig("use_gm"));

    internal static bool Allows(string? project, string setting) => project != null || bool.TryParse(setting, out bool on) && on;
}
