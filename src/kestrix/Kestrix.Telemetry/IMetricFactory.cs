namespace Kestrix.Telemetry;

using Tags = IReadOnlyList<KeyValuePair<string, object?>>;

public interface IMetricFactory {
    IMetricCounter<T> CreateCounter<T>(string? metricName, UnitType unit = UnitType.None, string description = "") where T : struct;

    /// <summary>The callback is asked whenever somebody collects.</summary>
    IMetricObservableGauge<T> CreateObservableGauge<T>(
        string? metricName, Func<T> observe, UnitType unit = UnitType.None, string description = "") where T : struct;
}

public interface IMetricCounter<in T> where T : struct {
    /// <summary>Of the tags the first eight count; unusable ones are left out.</summary>
    void Add(T delta, Tags? tags = null);
}

/// <summary>Holding it keeps the gauge registered.</summary>
public interface IMetricObservableGauge<T> where T : struct;
