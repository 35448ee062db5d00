namespace Kestrix.Base;

/// <summary>Where the framework brings every failure of a callback, timer, task or connection event.</summary>
public static class ExceptionHandler {
    /// <summary>Logs until the I/O manager installs its own.</summary>
    public static IExceptionHandler Default { get; private set; } = new DefaultExceptionHandler();

    public static void SetExceptionHandler(IExceptionHandler handler) => Default = handler;

    /// <summary>Whatever goes wrong in the step is reported, and its caller goes on. With "Tell" what only a hostile peer can cause ends the line.</summary>
    public static void Guard(Action step) => Guard(static step => step(), step);

    /// <summary>The same for what is called all the time: a step that holds nothing costs no memory.</summary>
    public static void Guard<T>(Action<T> step, T on) {
        try {
            step(on);
        } catch (Exception e) {
            Default.HandleException(e);
        }
    }
}
