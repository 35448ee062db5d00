namespace TqSceneSpace;

/// <summary>Where the library's messages go; the host installs one with SpaceLog.SetLogger.</summary>
public interface ISpaceLogger {
    void Debug(string message);
    void Info(string message);
    void Warn(string message);
    void Error(string message);
    void Fatal(string message);
}
