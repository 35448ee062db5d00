/*
 * Serves as SpaceLog's logger until the host sets one, and again after it sets null.
 */
namespace TqSceneSpace;

/// <summary>Drops every message.</summary>
public class NullSpaceLogger : ISpaceLogger {
    /// <summary>
    /// SpaceLog tests for the type, so other instances also skip deferred messages.
    /// </summary>
    public static readonly NullSpaceLogger Instance = new();

    public void Debug(string message) { }
    public void Info(string message) { }
    public void Warn(string message) { }
    public void Error(string message) { }
    public void Fatal(string message) { }
}
