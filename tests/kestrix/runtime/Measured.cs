using System.Diagnostics.Metrics;

namespace Kestrix.Tests.Runtime;

/// <summary>A meter, and a line for each value that it reports.</summary>
sealed class Measured : IDisposable {
    readonly MeterListener listener = new();

    public Meter Meter { get; } = new("kestrix-test");
    public List<string> Lines { get; } = [];

    public Measured() {
        this.listener.InstrumentPublished = (instrument, listener) => {
            if (instrument.Meter == Meter) listener.EnableMeasurementEvents(instrument);
        };
        this.listener.SetMeasurementEventCallback<int>((instrument, value, tags, _) => {
            string text = $"{instrument.Name} {value}";
            foreach (KeyValuePair<string, object?> tag in tags) text += $" {tag.Key}={tag.Value}";
            Lines.Add(text);
        });
        this.listener.Start();
    }

    /// <summary>Has what is only read on demand reported, too.</summary>
    public void Ask() => listener.RecordObservableInstruments();

    public void Dispose() {
        listener.Dispose();
        Meter.Dispose();
    }
}
