/*
 * Ordered by severity: loggers compare the values and index name tables with them.
 */
namespace Kestrix.Logging;

public enum LogLevel {
    Trace,
    Debug,
    Information,
    Warning,
    Error,
    Critical,
    None,
}
