/*
 * Joins prefix, name and unit into the name under which a metric is registered; TelemetryProvider
 * takes a null result as the sign to make a no-op instrument.
 */
using Kestrix.Logging;

namespace Kestrix.Telemetry;

static class MetricNameBuilder {
    /// <summary>prefix_name_unit; none when there is no name.</summary>
    public static string? BuildMetricName(string? prefix, string? metricName, UnitType unit) {
        if (string.IsNullOrWhiteSpace(metricName)) {
            Log.Warn("metric name is empty, skip creating metric");
            return null;
        }
        string name = (string.IsNullOrWhiteSpace(prefix) ? "" : prefix) + "_" + metricName;
        string unitText = UnitToString(unit);
        // Prefix "vuv", name "hits" and unit Count give "vuv_hits_count"; with None it stays
        // "vuv_hits".
        return unitText.Length == 0 ? name : name + "_" + unitText;
    }

    /// <summary>
    /// The range rests on the order of UnitType: a member added after Count would end names with
    /// "unknown".
    /// </summary>
    public static string UnitToString(UnitType unit) => unit switch {
        UnitType.None => "",
        >= UnitType.Times and <= UnitType.Count => unit.ToString().ToLowerInvariant(),
        _ => "unknown",
    };
}
