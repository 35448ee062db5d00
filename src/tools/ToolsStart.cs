using Client.Base;
using Client.Scripts;

namespace Client.Tools;

/// <summary>What the tools for developers do at the start, in each frame and at the end.</summary>
public static class ToolsStart {
    public static void Join(AreaSteps steps) => ScriptTypes.Add(Exports.Types);
}
