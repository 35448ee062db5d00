/*
 * Turns a dictionary of overrides by element name into JSON text and back. Write makes the frame
 * for both forms and leaves the body of each item to its caller; the packed form is the short text
 * through GZip and Base64. Read picks the form by the member it finds in the root, and
 * ReadCompressed unpacks first and then goes the same way. These two throw on a bad text, so that
 * the manager can keep what it has, while the public Deserialize methods log the fault and still
 * return a dictionary.
 */
using System.IO.Compression;
using System.Numerics;
using System.Text;
using System.Text.Encodings.Web;
using System.Text.Json;
using Engine;

namespace Client.UI;

/// <summary>
/// The texts of an arrangement. Players keep them and give them to each other, so their forms stay as they are: a plain one with all names,
/// a short one in hundredths, and that one packed.
/// </summary>
public static class UILayoutOptimizedSerializer {
    /// <summary>
    /// Counted after unpacking, so 1,048,576 bytes of JSON, however short the packed text is.
    /// </summary>
    const int MostBytes = 1 << 20;                      // of a packed text that comes from somebody else

    static readonly JsonWriterOptions options = new() { Encoder = JavaScriptEncoder.UnsafeRelaxedJsonEscaping };

    /// <summary>The short text.</summary>
    public static string SerializeOverridesCompact(Dictionary<string, UILayoutOverride> overrides) => Write(overrides, "items", static (json, name, value) => {
        // Rounds to hundredths, so a position of 12.346 is written as 1235 and read back as 12.35.
        var d = CompactUILayoutOverride.FromUILayoutOverride(value);
        json.WriteString("n", name);
        json.WriteStartObject("d");
        json.WriteNumber("flags", d.flags);
        // All six numbers are written, also those without a mark, which are zero; on reading,
        // flags alone decides which of them count.
        ReadOnlySpan<(string, int)> members = [("a_x", d.a_x), ("a_y", d.a_y), ("p_x", d.p_x), ("p_y", d.p_y), ("al", d.al), ("sc", d.sc)];
        foreach (var (member, number) in members) json.WriteNumber(member, number);
        json.WriteEndObject();
    });

    /// <summary>Reads the short text. What can't be read is told in the log.</summary>
    public static Dictionary<string, UILayoutOverride> DeserializeOverridesCompact(string json) {
        // Made outside the try so that items read before a fault are kept: if the third has no
        // name, the first two are still returned.
        var made = new Dictionary<string, UILayoutOverride>();
        try { ReadCompact(json, made); } catch (Exception e) when (IsBadText(e)) { Log.Error($"Failed to parse compact JSON overrides: {e.Message}"); }
        return made;
    }

    /// <summary>The short text, packed.</summary>
    public static string SerializeOverridesBase64Compressed(Dictionary<string, UILayoutOverride> overrides) {
        var bytes = new MemoryStream();
        // The packer must be disposed before the bytes are taken, because GZip writes its end only
        // then. That closes the stream too, but ToArray still works on a closed one.
        using (var packer = new GZipStream(bytes, CompressionLevel.Optimal)) packer.Write(Encoding.UTF8.GetBytes(SerializeOverridesCompact(overrides)));
        return Convert.ToBase64String(bytes.ToArray());
    }

    /// <summary>Reads a packed text. What can't be read is told in the log.</summary>
    public static Dictionary<string, UILayoutOverride> DeserializeOverridesBase64Compressed(string base64CompressedJson) {
        string json;
        // Only faults of unpacking are caught here; those of the JSON are caught and logged by
        // DeserializeOverridesCompact, which looks for "items" alone.
        try { json = Unpack(base64CompressedJson); } catch (Exception e) when (IsBadText(e)) {
            Log.Error($"Failed to decompress and parse JSON: {e.Message}");
            return [];
        }
        return DeserializeOverridesCompact(json);
    }

    // ---- for the manager, which must know whether a text was good ----

    /// <summary>The plain text.</summary>
    internal static string WritePlain(Dictionary<string, UILayoutOverride> overrides) => Write(overrides, "data", static (json, name, value) => {
        json.WriteString("pluginName", name);
        json.WriteStartObject("overrideData");
        // Here the marks are separate booleans and the numbers are written unrounded, unlike in
        // the short form.
        json.WriteBoolean("hasAnchor", value.hasAnchor);
        WritePoint(json, "anchor", value.anchor);
        json.WriteBoolean("hasAnchorPos", value.hasAnchorPos);
        WritePoint(json, "anchorPos", value.anchorPos);
        json.WriteBoolean("hasAlpha", value.hasAlpha);
        json.WriteNumber("alpha", value.alpha);
        json.WriteBoolean("hasScale", value.hasScale);
        json.WriteNumber("scale", value.scale);
        json.WriteEndObject();
    });

    /// <summary>Reads a text of either form, or throws.</summary>
    internal static Dictionary<string, UILayoutOverride> Read(string? json) {
        var made = new Dictionary<string, UILayoutOverride>();
        // A blank text is a valid arrangement without changes, so the manager clears its overrides
        // instead of reporting a fault.
        if (string.IsNullOrWhiteSpace(json)) return made;
        // The elements are valid only until the document is disposed, so everything is copied into
        // the dictionary before the return.
        using var file = JsonDocument.Parse(json);
        var root = file.RootElement;
        if (root.ValueKind != JsonValueKind.Object) throw new FormatException("This is no arrangement");
        // "items" wins where both are there. An empty object passes as no changes, but one with
        // only unknown members throws, so that a foreign text doesn't wipe the arrangement.
        if (root.TryGetProperty("items", out var items)) ReadCompact(items, made);
        else if (root.TryGetProperty("data", out var data)) ReadPlain(data, made);
        else if (root.EnumerateObject().Any()) throw new FormatException("There are neither \"items\" nor \"data\"");
        return made;
    }

    /// <summary>Reads a packed text, or throws.</summary>
    internal static Dictionary<string, UILayoutOverride> ReadCompressed(string? text) => Read(Unpack(text ?? ""));

    /// <summary>The fault lies in the text.</summary>
    internal static bool IsBadText(Exception e) =>
        e is JsonException or FormatException or InvalidOperationException or KeyNotFoundException
            or InvalidDataException or IOException or ArgumentException;

    // ---- steps ----

    static string Write(Dictionary<string, UILayoutOverride> overrides, string list, Action<Utf8JsonWriter, string, UILayoutOverride> writeItem) {
        var bytes = new MemoryStream();
        // The writer holds output back until it is disposed, so the bytes may be read only after
        // this block.
        using (var json = new Utf8JsonWriter(bytes, options)) {
            json.WriteStartObject();
            json.WriteStartArray(list);
            foreach (var (name, value) in overrides) {
                // An override without marks says nothing and is left out. With none left the short
                // text is {"items":[]}, which Read takes as no changes.
                if (!value.HasAny()) continue;
                json.WriteStartObject();
                writeItem(json, name, value);
                json.WriteEndObject();
            }
            json.WriteEndArray();
            json.WriteEndObject();
        }
        // GetBuffer avoids a copy but may be longer than what was written, hence the explicit
        // length.
        return Encoding.UTF8.GetString(bytes.GetBuffer(), 0, (int)bytes.Length);
    }

    static void WritePoint(Utf8JsonWriter json, string name, Vector2 value) {
        json.WriteStartObject(name);
        json.WriteNumber("x", value.X);
        json.WriteNumber("y", value.Y);
        json.WriteEndObject();
    }

    static string Unpack(string text) {
        // Stands for an arrangement without changes, and passes through the readers without a
        // fault.
        if (string.IsNullOrWhiteSpace(text)) return "{}";
        using var from = new GZipStream(new MemoryStream(Convert.FromBase64String(text)), CompressionMode.Decompress);
        // One byte more than allowed: if it gets filled, the text is too long, and the rest need
        // not be unpacked to know it.
        var bytes = new byte[MostBytes + 1];
        // A single Read may return fewer bytes than there are, so this goes on until the buffer is
        // full or the data ends. Ending early is the normal case and must not throw.
        int length = from.ReadAtLeast(bytes, bytes.Length, throwOnEndOfStream: false);
        // Without the check for zero, Read would get an empty text and take it as no changes
        // instead of a fault.
        if (length == 0 || length > MostBytes) throw new FormatException(length == 0 ? "There is nothing in it" : "It is too long for an arrangement");
        return Encoding.UTF8.GetString(bytes, 0, length);
    }

    static void ReadCompact(string json, Dictionary<string, UILayoutOverride> into) {
        using var file = JsonDocument.Parse(json);
        // Without "items" nothing is added and nothing thrown; a root that is no object throws,
        // and the caller logs it.
        if (file.RootElement.TryGetProperty("items", out var items)) ReadCompact(items, into);
    }

    static void ReadCompact(JsonElement items, Dictionary<string, UILayoutOverride> into) {
        foreach (var item in items.EnumerateArray()) {
            // A missing "d" leaves an element of undefined kind, for which Number gives 0
            // throughout, so the item becomes an override without marks.
            var d = item.TryGetProperty("d", out var found) ? found : default;
            // Scripts write 50.0 where they have divided.
            int Number(string name) => d.ValueKind == JsonValueKind.Object && d.TryGetProperty(name, out var value) ? (int)Math.Round(value.GetDouble()) : 0;
            // A later item of the same name replaces the earlier one. Only the four known bits of
            // flags are kept, so 25 becomes 9, and numbers without their bit are dropped by the
            // conversion.
            into[NameOf(item, "n")] = new CompactUILayoutOverride {
                flags = (byte)(Number("flags") & 15),
                a_x = Number("a_x"), a_y = Number("a_y"), p_x = Number("p_x"), p_y = Number("p_y"), al = Number("al"), sc = Number("sc")
            }.ToUILayoutOverride();
        }
    }

    static void ReadPlain(JsonElement data, Dictionary<string, UILayoutOverride> into) {
        foreach (var item in data.EnumerateArray()) {
            // Missing members count as false or zero, but one of the wrong kind, such as a text
            // for a number, throws and ends the reading.
            var d = item.TryGetProperty("overrideData", out var found) ? found : default;
            JsonElement? Member(JsonElement of, string name) => of.ValueKind == JsonValueKind.Object && of.TryGetProperty(name, out var value) ? value : null;
            bool Has(string name) => Member(d, name)?.GetBoolean() ?? false;
            float Number(JsonElement of, string name) => Member(of, name)?.GetSingle() ?? 0;
            Vector2 Point(string name) => Member(d, name) is { } point ? new(Number(point, "x"), Number(point, "y")) : default;
            into[NameOf(item, "pluginName")] = new() {
                hasAnchor = Has("hasAnchor"), anchor = Point("anchor"), hasAnchorPos = Has("hasAnchorPos"), anchorPos = Point("anchorPos"),
                hasAlpha = Has("hasAlpha"), alpha = Number(d, "alpha"), hasScale = Has("hasScale"), scale = Number(d, "scale")
            };
        }
    }

    /// <summary>
    /// The name is the key, so it has no default: a missing one, one that is no string and a null
    /// all throw exceptions that IsBadText knows.
    /// </summary>
    static string NameOf(JsonElement item, string member) => item.GetProperty(member).GetString() ?? throw new FormatException("An element has no name");
}
