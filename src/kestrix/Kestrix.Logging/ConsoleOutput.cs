/*
 * Writes the batches that StructuredOutput's background thread hands over to standard output.
 */
namespace Kestrix.Logging;

/// <summary>Structured lines on standard output.</summary>
sealed class ConsoleOutput : StructuredOutput {
    readonly Stream console = Console.OpenStandardOutput();

    /// <summary>
    /// Starts the thread only after the base constructor has created it.
    /// </summary>
    public ConsoleOutput(int capacity) : base(capacity, "KestrixLogConsole") => Start();

    protected override void Write(ReadOnlySpan<byte> lines) {
        console.Write(lines);
        console.Flush();
    }
}
