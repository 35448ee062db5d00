namespace Kestrix.Base;

/// <summary>Where the framework brings every failure of a callback, timer, task or connection event.</summary>
public static class ExceptionHandler {
    /// <summary>Logs until the I/O manager installs its own.</summary>
    public static IExceptionHandler Default { get; private set; } = new DefaultExceptionHandler();

    public static void SetExceptionHandler(IExceptionHandler handler) => Default = handler;
}
