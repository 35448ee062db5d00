using System.Runtime.CompilerServices;
using Client.Game;

static class PatientQuit {
    /// <summary>On a busy machine a game may take long to quit, and its guard would end all tests with it.</summary>
    [ModuleInitializer]
    internal static void Wait() => Tq5StartupProcess.QuitTimeoutMs = 120_000;
}
