/*
 * Creates counters and gauges on a Meter, or no-op ones when there is no meter or the metric name
 * is blank. Callers go through CreateFactory, whose MetricFactory adds its prefix and comes back
 * to the two internal methods here.
 */
using System.Diagnostics.Metrics;

namespace Kestrix.Telemetry;

/// <summary>Makes the framework's instruments. Without a meter they do nothing and cost nothing.</summary>
public sealed class TelemetryProvider {
    /// <summary>
    /// Built on first use and without a meter, so the instruments made through it do nothing.
    /// </summary>
    static readonly Lazy<TelemetryProvider> s_instance = new(() => new TelemetryProvider());

    readonly Meter? _meter;

    internal TelemetryProvider(Meter? meter = null) => _meter = meter;

    public static TelemetryProvider Instance => s_instance.Value;

    /// <summary>Every name that the factory makes begins with the prefix.</summary>
    public IMetricFactory CreateFactory(string? prefix) => new MetricFactory(this, prefix);

    /// <summary>
    /// The meter is tested first, so without one no name is built and no warning about an empty
    /// name is logged.
    /// </summary>
    internal IMetricCounter<T> CreateCounterInternal<T>(string? prefix, string? metricName, UnitType unit, string description) where T : struct =>
        _meter != null && MetricNameBuilder.BuildMetricName(prefix, metricName, unit) is { } name
            ? new MetricCounter<T>(_meter.CreateCounter<T>(name, null, description))
            : new NoopMetricCounter<T>();

    /// <summary>
    /// The unit is already part of the name, which is why the instrument's own unit stays null.
    /// </summary>
    internal IMetricObservableGauge<T> CreateObservableGaugeInternal<T>(
        string? prefix, string? metricName, Func<T> observe, UnitType unit, string description) where T : struct =>
        _meter != null && MetricNameBuilder.BuildMetricName(prefix, metricName, unit) is { } name
            ? new MetricObservableGauge<T>(_meter.CreateObservableGauge(name, observe, null, description))
            : new NoopMetricObservableGauge<T>();
}
