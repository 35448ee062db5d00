using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.Json.Serialization;

namespace Zk;

/// <summary>
/// JSON as the platform's modules and servers write it.
/// A missing text stays missing, and what isn't a text is read as its JSON where one is expected.
/// </summary>
static class SdkJson {
    static readonly JsonSerializerOptions options = new() {
        IncludeFields = true,
        NumberHandling = JsonNumberHandling.AllowReadingFromString | JsonNumberHandling.AllowNamedFloatingPointLiterals,
        Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping,
        Converters = { new TextConverter() }
    };

    static readonly JsonSerializerOptions byHand = new(options) { ReadCommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true };

    public static string Write(object? value) => JsonSerializer.Serialize(value, value?.GetType() ?? typeof(object), options);

    /// <summary>None for "null". Throws a <see cref="JsonException"/> when the text is bad or has another form.</summary>
    public static T? Read<T>(string text) => JsonSerializer.Deserialize<T>(text, options);

    /// <summary>The same for a file of settings, as people write them: with comments, and commas at the end of lists. Its name is in the exception.</summary>
    public static T? ReadSettings<T>(string text, string file) {
        try { return JsonSerializer.Deserialize<T>(text, byHand); } catch (JsonException e) { throw new JsonException($"{file}: {e.Message}", e); }
    }

    /// <summary>The members of an object as texts.</summary>
    public static Dictionary<string, string?> ReadTexts(string text) => Read<Dictionary<string, string?>>(text) ?? [];

    /// <summary>An object to look into by names.</summary>
    public static JsonObject ReadObject(string text) => Read<JsonNode>(text) as JsonObject ?? throw new JsonException("This is no JSON object");

    sealed class TextConverter : JsonConverter<string> {
        public override string? Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) {
            if (reader.TokenType is JsonTokenType.String or JsonTokenType.Null) return reader.GetString();
            using var other = JsonDocument.ParseValue(ref reader);
            return other.RootElement.GetRawText();
        }

        public override void Write(Utf8JsonWriter writer, string value, JsonSerializerOptions options) => writer.WriteStringValue(value);
        public override string ReadAsPropertyName(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) => reader.GetString()!;
        public override void WriteAsPropertyName(Utf8JsonWriter writer, string value, JsonSerializerOptions options) => writer.WritePropertyName(value);
    }
}
