using System.Diagnostics;
using System.Globalization;
using Kestrix.Protocol;
using Kit;

namespace Gate;

/// <summary>Prints who said what, one line a call.</summary>
sealed class Traffic(TextWriter output) {
    readonly ServerLog log = new(output);
    readonly long start = Stopwatch.GetTimestamp();

    /// <summary>Leaves out the calls; notes are still printed.</summary>
    public bool Quiet { get; set; }

    /// <summary>Leaves out what only makers want to know.</summary>
    public bool IsBrief { get; init; }

    /// <summary>Each line begins with date and hour in place of the seconds since the start.</summary>
    public bool HasDate { get; init; }

    public void Call(string way, string method, IMessage message) {
        if (!Quiet) Print($"{way}  {method}  {NotationWriter.Write(message)}".TrimEnd());
    }

    /// <summary>Something that happens all the time.</summary>
    public void Detail(string text) {
        if (!IsBrief) Note(text);
    }

    public void Note(string text) => Print("-- " + LineLimit.Shorten(text));

    /// <summary>
    /// For whoever types. On a terminal she knows when that was; in a file it stands among all else, and nobody reads there what was typed.
    /// </summary>
    public void Answer(string text) {
        foreach (string line in text.Split('\n'))
            if (Console.IsOutputRedirected) Print("-- " + line);
            else log.WriteLine(line);
    }

    void Print(string text) {
        string time = HasDate ? ServerLog.Date
            : Stopwatch.GetElapsedTime(start).TotalSeconds.ToString("0.000", CultureInfo.InvariantCulture).PadLeft(8);
        log.WriteLine($"{time}  {text}");
    }
}
