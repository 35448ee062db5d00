/*
 * Binds one name prefix to a TelemetryProvider, so that callers pass only the metric's own name.
 * Both methods hand over to the provider, which builds the full name and chooses between a real
 * instrument and one that does nothing.
 */
namespace Kestrix.Telemetry;

/// <summary>The provider with a fixed prefix.</summary>
sealed class MetricFactory(TelemetryProvider provider, string? prefix) : IMetricFactory {
    readonly TelemetryProvider _provider = provider;
    readonly string? _prefix = prefix;

    public IMetricCounter<T> CreateCounter<T>(string? metricName, UnitType unit, string description) where T : struct =>
        _provider.CreateCounterInternal<T>(_prefix, metricName, unit, description);

    public IMetricObservableGauge<T> CreateObservableGauge<T>(string? metricName, Func<T> observe, UnitType unit, string description) where T : struct =>
        _provider.CreateObservableGaugeInternal(_prefix, metricName, observe, unit, description);
}
