using Engine;
using Vexmoor;
using ZkQS;

namespace Client.Game;

/// <summary>Takes the messages of the quality system into the log.</summary>
public sealed class QS_Log : DevicesLevelLogger {
    public void LogError(string message, string e) => GS_Debug.LogFormat(LogKind.Error, false, message, e);
    public void LogWarning(string message) => GS_Debug.LogFormat(LogKind.Warning, false, message);
}
