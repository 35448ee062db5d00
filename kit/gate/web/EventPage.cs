using System.Net;
using System.Text;
using System.Text.Json;
using System.Text.Json.Nodes;

namespace Gate;

/// <summary>What games tell of themselves. A batch that comes again, because its first answer got lost, counts once.</summary>
sealed class EventPage {
    const int Most = 10_000, MostLetters = 8 << 20;

    readonly Lock access = new();
    readonly Queue<string> all = [];
    readonly HashSet<string> known = []; // the texts of all these
    long letters;

    public IReadOnlyList<JsonObject> All { get { lock (access) return [.. all.Select(static text => JsonNode.Parse(text)!.AsObject())]; } }

    /// <summary>Takes a batch, and says in a line each what was new. Throws when something in it is no event, and then keeps nothing.</summary>
    public List<string> Take(byte[] body) {
        using var request = JsonDocument.Parse(body);
        using var records = JsonDocument.Parse(request.RootElement.GetProperty("data").GetBytesFromBase64());
        // It ends at the first that is no event, and there may be a hundred thousand.
        (string Text, string Line)[] batch = [.. records.RootElement.EnumerateArray().Select(static each => {
            JsonObject record = JsonObject.Create(each)!;
            return (record.ToJsonString(), string.Join(' ', Row(record).Cells[..3]));
        })];
        var lines = new List<string>();
        lock (access) {
            foreach ((string text, string line) in batch) {
                if (!known.Add(text)) continue;
                all.Enqueue(text);
                letters += text.Length;
                lines.Add(line);
            }
            while (all.Count > Most || letters > MostLetters) {
                string oldest = all.Dequeue();
                known.Remove(oldest);
                letters -= oldest.Length;
            }
        }
        return lines;
    }

    /// <summary>All of them for a browser, the latest first.</summary>
    public string Page() {
        var rows = new StringBuilder();
        foreach ((_, string?[] cells) in All.Select(Row).OrderByDescending(static row => row.Time)) {
            rows.Append("<tr>");
            foreach (string? cell in cells) rows.Append($"<td>{WebUtility.HtmlEncode(cell)}");
        }
        return $$"""
            <!doctype html><meta charset="utf-8"><meta http-equiv="refresh" content="5"><title>Events</title>
            <style>body { font: 15px/1.5 system-ui; margin: 2em; background: #1c2333; color: #f4efe6 }
            td { padding: 0.2em 1.5em 0.2em 0; vertical-align: top } td:nth-child(2) { color: #ffb45a } td:last-child { color: #a9a7c4 }</style>
            <h1>What happens in games</h1><table>{{rows}}</table>
            """;
    }

    static (long Time, string?[] Cells) Row(JsonObject record) => (
        (long)record["times"]!["record_timestamp"]!,
        [
            (string?)record["times"]!["record_time"], (string?)record["event_name"], Values(record),
            AccountBook.GuestOf((string?)record["ids"]!["device_id"] ?? "")         // which is the secret of that guest
        ]);

    static string Values(JsonObject record) => string.Join("  ", record["event_value"]!.AsObject().Select(static value =>
        $"{value.Key}: {(value.Value is JsonValue plain ? plain.ToString() : value.Value?.ToJsonString(new JsonSerializerOptions()))}"));
}
