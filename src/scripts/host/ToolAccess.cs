using Client.Content;
using Engine;
using Engine.Scenes;

namespace Client.Scripts;

/// <summary>
/// Whether this copy of the game has its tools. It has them where it stands in the project that it was built from, and where the settings file
/// beside the program says "use_gm". What the network sends makes no difference, so no server can open them on a player's machine.
/// </summary>
public static class ToolAccess {
    /// <summary>Looked up once: nothing that comes later changes it.</summary>
    public static bool IsOn { get; } = Allows(ScriptSource.Project, LauncherConfig.GetOwnBuildConfig("use_gm"));

    /// <summary>For tools that a scene or a script could bring in by their class names: where they aren't allowed they stay off.</summary>
    public static bool Admits(Component tool) {
        if (IsOn) return true;
        tool.Enabled = false;
        Log.Warning($"{tool.GetType().Name} is only there for those who make the game");
        return false;
    }

    internal static bool Allows(string? project, string setting) => project != null || bool.TryParse(setting, out bool on) && on;
}
