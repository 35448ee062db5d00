using System.ComponentModel;
using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text.RegularExpressions;
using Client.Game;

namespace Client;

/// <summary>
/// What the program says when it has no window, or none any more. Where nobody sees its console it comes in a box of the system. This needs no other
/// assembly: one of them may be what is missing.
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
        if (Environment.GetCommandLineArgs().Any(static word => word is "--headless" or "--picture" or "--tour")) return;
        if (OperatingSystem.IsWindows()) _ = MessageBox(0, text, Product.Name, isFault ? Error : 0);
        else if (IsOfDesktop && NativeLibrary.TryLoad("SDL3", typeof(Told).Assembly, null, out _))
            _ = ShowSimpleMessageBox(isFault ? Error : 0, Product.Name, InLines(text), 0);
        else if (IsOfDesktop) ShowByDesktop();
    }

    // Where the library with that box is what is missing. Each desktop has one of these.
    static void ShowByDesktop() {
        const string text = "The game can't start: its file libSDL3.so is missing or damaged. Unpack or install the game again.";
        string[][] boxes = [["zenity", "--error", "--no-markup", "--text", text], ["kdialog", "--error", text], ["xmessage", "-center", text]];
        foreach (string[] box in boxes) {
            try {
                using var shown = Process.Start(box[0], box[1..]);
                shown.WaitForExit();
                return;
            } catch (Win32Exception) { }                // there is no such program
        }
    }

    // The simplest of these boxes are as wide as their text.
    static string InLines(string text) => Regex.Replace(text, "(.{1,80})(?: +|$)", "$1\n", RegexOptions.Multiline);

    // Desktops hand the program to their log, or throw away what it writes. Terminals, files and other programs keep it for somebody.
    static bool IsOfDesktop => new FileInfo("/proc/self/fd/2").LinkTarget is { } log
        && (log == "/dev/null" || log.StartsWith("socket:", StringComparison.Ordinal) || log.Contains("/.xsession-errors", StringComparison.Ordinal))
        && (Environment.GetEnvironmentVariable("DISPLAY") ?? Environment.GetEnvironmentVariable("WAYLAND_DISPLAY")) is not (null or "");

    [DllImport("user32", EntryPoint = "MessageBoxW", CharSet = CharSet.Unicode)]
    static extern int MessageBox(nint window, string text, string title, uint kind);

    [DllImport("SDL3", EntryPoint = "SDL_ShowSimpleMessageBox")]
    static extern byte ShowSimpleMessageBox(uint kind, [MarshalAs(UnmanagedType.LPUTF8Str)] string title,
        [MarshalAs(UnmanagedType.LPUTF8Str)] string text, nint window);
}
