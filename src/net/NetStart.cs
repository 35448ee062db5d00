using Client.Base;
using Client.Scripts;
using Kestrix.Logging;
using Vexmoor;

namespace Client.Net;

/// <summary>What the connection to the game's servers does at the start, in each frame and at the end.</summary>
public static class NetStart {
    public static void Join(AreaSteps steps) {
        ScriptTypes.Add(Exports.Types);
        EngineConsole.LogNormal = GS_Debug.Log;
        EngineConsole.LogWarning = GS_Debug.LogWarning;
        EngineConsole.LogError = GS_Debug.LogError;
        EngineConsole.LogException = static e => Engine.Log.Exception(e);
    }
}
