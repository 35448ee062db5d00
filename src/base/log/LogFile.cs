using System.Text;

namespace Vexmoor;

/// <summary>The log file of this run: plain UTF-8 text, which others may read while it is written. Any thread.</summary>
sealed class LogFile {
    const int BufferSize = 65536;
    const int LongestLine = BufferSize / 4;             // no UTF-16 unit needs more than four bytes

    readonly Lock m_kStreamLock = new();
    readonly byte[] s_kWriteBuffer = new byte[BufferSize];
    FileStream? m_kFileStream;

    public bool IsOpen {
        get { lock (m_kStreamLock) return m_kFileStream != null; }
    }

    /// <summary>Starts the file with a line. A file that is open already stays in use.</summary>
    public void Create(string path, string firstLine) {
        lock (m_kStreamLock) {
            m_kFileStream ??= Open(path);
            Write(firstLine, m_kFileStream);
            m_kFileStream.Flush();
        }
    }

    /// <summary>Appends the lines; after an error the file is closed, and the next call opens it anew.</summary>
    public void Append(string path, List<string> lines) {
        lock (m_kStreamLock) {
            try {
                m_kFileStream ??= Open(path);
                foreach (var line in lines) Write(line, m_kFileStream);
                m_kFileStream.Flush();
            } catch {
                Close();
                throw;
            }
        }
    }

    public void Close() {
        lock (m_kStreamLock) {
            var stream = m_kFileStream;
            m_kFileStream = null;
            try { stream?.Dispose(); } catch (IOException) { /* the disk is full: what it held back is lost with it */ }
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
        return new FileStream(path, FileMode.Append, FileAccess.Write, FileShare.Read | FileShare.Delete, BufferSize);
    }

    void Write(string log, FileStream stream) {
        int length = Math.Min(log.Length, LongestLine);
        if (length < log.Length && char.IsHighSurrogate(log[length - 1])) length--;     // never half a character
        int count = Encoding.UTF8.GetBytes(log.AsSpan(0, length), s_kWriteBuffer);
        if (count == 0) return;
        stream.Write(s_kWriteBuffer, 0, count);
        stream.WriteByte((byte)'\n');
    }
}
