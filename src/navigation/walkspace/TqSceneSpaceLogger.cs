/*
 * Filters messages by severity: each writing method compares the shared threshold with its own
 * level and, if it is let through, adds the prefix and calls GS_Debug.
 */
using TqSceneSpace;
using Vexmoor;

namespace Client.Navigation;

/// <summary>Puts what the walk space reports into the game's log, from <see cref="TqSpace.SpaceLogLevel"/> on.</summary>
public sealed class TqSceneSpaceLogger : ISpaceLogger {
    /// <summary>
    /// The order matters, as the methods compare with &lt;=: a threshold of 2 silences Debug and
    /// Info, while Warn and Error still write.
    /// </summary>
    public const int SpaceLogLevelDebug = 0, SpaceLogLevelInfo = 1, SpaceLogLevelWarn = 2, SpaceLogLevelError = 3, SpaceLogLevelFatal = 4;

    const string Prefix = "[TqSceneSpace] ";

    public void Debug(string message) { if (TqSpace.SpaceLogLevel <= SpaceLogLevelDebug) GS_Debug.Log((object)(Prefix + message)); }
    public void Info(string message) { if (TqSpace.SpaceLogLevel <= SpaceLogLevelInfo) GS_Debug.Log((object)(Prefix + message)); }
    public void Warn(string message) { if (TqSpace.SpaceLogLevel <= SpaceLogLevelWarn) GS_Debug.LogWarning((object)(Prefix + message)); }
    public void Error(string message) { if (TqSpace.SpaceLogLevel <= SpaceLogLevelError) GS_Debug.LogError((object)(Prefix + message)); }
    public void Fatal(string message) { }
}
