namespace Zk;

/// <summary>How grave a line must be to be written.</summary>
public enum LogLevel { Debug, Info, Warn, Error, None }
