using System.Buffers.Text;
using System.Text.Json;

namespace Engine;

/// <summary>A fault in a content file, with the place where it stands.</summary>
internal sealed class ContentException(string file, int line, string text) : Exception($"{file}({line}): {text}") {
    public string File => file;
    public int Line => line;
    /// <summary>The message without file and line.</summary>
    public string Text => text;
}

/// <summary>
/// A value in a JSON file that knows its line, so that a fault in it can be found. It is a light view of the text: values are read when they are asked for.
/// </summary>
internal sealed class ContentNode {
    readonly ContentText text;
    readonly int at;
    List<(string Name, ContentNode Value)>? members;
    List<ContentNode>? items;

    ContentNode(ContentText text, int at) => (this.text, this.at) = (text, at);

    /// <summary>Reads a whole file; comments and commas at the end of lists are fine. Throws a <see cref="ContentException"/>.</summary>
    public static ContentNode Read(string file, ReadOnlyMemory<byte> text) => new(ContentText.Read(file, text), 0);

    public string File => text.File;
    public int Line => text.LineOf(at);
    /// <summary>Where the value stands, in bytes; a text begins behind its quote.</summary>
    public int Start => text.StartOf(at);
    public bool IsNull => text.KindOf(at) == JsonTokenType.Null;
    public bool IsText => text.KindOf(at) == JsonTokenType.String;
    public bool IsEmpty => text.BytesOf(at).Length == 0;
    /// <summary>A text that begins with "#": an object of the same file.</summary>
    public bool IsPlace => IsText && text.BytesOf(at).StartsWith((byte)'#');
    public bool IsNumber => text.KindOf(at) == JsonTokenType.Number;
    public bool IsObject => text.KindOf(at) == JsonTokenType.StartObject;
    public bool IsList => text.KindOf(at) == JsonTokenType.StartArray;

    // What is expected, is expected under a name: a line can hold many.
    public ContentException Fault(string what) {
        bool isValue = what.StartsWith("expected", StringComparison.Ordinal);
        return new(File, Line, isValue && text.NameAbove(at) is { } name ? $"\"{name}\": {what}" : what);
    }

    // ---- what it consists of ----

    /// <summary>The value of a name; null without it, or when this is no object.</summary>
    public ContentNode? Get(string name) => text.Find(at, name) is > 0 and var found ? new(text, found) : null;

    /// <summary>All names with their values.</summary>
    public List<(string Name, ContentNode Value)> Members {
        get {
            if (members != null) return members;
            if (!IsObject) throw Fault("expected an object with names and values");
            members = [];
            for (int i = at + 1, end = text.After(at); i < end; i = text.After(i + 1)) members.Add((text.TextOf(i), new(text, i + 1)));
            return members;
        }
    }

    /// <summary>All values of a list.</summary>
    public List<ContentNode> List {
        get {
            if (items != null) return items;
            if (!IsList) throw Fault("expected a list");
            items = [];
            for (int i = at + 1, end = text.After(at); i < end; i = text.After(i)) items.Add(new(text, i));
            return items;
        }
    }

    /// <summary>Throws when there is a member with another name than these.</summary>
    public void Allow(params ReadOnlySpan<string> names) {
        if (!IsObject) throw Fault($"expected an object with {string.Join(", ", names)}");
        foreach (var (name, value) in Members)
            if (!names.Contains(name)) throw value.Fault($"there is no \"{name}\" here; there are {string.Join(", ", names)}");
    }

    // ---- values ----

    public string Text => IsText ? text.TextOf(at) : throw Fault("expected a text");
    public bool Bool => text.KindOf(at) is JsonTokenType.True or JsonTokenType.False
        ? text.KindOf(at) == JsonTokenType.True : throw Fault("expected true or false");
    public float Number => NumberAt(at);
    public double Double => IsNumber && Utf8Parser.TryParse(text.BytesOf(at), out double number, out _) ? number : throw Fault("expected a number");
    public int Int => IsNumber && Double is var n && n == Math.Truncate(n) && n is >= int.MinValue and <= int.MaxValue
        ? (int)n : throw Fault("expected a whole number");

    public T Whole<T>() where T : struct, IBinaryInteger<T>, IMinMaxValue<T> =>
        IsNumber && Utf8Parser.TryParse(text.BytesOf(at), out decimal n, out int used) && used == text.BytesOf(at).Length && n == decimal.Truncate(n)
            && n >= decimal.CreateChecked(T.MinValue) && n <= decimal.CreateChecked(T.MaxValue) ? T.CreateChecked(n)
        : throw Fault($"expected a whole number from {T.MinValue} to {T.MaxValue}");

    public T Enum<T>() where T : struct, Enum =>
        IsText && Text is var name && System.Enum.TryParse<T>(name, out var value) && System.Enum.IsDefined(value) && !char.IsDigit(name[0]) ? value
        : throw Fault($"expected one of {string.Join(", ", System.Enum.GetNames<T>())}");

    /// <summary>So many numbers.</summary>
    public float[] Numbers(int count) {
        var numbers = new float[count];
        Take(numbers);
        return numbers;
    }

    public Vector3 Vector3 {
        get {
            Span<float> n = stackalloc float[3];
            Take(n);
            return new(n);
        }
    }

    public Colour Colour => IsText && Colour.TryParse(Text, out var colour) ? colour : throw Fault("expected a colour such as \"#FFE0C0\"");

    float NumberAt(int item) {
        if (text.KindOf(item) != JsonTokenType.Number || !Utf8Parser.TryParse(text.BytesOf(item), out double n, out _))
            throw new ContentNode(text, item).Fault("expected a number");
        return float.IsFinite((float)n) ? (float)n : throw new ContentNode(text, item).Fault("expected a smaller number");
    }

    void Take(Span<float> into) {
        if (!IsList) throw Fault("expected a list");
        int count = 0, end = text.After(at);
        for (int i = at + 1; i < end; i = text.After(i), count++)
            if (count < into.Length) into[count] = NumberAt(i);
        if (count != into.Length) throw Fault($"expected {into.Length} numbers");
    }
}
