/*
 * Builds the text of one entry in a buffer: time, level, category and thread, then the position if
 * there is one, event id, message and exception. StructuredOutput's thread calls it for each entry
 * and writes the collected bytes out itself.
 */
using System.Buffers;
using System.Globalization;
using System.Text;
using System.Text.Unicode;

namespace Kestrix.Logging;

/// <summary>Turns entries into the lines of the structured outputs, as UTF-8.</summary>
sealed class CustomBriselFormatter {
    /// <summary>
    /// Indexed by the value of LogLevel, so the order must match that enum, from 0 for Trace to 6
    /// for None.
    /// </summary>
    static readonly string[] levels = ["Trace", "Debug", "Info", "Warn", "Error", "Fatal", "None"];

    public void FormatLogEntry(IBufferWriter<byte> writer, in LogEntry entry) {
        int room = 128, written;
        // A failed try advances nothing, so the next one starts over at the same place with 256
        // bytes, then 512.
        while (!Utf8.TryWrite(writer.GetSpan(room), CultureInfo.InvariantCulture,
                   $"[{entry.Time:yyyy-MM-dd HH:mm:ss.ffffff}][{levels[(int)entry.Level]}]{entry.Category}[{entry.ThreadId}]", out written)) {
            room *= 2;
        }
        writer.Advance(written);
        if (entry.LineNumber != 0) Write(writer, $"[{Log.FileName(entry.FilePath)}:{entry.LineNumber}]");
        if (entry.MemberName != null) Write(writer, $"[{entry.MemberName}]");
        Write(writer, $"[{entry.EventId}][{Log.s_commitID}] ");
        Write(writer, entry.Message);
        if (entry.Exception != null) {
            Write(writer, Environment.NewLine);
            WriteException(writer, entry.Exception);
        }
        Write(writer, Environment.NewLine);
    }

    static void WriteException(IBufferWriter<byte> writer, Exception exception) {
        Write(writer, $"{exception.GetType().FullName}: {exception.Message}");
        // Inner exceptions come before the outer stack, so the innermost trace is printed first.
        if (exception.InnerException != null) {
            Write(writer, Environment.NewLine + " ---> ");
            WriteException(writer, exception.InnerException);
            Write(writer, Environment.NewLine + "   --- End of inner exception stack trace ---");
        }
        if (exception.StackTrace != null) Write(writer, Environment.NewLine + exception.StackTrace);
    }

    static void Write(IBufferWriter<byte> writer, string text) => Encoding.UTF8.GetBytes(text, writer);
}
