using System.Diagnostics;
using System.Globalization;
using Kestrix.Protocol;
using Kit;

namespace Gate;

/// <summary>Prints who said what, one line a call.</summary>
sealed class Traffic(TextWriter output) {
    readonly ServerLog _log = new(output);
    readonly long _start = Stopwatch.GetTimestamp();

    /// <summary>Leaves out the calls; notes are still printed.</summary>
    public bool Quiet { get; set; }

    /// <summary>Leaves out what only makers want to know.</summary>
    public bool IsBrief { get; init; }

    public void Call(string way, string method, IMessage message) {
        if (!Quiet) Print($"{way}  {method}  {NotationWriter.Write(message)}".TrimEnd());
    }

    /// <summary>Something that happens all the time.</summary>
    public void Detail(string text) {
        if (!IsBrief) Note(text);
    }

    public void Note(string text) => Print("-- " + text);

    void Print(string text) {
        string time = Stopwatch.GetElapsedTime(_start).TotalSeconds.ToString("0.000", CultureInfo.InvariantCulture);
        _log.WriteLine($"{time,8}  {text}");
    }
}
