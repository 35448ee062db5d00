using System.Reflection;
using System.Runtime.CompilerServices;
using System.Text.Encodings.Web;
using System.Text.Json;
using System.Text.Json.Serialization;
using System.Text.Json.Serialization.Metadata;

namespace Engine;

/// <summary>Plain records as JSON text: public fields and properties by name, in the order they are declared.</summary>
public static class Json {
    static readonly JsonSerializerOptions compact = Options(false), indented = Options(true);

    /// <summary>The value as text. A missing text becomes "".</summary>
    public static string Write(object value, bool indented = false) =>
        JsonSerializer.Serialize(value, value.GetType(), indented ? Json.indented : compact);

    /// <summary>The value of a text; unknown members are passed over. People write such texts: comments, commas at the end of lists and a
    /// byte order mark are fine. Throws a <see cref="JsonException"/> that names the file, if it is told, and the line when the text is bad.</summary>
    public static T Read<T>(string text, string? file = null) {
        try { return JsonSerializer.Deserialize<T>(WithoutMark(text), compact) ?? throw new JsonException($"null is no {typeof(T).Name}"); }
        catch (JsonException e) { throw Placed(e, file); }
    }

    /// <summary>The same for a text that is no record: to look into by names.</summary>
    public static JsonDocument Parse(string text, string? file = null) {
        try { return JsonDocument.Parse(WithoutMark(text), new() { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true }); }
        catch (JsonException e) { throw Placed(e, file); }
    }

    static string WithoutMark(string text) => text.StartsWith('\uFEFF') ? text[1..] : text;

    static JsonException Placed(JsonException e, string? file) {
        long line = (e.LineNumber ?? 0) + 1;
        int end = e.Message.IndexOf("LineNumber:", StringComparison.Ordinal);
        string what = end < 0 ? e.Message : e.Message[..end].TrimEnd(' ', '|');
        return new(file == null ? $"line {line}: {what}" : $"{file}({line}): {what}", e.Path, e.LineNumber, e.BytePositionInLine, e);
    }

    static JsonSerializerOptions Options(bool isIndented) => new() {
        IncludeFields = true,
        ReadCommentHandling = JsonCommentHandling.Skip,
        AllowTrailingCommas = true,
        WriteIndented = isIndented,
        NewLine = "\n",
        NumberHandling = JsonNumberHandling.AllowNamedFloatingPointLiterals,
        Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping,          // other scripts than Latin stay readable
        Converters = { new TextConverter() },
        TypeInfoResolver = new DefaultJsonTypeInfoResolver { Modifiers = { Arrange } }
    };

    static void Arrange(JsonTypeInfo info) {
        if (info.Kind != JsonTypeInfoKind.Object) return;
        bool isValue = info.Type.IsValueType && (info.Type.Namespace == typeof(Vector3).Namespace || info.Type.Assembly == typeof(Json).Assembly);
        var order = new Dictionary<MemberInfo, int>();
        for (var (type, depth) = (info.Type, 0); type != null; type = type.BaseType, depth--)
            foreach (var field in type.GetFields(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly))
                order[(MemberInfo?)PropertyOf(field) ?? field] = (depth << 24) + (field.MetadataToken & 0xFFFFFF);

        for (int i = info.Properties.Count - 1; i >= 0; i--) {
            var member = info.Properties[i];
            var source = (MemberInfo)member.AttributeProvider!;
            // What is worked out from other members is no content of its own.
            if (member.Get == null || source is PropertyInfo && (member.Set == null || isValue && !order.ContainsKey(source))) info.Properties.RemoveAt(i);
            else {
                member.Order = order.GetValueOrDefault(source, int.MaxValue);
                if (isValue) member.Name = char.ToLowerInvariant(member.Name[0]) + member.Name[1..];       // x, y, z
            }
        }
    }

    // The field behind a plain property tells where the property was declared.
    static PropertyInfo? PropertyOf(FieldInfo field) =>
        field.Name[0] == '<' && field.IsDefined(typeof(CompilerGeneratedAttribute))
            ? field.DeclaringType!.GetProperty(field.Name[1..field.Name.IndexOf('>')], BindingFlags.Instance | BindingFlags.Public | BindingFlags.DeclaredOnly)
            : null;

    sealed class TextConverter : JsonConverter<string> {
        public override bool HandleNull => true;
        public override string Read(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) => reader.GetString() ?? "";
        public override void Write(Utf8JsonWriter writer, string? value, JsonSerializerOptions options) => writer.WriteStringValue(value ?? "");
        public override string ReadAsPropertyName(ref Utf8JsonReader reader, Type type, JsonSerializerOptions options) => reader.GetString()!;
        public override void WriteAsPropertyName(Utf8JsonWriter writer, string value, JsonSerializerOptions options) => writer.WritePropertyName(value);
    }
}
