/*
 * Adapts the runtime's counters and gauges to the metric interfaces, with no-op twins that
 * TelemetryProvider hands out when it has no meter or no usable name, so callers need no null
 * check.
 */
using System.Diagnostics;
using System.Diagnostics.Metrics;

namespace Kestrix.Telemetry;

sealed class MetricCounter<T>(Counter<T> counter) : IMetricCounter<T> where T : struct {
    readonly Counter<T> _counter = counter;

    public void Add(T delta, IReadOnlyList<KeyValuePair<string, object?>>? tags) {
        TagList list = MetricTagHelper.BuildTagList(tags, out bool hasTags);
        // Tags that were all left out count as none, so the plain overload is used.
        if (hasTags) _counter.Add(delta, list);
        else _counter.Add(delta);
    }
}

sealed class MetricObservableGauge<T>(ObservableGauge<T> gauge) : IMetricObservableGauge<T> where T : struct {
    readonly ObservableGauge<T> _gauge = gauge;

    public override string ToString() => _gauge.Name;
}

sealed class NoopMetricCounter<T> : IMetricCounter<T> where T : struct {
    public void Add(T delta, IReadOnlyList<KeyValuePair<string, object?>>? tags) { }
}

sealed class NoopMetricObservableGauge<T> : IMetricObservableGauge<T> where T : struct;
