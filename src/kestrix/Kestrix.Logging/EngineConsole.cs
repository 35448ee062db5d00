namespace Kestrix.Logging;

/// <summary>The console of the program around the framework. A game puts its own log here; without one, lines go to standard output.</summary>
public static class EngineConsole {
    public static Action<string> LogNormal { get; set; } = Console.Out.WriteLine;
    public static Action<string> LogWarning { get; set; } = Console.Out.WriteLine;
    public static Action<string> LogError { get; set; } = Console.Out.WriteLine;
    public static Action<Exception> LogException { get; set; } = e => Console.Out.WriteLine(e);
}
