using System.Globalization;
using System.Text;
using Engine;

namespace Vexmoor;

/// <summary>The log file of this run: plain UTF-8 text, which others may read while it is written. Any thread.</summary>
sealed class LogFile {
    const int BufferSize = 65536;
    const string TimeFormat = "yyyy-MM-dd HH:mm:ss.fff";
    const int LongestLine = BufferSize / 4;             // no UTF-16 unit needs more than four bytes

    static readonly string[] kindLines = ["类型:Error", "类型:Assert", "类型:Warning", "类型:Log", "类型:Exception"];

    /// <summary>A message: lines for its time, its kind, its text and its stack.</summary>
    public readonly record struct Entry(DateTime Time, LogKind Kind, string Text, string Stack);

    readonly Lock m_kStreamLock = new();
    readonly byte[] s_kWriteBuffer = new byte[BufferSize];
    FileStream? m_kFileStream;
    int filled;                                         // bytes of the buffer that still have to go into the file
    readonly byte[] time = new byte[TimeFormat.Length]; // of the last message, and its millisecond: many come in the same one
    long timeIs;

    public bool IsOpen {
        get { lock (m_kStreamLock) return m_kFileStream != null; }
    }

    /// <summary>Starts the file with a line. A file that is open already stays in use.</summary>
    public void Create(string path, string firstLine) {
        lock (m_kStreamLock) {
            m_kFileStream ??= Open(path);
            Write(firstLine, m_kFileStream);
            WriteOut(m_kFileStream);
        }
    }

    /// <summary>Appends the messages; after an error the file is closed, and the next call opens it anew.</summary>
    public void Append(string path, List<Entry> entries) {
        lock (m_kStreamLock) {
            try {
                if (!File.Exists(path)) Close();        // somebody has cleared the folder
                m_kFileStream ??= Open(path);
                foreach (var entry in entries) {
                    WriteTime(entry.Time, m_kFileStream);
                    Write(kindLines[(int)entry.Kind], m_kFileStream);
                    Write(entry.Text, m_kFileStream);
                    Write(entry.Stack, m_kFileStream);
                }
                WriteOut(m_kFileStream);
            } catch {
                Close();
                throw;
            }
        }
    }

    public void Close() {
        lock (m_kStreamLock) {
            var stream = m_kFileStream;
            (m_kFileStream, filled) = (null, 0);
            stream?.Dispose();
        }
    }

    /// <summary>Closes the file and deletes the folder of all logs. Who writes at that moment waits, and begins a new file.</summary>
    public void Delete(string? folder) {
        lock (m_kStreamLock) {
            Close();
            if (Directory.Exists(folder)) Directory.Delete(folder, true);
        }
    }

    static FileStream Open(string path) {
        if (Path.GetDirectoryName(path) is { Length: > 0 } folder) Directory.CreateDirectory(folder);
        return new FileStream(path, FileMode.Append, FileAccess.Write, FileShare.Read | FileShare.Delete, bufferSize: 0);
    }

    void WriteTime(DateTime at, FileStream stream) {
        long millisecond = at.Ticks / TimeSpan.TicksPerMillisecond;
        if (timeIs != millisecond) at.ToLocalTime().TryFormat(time, out _, TimeFormat, CultureInfo.InvariantCulture);
        timeIs = millisecond;
        if (time.Length >= BufferSize - filled) WriteOut(stream);
        time.CopyTo(s_kWriteBuffer, filled);
        filled += time.Length;
        s_kWriteBuffer[filled++] = (byte)'\n';
    }

    void Write(string log, FileStream stream) {
        int length = Math.Min(log.Length, LongestLine);
        if (length < log.Length && char.IsHighSurrogate(log[length - 1])) length--;     // never half a character
        if (length == 0) return;
        if (Encoding.UTF8.GetMaxByteCount(length) >= BufferSize - filled) WriteOut(stream);
        filled += Encoding.UTF8.GetBytes(log.AsSpan(0, length), s_kWriteBuffer.AsSpan(filled));
        s_kWriteBuffer[filled++] = (byte)'\n';
    }

    void WriteOut(FileStream stream) {
        int count = filled;
        filled = 0;                                     // an error must not bring them again
        stream.Write(s_kWriteBuffer, 0, count);
    }
}
