using System.Runtime.InteropServices;
using System.Text;

namespace Engine;

/// <summary>
/// Writes to the console in portions that fit. Whoever started the program may not read what it says, and outside of Windows a process
/// can't end while a thread is held up inside of the console: so the thread waits for room before it writes.
/// </summary>
static class ConsoleOutput {
    const int Portion = 1000;                           // letters; a pipe that has room takes 4096 bytes
    const int Interrupted = 4;

    public static void Write(StringBuilder text, bool toError) {
        var console = toError ? Console.Error : Console.Out;
        for (int at = 0; at < text.Length; at += Portion) {
            if (!OperatingSystem.IsWindows()) WaitForRoom(toError ? 2 : 1);
            console.Write(text.ToString(at, Math.Min(Portion, text.Length - at)));
        }
    }

    static void WaitForRoom(int output) {
        var place = new Place { Output = output, Wanted = 4 };
        while (poll(ref place, 1, -1) < 0 && Marshal.GetLastPInvokeError() == Interrupted) { }
    }

    struct Place { public int Output; public short Wanted, Found; }

    [DllImport("libc", SetLastError = true)] static extern int poll(ref Place places, nuint count, int milliseconds);
}
