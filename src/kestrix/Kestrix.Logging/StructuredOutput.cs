using System.Buffers;
using System.Threading.Channels;

namespace Kestrix.Logging;

/// <summary>
/// Formats and writes entries on a background thread. A caller only waits when <c>capacity</c> entries are waiting already.
/// </summary>
abstract class StructuredOutput : ILogger, IDisposable {
    const int WriteThreshold = 64 * 1024;

    readonly Channel<LogEntry> entries;
    readonly Thread writer;
    readonly CustomBriselFormatter formatter = LogManager.CreateCustomBriselFormatter();

    protected StructuredOutput(int capacity, string threadName) {
        entries = Channel.CreateBounded<LogEntry>(new BoundedChannelOptions(capacity) { SingleReader = true });
        writer = new Thread(Run) { Name = threadName, IsBackground = true };
    }

    protected void Start() => writer.Start();

    public bool IsEnabled(LogLevel level) => true;

    public void Log<TState>(LogLevel level, int eventId, TState state, Exception? exception, Func<TState, Exception?, string> describe) {
        var entry = new LogEntry(DateTime.Now, level, "", Environment.CurrentManagedThreadId, eventId, describe(state, exception), exception);
        while (!entries.Writer.TryWrite(entry)) {
            if (!entries.Writer.WaitToWriteAsync().AsTask().GetAwaiter().GetResult()) return;
        }
    }

    void Run() {
        try {
            WriteEntries();
        } catch (Exception e) {                         // nothing else stands between it and the end of the process
            entries.Writer.TryComplete();
            ErrorOutput.WriteLine($"This log ends here: {e.Message}");
        }
    }

    void WriteEntries() {
        var buffer = new ArrayBufferWriter<byte>();
        ChannelReader<LogEntry> entries = this.entries.Reader;
        while (entries.WaitToReadAsync().AsTask().GetAwaiter().GetResult()) {
            while (entries.TryRead(out LogEntry entry)) {
                BeforeEntry(entry.Time, buffer);
                formatter.FormatLogEntry(buffer, entry);
                if (buffer.WrittenCount >= WriteThreshold) WriteOut(buffer);
            }
            WriteOut(buffer);
        }
    }

    protected void WriteOut(ArrayBufferWriter<byte> buffer) {
        if (buffer.WrittenCount == 0) return;
        try {
            Write(buffer.WrittenSpan);
        } catch (IOException e) {
            // A full disk or a closed console must not take the program down, nor can it be logged here.
            ErrorOutput.WriteLine($"Log lines lost: {e.Message}");
        }
        buffer.ResetWrittenCount();
    }

    /// <summary>The lines so far may have to be written before this entry.</summary>
    protected virtual void BeforeEntry(DateTime time, ArrayBufferWriter<byte> buffer) { }

    protected abstract void Write(ReadOnlySpan<byte> lines);

    /// <summary>Writes what is waiting and ends.</summary>
    public virtual void Dispose() {
        entries.Writer.TryComplete();
        writer.Join(TimeSpan.FromSeconds(2));
    }
}
