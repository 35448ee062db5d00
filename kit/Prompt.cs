using System.Runtime.InteropServices;
using Microsoft.Win32.SafeHandles;

namespace Kit;

/// <summary>
/// What somebody types. A program in the background that reads from its terminal is stopped by the system, and so would be the town for all: this one asks
/// again until the terminal is its own.
/// </summary>
static class Prompt {
    const int ReadInBackground = 21, Ignore = 1;
    static readonly TimeSpan pause = TimeSpan.FromSeconds(0.5);

    [DllImport("libc")] static extern nint signal(int signal, nint handler);

    public static IEnumerable<string> Lines() {
        bool isTerminal = !Console.IsInputRedirected && !OperatingSystem.IsWindows();
        if (isTerminal) signal(ReadInBackground, Ignore);               // then such a read fails
        using TextReader typed = isTerminal ? new StreamReader(new FileStream(new SafeFileHandle(0, false), FileAccess.Read, 1)) : Console.In;
        while (true) {
            string? line;
            try {
                line = typed.ReadLine();
            } catch (IOException) when (isTerminal) {
                Thread.Sleep(pause);
                continue;
            } catch (IOException) {
                line = null;                            // nobody types there any more
            }
            if (line == null) yield break;
            yield return line;
        }
    }
}
