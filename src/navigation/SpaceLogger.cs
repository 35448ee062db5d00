using TqSceneSpace;
using Vexmoor;

namespace Client.Navigation;

/// <summary>Puts what the walk grid reports into the game's log.</summary>
sealed class SpaceLogger : ISpaceLogger {
    public void Debug(string message) => GS_Debug.Log(message);
    public void Info(string message) => GS_Debug.Log(message);
    public void Warn(string message) => GS_Debug.LogWarning(message);
    public void Error(string message) => GS_Debug.LogError(message);
    public void Fatal(string message) => GS_Debug.LogError(message);
}
