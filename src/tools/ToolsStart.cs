using Client.Base;
using Client.Scripts;

namespace Client.Tools;

/// <summary>What the tools for developers do at the start, in each frame and at the end.</summary>
public static class ToolsStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        if (!ToolAccess.IsOn) return;
        ScriptTypes.Add(ToolExports.Types);
        RecentLog.Listen();
    }

    /// <summary>Once the first scene is there.</summary>
    public static void AfterFirstScene() {
        if (!ToolAccess.IsOn) return;
        RodavadEzovUiStateProbe.Boot();
        RecoveryAndroidLoginVisualDiagnostics.Register();
    }
}
