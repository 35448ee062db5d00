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

    /// <summary>The value of a text; unknown members are passed over. Throws <see cref="JsonException"/> when the text is bad.</summary>
    public static T Read<T>(string text) =>
        JsonSerializer.Deserialize<T>(text, compact) ?? throw new JsonException($"null is no {typeof(T).Name}");

    static JsonSerializerOptions Options(bool indented) => new() {
        IncludeFields = true,
        WriteIndented = indented,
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
