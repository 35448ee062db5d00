/*
 * Parses JSON into a tree of nodes that keep their file and line, so that later checks can still
 * name the place of a fault. Read builds the tree in one pass through the recursive constructor,
 * handing on the reader and a running line count by reference. Callers then take typed values from
 * the nodes, and a value of the wrong shape throws a ContentException.
 */
using System.Text.Json;

namespace Engine.Assets;

/// <summary>A fault in a content file, with the place where it stands.</summary>
internal sealed class ContentException(string file, int line, string text) : Exception($"{file}({line}): {text}") {
    public string File => file;
    public int Line => line;
    /// <summary>The message without file and line.</summary>
    public string Text => text;
}

/// <summary>A value in a JSON file that knows its line, so that a fault in it can be found.</summary>
internal sealed class ContentNode {
    public readonly string File;
    public readonly int Line;
    /// <summary>Of an object; null for anything else.</summary>
    public readonly List<(string Name, ContentNode Value)>? Members;
    /// <summary>Of a list; null for anything else.</summary>
    public readonly List<ContentNode>? Items;
    /// <summary>A string, double, bool or null; a long where a double isn't exact.</summary>
    public readonly object? Value;
    /// <summary>It stands for none.</summary>
    public bool IsNull => Value == null && Members == null && Items == null;

    /// <summary>
    /// On entry the reader stands on the first token of the value, on return on its last. The loops
    /// over members and items rely on this.
    /// </summary>
    ContentNode(string file, ref Utf8JsonReader reader, ref (long At, int Line) last, ReadOnlySpan<byte> text) {
        (File, Line) = (file, LineOf(reader.TokenStartIndex, ref last, text));
        switch (reader.TokenType) {
            case JsonTokenType.StartObject:
                Members = [];
                while (reader.Read() && reader.TokenType != JsonTokenType.EndObject) {
                    var name = reader.GetString()!;
                    int line = LineOf(reader.TokenStartIndex, ref last, text);
                    // The line was taken before the value is read, so the fault points at the
                    // repeated name.
                    if (Get(name) != null) throw new ContentException(file, line, $"\"{name}\" stands here twice");
                    reader.Read();
                    Members.Add((name, new(file, ref reader, ref last, text)));
                }
                break;
            case JsonTokenType.StartArray:
                Items = [];
                while (reader.Read() && reader.TokenType != JsonTokenType.EndArray) Items.Add(new(file, ref reader, ref last, text));
                break;
            // A double holds each whole number up to 2^53 = 9007199254740992. So 12 and 1.5 become
            // doubles, while 9007199254740993 stays exact as a long.
            case JsonTokenType.Number: Value = reader.TryGetInt64(out long whole) && whole is > 1L << 53 or < -(1L << 53) ? (object)whole : reader.GetDouble(); break;
            case JsonTokenType.String: Value = reader.GetString(); break;
            case JsonTokenType.True or JsonTokenType.False: Value = reader.GetBoolean(); break;
        }
    }

    /// <summary>Reads a whole file; comments and commas at the end of lists are fine. Throws a <see cref="ContentException"/>.</summary>
    public static ContentNode Read(string file, ReadOnlySpan<byte> text) {
        // Utf8JsonReader rejects a byte order mark. It is cut before the reader is made, so that
        // token offsets fit the text.
        if (text.StartsWith((ReadOnlySpan<byte>)[0xEF, 0xBB, 0xBF])) text = text[3..];
        var reader = new Utf8JsonReader(text, new JsonReaderOptions { CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true, MaxDepth = 512 });
        try {
            reader.Read();
            var last = (0L, 1);
            var root = new ContentNode(file, ref reader, ref last, text);
            // Reading on past the root makes further content throw instead of being ignored.
            reader.Read();
            return root;
        } catch (JsonException e) {
            var what = e.Message;
            int end = what.IndexOf(" LineNumber:", StringComparison.Ordinal);
            // JsonException counts lines from 0. The place at the end of its message is cut off,
            // as ContentException gives its own.
            throw new ContentException(file, (int)(e.LineNumber ?? 0) + 1, end < 0 ? what : what[..end]);
        } catch (InvalidOperationException) {           // a text that isn't UTF-8
            throw new ContentException(file, 1 + text[..(int)reader.TokenStartIndex].Count((byte)'\n'), "this text has a character that isn't UTF-8");
        }
    }

    /// <summary>
    /// Null means no such member, or no object at all; a member written as null gives a node with
    /// IsNull.
    /// </summary>
    public ContentNode? Get(string name) {
        if (Members != null) foreach (var (n, value) in Members) if (n == name) return value;
        return null;
    }

    public ContentException Fault(string text) => new(File, Line, text);

    /// <summary>Throws when there is a member with another name than these.</summary>
    public void Allow(params ReadOnlySpan<string> names) {
        if (Members == null) throw Fault($"expected an object with {string.Join(", ", names)}");
        foreach (var (name, value) in Members) if (!names.Contains(name)) throw value.Fault($"there is no \"{name}\" here; there are {string.Join(", ", names)}");
    }

    public string Text => Value as string ?? throw Fault("expected a text");
    public bool Bool => Value as bool? ?? throw Fault("expected true or false");
    public float Number => (float)Double;
    public double Double => Value is long whole ? whole : Value as double? ?? throw Fault("expected a number");
    /// <summary>
    /// Takes 3.0 as 3. A long is refused without a look at its size, since it lies beyond 2^53
    /// anyway.
    /// </summary>
    public int Int => Value is double d && d == Math.Truncate(d) && Math.Abs(d) <= int.MaxValue ? (int)d : throw Fault("expected a whole number");
    public long Whole(long min, long max) {
        bool isWhole = Value is long || Value is double d && d == Math.Truncate(d);
        // A long is taken directly, because going through double would round 9007199254740993 to
        // 9007199254740992.
        long n = !isWhole ? 0 : Value is long exact ? exact : (long)(double)Value!;
        return isWhole && n >= min && n <= max ? n : throw Fault($"expected a whole number from {min} to {max}");
    }
    public List<ContentNode> List => Items ?? throw Fault("expected a list");

    /// <summary>
    /// TryParse also accepts numerals, so a text such as "2" is refused by its first character.
    /// Names must match in case.
    /// </summary>
    public T Enum<T>() where T : struct, Enum =>
        Value is string text && System.Enum.TryParse<T>(text, out var value) && System.Enum.IsDefined(value) && !char.IsDigit(text[0]) ? value
        : throw Fault($"expected one of {string.Join(", ", System.Enum.GetNames<T>())}");

    /// <summary>So many numbers.</summary>
    public float[] Numbers(int count) {
        if (List.Count != count) throw Fault($"expected {count} numbers");
        return [.. List.Select(static n => n.Number)];
    }

    public Vector3 Vector3 { get { var n = Numbers(3); return new(n[0], n[1], n[2]); } }
    public Colour Colour => Value is string text && Colour.TryParse(text, out var colour) ? colour : throw Fault("expected a colour such as \"#FFE0C0\"");

    static int LineOf(long at, ref (long At, int Line) last, ReadOnlySpan<byte> text) {
        last.Line += text[(int)last.At..(int)at].Count((byte)'\n');
        last.At = at;
        return last.Line;
    }
}
