namespace Vexmoor;

/// <summary>The colours that a log line can have.</summary>
public enum DebugColor {
    RED,
    GREEN,
    BLUE,
    YELLOW
}
