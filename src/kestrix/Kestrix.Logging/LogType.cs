namespace Kestrix.Logging;

/// <summary>What stands in for a console.</summary>
public enum LogType {
    None,
    Engine,

    /// <summary>Standard output, one structured line an entry.</summary>
    BriselConsole,
}
