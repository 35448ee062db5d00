/*
 * Gives the framework one shared factory, made on first use, whose metric names begin with "vuv".
 */
namespace Kestrix.Telemetry;

/// <summary>The framework's own metrics.</summary>
public static class VuvMetrics {
    static readonly Lazy<IMetricFactory> s_factory = new(() => TelemetryProvider.Instance.CreateFactory("vuv"));

    public static IMetricFactory Factory => s_factory.Value;
}
