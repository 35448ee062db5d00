namespace TqSceneSpace.Tests;

/// <summary>Takes the library's messages for the length of a test, each with its level in front.</summary>
internal sealed class RecordingLogger : ISpaceLogger, IDisposable {
    public RecordingLogger() => SpaceLog.SetLogger(this);

    public List<string> Lines { get; } = [];

    public void Dispose() => SpaceLog.SetLogger(null);

    public void Debug(string message) => Lines.Add("Debug " + message);
    public void Info(string message) => Lines.Add("Info " + message);
    public void Warn(string message) => Lines.Add("Warn " + message);
    public void Error(string message) => Lines.Add("Error " + message);
    public void Fatal(string message) => Lines.Add("Fatal " + message);
}
