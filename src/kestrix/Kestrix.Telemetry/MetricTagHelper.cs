using System.Diagnostics;

namespace Kestrix.Telemetry;

/// <summary>Keeps tags few and short, so that no caller can flood the collector.</summary>
static class MetricTagHelper {
    // As many as fit a tag list without an array of its own.
    const int MaxTags = 8;
    const int MaxKeyLength = 64;
    const int MaxValueLength = 256;

    public static TagList BuildTagList(IReadOnlyList<KeyValuePair<string, object?>>? tags, out bool hasTags) {
        var list = new TagList();
        for (int i = 0; i < Math.Min(tags?.Count ?? 0, MaxTags); i++) {
            string key = NormalizeTagKey(tags![i].Key);
            if (key.Length is 0 or > MaxKeyLength) continue;
            if (NormalizeTagValue(tags[i].Value) is { } value) list.Add(key, value);
        }
        hasTags = list.Count > 0;
        return list;
    }

    public static string NormalizeTagKey(string? key) => string.IsNullOrWhiteSpace(key) ? "" : key;

    public static object? NormalizeTagValue(object? value) => value switch {
        string text => string.IsNullOrWhiteSpace(text) ? null : text.Length > MaxValueLength ? text[..MaxValueLength] : text,
        null or int or long or double or bool or float or short or byte => value,
        _ => value.ToString(),
    };
}
