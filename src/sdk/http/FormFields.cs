namespace Zk;

/// <summary>Values as forms and addresses carry them.</summary>
static class FormFields {
    /// <summary>Every value encoded, so that none can add a field or replace one.</summary>
    public static Dictionary<string, string> Encoded(this IEnumerable<KeyValuePair<string, string?>> fields) =>
        fields.ToDictionary(static f => f.Key, static f => Uri.EscapeDataString(f.Value ?? ""));

    /// <summary>An address with these values in its query.</summary>
    public static string WithQuery(string url, params ReadOnlySpan<(string Name, string? Value)> fields) {
        var query = new List<string>();
        foreach (var (name, value) in fields) query.Add($"{name}={Uri.EscapeDataString(value ?? "")}");
        return $"{url}?{string.Join('&', query)}";
    }
}
