/*
 * Unpacks batches of JSON records posted by games, keeps the newest in memory and renders them as
 * a self-refreshing HTML table. Take writes the list and the set of known texts under one lock,
 * and Page reads through All, which copies the list under that lock.
 */
using System.Net;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Gate;

/// <summary>What games tell of themselves. A batch that comes again, because its first answer got lost, counts once.</summary>
sealed class PracticeEvents {
    const int Most = 10_000;

    readonly Lock _access = new();
    readonly List<JsonObject> _all = [];
    /// <summary>
    /// Holds each record's whole JSON text, so a repeat is recognised only if it serializes
    /// identically. Texts stay here after their records leave the list.
    /// </summary>
    readonly HashSet<string> _known = [];

    public IReadOnlyList<JsonObject> All { get { lock (_access) return [.. _all]; } }

    /// <summary>Takes a batch, and says in a line each what was new.</summary>
    public List<string> Take(byte[] body) {
        string records = Encoding.UTF8.GetString(Convert.FromBase64String((string)JsonNode.Parse(body)!["data"]!));
        lock (_access) {
            List<JsonObject> fresh = [.. JsonNode.Parse(records)!.AsArray().Select(static record => record!.AsObject()).Where(record => !_known.Contains(record.ToJsonString()))];
            _known.UnionWith(fresh.Select(static record => record.ToJsonString()));
            _all.AddRange(fresh);
            // Drops from the front, where the earliest arrivals are: 9,990 kept and 30 fresh make
            // 10,020, so 20 go.
            if (_all.Count > Most) _all.RemoveRange(0, _all.Count - Most);
            return fresh.ConvertAll(static record => $"{record["times"]!["record_time"]} {record["event_name"]} {Values(record)}");
        }
    }

    /// <summary>All of them for a browser, the latest first.</summary>
    public string Page() {
        var rows = new StringBuilder();
        foreach (JsonObject record in All.OrderByDescending(static record => (long)record["times"]!["record_timestamp"]!)) {
            rows.Append("<tr>");
            // Encoded because the text comes from the request and would otherwise act as markup.
            foreach (string? cell in (string?[])[(string?)record["times"]!["record_time"], (string?)record["event_name"], Values(record), (string?)record["ids"]!["device_id"]]) rows.Append($"<td>{WebUtility.HtmlEncode(cell)}");
        }
        return $$"""
            <!doctype html><meta charset="utf-8"><meta http-equiv="refresh" content="5"><title>Events</title>
            <style>body { font: 15px/1.5 system-ui; margin: 2em; background: #1c2333; color: #f4efe6 } td { padding: 0.2em 1.5em 0.2em 0; vertical-align: top } td:nth-child(2) { color: #ffb45a } td:last-child { color: #a9a7c4 }</style>
            <h1>What happens in games</h1><table>{{rows}}</table>
            """;
    }

    /// <summary>
    /// Plain values appear without quotes, objects and arrays as JSON, and null as nothing after
    /// the colon.
    /// </summary>
    static string Values(JsonObject record) => string.Join("  ", record["event_value"]!.AsObject().Select(static value => $"{value.Key}: {(value.Value is JsonValue plain ? plain.ToString() : value.Value?.ToJsonString(new JsonSerializerOptions()))}"));
}
