using System.Buffers;

namespace Kestrix.Logging;

/// <summary>Structured lines in files: a new one each day, each start, and whenever the current one is full.</summary>
sealed class RollingFileOutput : StructuredOutput {
    readonly string directory;
    readonly string prefix;
    readonly long maxSize;
    FileStream? file;
    DateTime day;

    public RollingFileOutput(string directory, string prefix, long maxSizeKB, int capacity) : base(capacity, "KestrixLogFile") {
        this.directory = directory;
        this.prefix = prefix;
        maxSize = maxSizeKB * 1024;
        Start();
    }

    protected override void BeforeEntry(DateTime time, ArrayBufferWriter<byte> buffer) {
        if (file != null && time.Date == day && file.Length + buffer.WrittenCount < maxSize) return;
        WriteOut(buffer);
        day = time.Date;
        file?.Dispose();
        file = Create(time);
    }

    FileStream Create(DateTime time) {
        Directory.CreateDirectory(directory); // here, so that a folder that can't be made ends the log alone; and somebody may have tidied up
        for (int sequence = 0; ; sequence++) {
            string path = string.Format("{0}/{1}_{2:yyyy-MM-dd}_{3:0}.log", directory, prefix, time, sequence);
            try {
                // Unbuffered: lines are there when the program dies.
                return new FileStream(path, FileMode.CreateNew, FileAccess.Write, FileShare.Read, 0);
            } catch (IOException) when (File.Exists(path)) {
                // Written earlier today, or by another process.
            }
        }
    }

    protected override void Write(ReadOnlySpan<byte> lines) => file?.Write(lines);

    public override void Dispose() {
        base.Dispose();
        file?.Dispose();
    }
}
