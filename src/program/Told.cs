using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Client.Game;

namespace Client;

/// <summary>
/// What the program says when it has no window, or none any more. On Windows nobody sees its console, so it comes in a box of the system. This needs
/// no other assembly: one of them may be what is missing.
/// </summary>
static class Told {
    const uint Error = 0x10;

    // Runs before everything else, also before the code that can't be loaded.
    [ModuleInitializer]
    internal static void HearFaults() => AppDomain.CurrentDomain.UnhandledException += static (_, e) => {
        if (e.ExceptionObject is Exception fault)
            ShowBox($"{fault.GetBaseException().Message}\n\n"
                + "The game has to end. If a file of it is missing or damaged, unpack or install the game again.", true);
    };

    /// <summary>Says it to whoever has started the program.</summary>
    public static void Say(string text, bool isFault = true) {
        (isFault ? Console.Error : Console.Out).WriteLine(text);
        ShowBox(text, isFault);
    }

    // Programs that start it without a window read what it writes.
    static void ShowBox(string text, bool isFault) {
        if (OperatingSystem.IsWindows() && !Environment.GetCommandLineArgs().Any(static word => word is "--headless" or "--picture" or "--tour"))
            _ = MessageBox(0, text, Product.Name, isFault ? Error : 0);
    }

    [DllImport("user32", EntryPoint = "MessageBoxW", CharSet = CharSet.Unicode)]
    static extern int MessageBox(nint window, string text, string title, uint kind);
}
