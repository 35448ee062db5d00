using System.Text;

namespace Vexmoor;

/// <summary>The log file of this run: plain UTF-8 text, which others may read while it is written. Any thread.</summary>
sealed class LogFile {
    const int BufferSize = 65536;
    const int LongestLine = BufferSize / 4;             // no UTF-16 unit needs more than four bytes

    readonly Lock m_kStreamLock = new();
    readonly byte[] s_kWriteBuffer = new byte[BufferSize];
    FileStream? m_kFileStream;
    int filled;                                         // bytes of the buffer that still have to go into the file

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

    /// <summary>Appends the lines; after an error the file is closed, and the next call opens it anew.</summary>
    public void Append(string path, List<string> lines) {
        lock (m_kStreamLock) {
            try {
                m_kFileStream ??= Open(path);
                foreach (var line in lines) Write(line, m_kFileStream);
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
