using System.Buffers;
using System.Text;
using System.Text.Json;
using System.Text.Unicode;

namespace Engine;

/// <summary>A checked JSON text with a table of where each value stands. A large file makes a few large blocks of memory, not many small objects.</summary>
sealed class ContentText {
    // After: the index behind the value and all that it contains.
    struct Token { public int Start, Length, After; public JsonTokenType Kind; public bool IsEscaped; }

    const int Deepest = 512, NamesCompared = 64;

    // In blocks that the garbage collector takes for small ones: a large one would make it look through everything.
    const int BlockBits = 11, BlockSize = 1 << BlockBits;

    readonly ReadOnlyMemory<byte> text;
    readonly string?[] recent = new string?[128];       // the same words come again and again
    Token[][] blocks = [];
    int count, innermost = -1;                          // the object or list that was begun last and isn't closed

    ContentText(string file, ReadOnlyMemory<byte> text) => (File, this.text) = (file, text);

    public string File { get; }

    /// <summary>Throws a <see cref="ContentException"/> when this is no JSON.</summary>
    public static ContentText Read(string file, ReadOnlyMemory<byte> text) {
        if (text.Span.StartsWith(Encoding.UTF8.Preamble)) text = text[3..];
        if (text.Span.Trim(" \t\r\n"u8).IsEmpty) throw new ContentException(file, 1, "the file is empty");
        var read = new ContentText(file, text);
        try { read.ReadTokens(); } catch (JsonException e) { throw read.Explained(e); }
        return read;
    }

    // The usual slips in words of their own.
    ContentException Explained(JsonException e) {
        int line = (int)(e.LineNumber ?? 0) + 1, end = e.Message.IndexOf(" LineNumber:", StringComparison.Ordinal);
        string what = end < 0 ? e.Message : e.Message[..end];
        if (what.StartsWith("'0x0A'", StringComparison.Ordinal) || what.StartsWith("'0x0D'", StringComparison.Ordinal))
            return new(File, line, "a text has no \" at its end");
        if (innermost < 0) return new(File, line, what);
        char open = KindOf(innermost) == JsonTokenType.StartObject ? '{' : '[';
        if (what.StartsWith("Expected depth", StringComparison.Ordinal)) return new(File, LineOf(innermost), $"the {open} that stands here is never closed");
        if (what.EndsWith("without a matching open.", StringComparison.Ordinal))
            return new(File, line, $"{what[1]} stands here, but the {open} of line {LineOf(innermost)} isn't closed");
        return new(File, line, what);
    }

    void ReadTokens() {
        var all = text.Span;
        if (!Utf8.IsValid(all)) throw new ContentException(File, 1 + all[..FirstBad(all)].Count((byte)'\n'), "here stands a character that isn't UTF-8");
        var reader = new Utf8JsonReader(all, new JsonReaderOptions {
            CommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true, MaxDepth = Deepest
        });
        Span<int> open = stackalloc int[Deepest + 1];
        int depth = 0;
        while (reader.Read()) {
            var kind = reader.TokenType;
            if (kind is JsonTokenType.EndObject or JsonTokenType.EndArray) {
                At(open[--depth]).After = count;
                innermost = depth > 0 ? open[depth - 1] : -1;
                continue;
            }
            if (count == blocks.Length * BlockSize) blocks = [.. blocks, new Token[count == 0 ? Math.Min(BlockSize, all.Length) : BlockSize]];
            int start = (int)reader.TokenStartIndex, quote = kind is JsonTokenType.String or JsonTokenType.PropertyName ? 1 : 0;
            At(count) = new() { Start = start + quote, Length = reader.ValueSpan.Length, After = count + 1, Kind = kind, IsEscaped = reader.ValueIsEscaped };
            if (kind == JsonTokenType.PropertyName) RefuseTwice(open[depth - 1]);
            if (kind is JsonTokenType.StartObject or JsonTokenType.StartArray) innermost = open[depth++] = count;
            count++;
        }
    }

    void RefuseTwice(int owner) {
        var name = BytesOf(count);
        for (int i = owner + 1, compared = 0; i < count && compared < NamesCompared; i = After(i + 1), compared++)
            if (name.SequenceEqual(BytesOf(i))) throw new ContentException(File, LineOf(count), $"\"{TextOf(count)}\" stands here twice");
    }

    static int FirstBad(ReadOnlySpan<byte> all) {
        int at = 0;
        while (at < all.Length && Rune.DecodeFromUtf8(all[at..], out _, out int used) == OperationStatus.Done) at += used;
        return at;
    }

    ref Token At(int index) => ref blocks[index >> BlockBits][index & (BlockSize - 1)];

    public JsonTokenType KindOf(int index) => At(index).Kind;

    public int After(int index) => At(index).After;

    public int StartOf(int index) => At(index).Start;

    public int LineOf(int index) => 1 + text.Span[..At(index).Start].Count((byte)'\n');

    public ReadOnlySpan<byte> BytesOf(int index) => text.Span.Slice(At(index).Start, At(index).Length);

    /// <summary>The index of the value under a name; 0 when there is none.</summary>
    public int Find(int owner, string name) {
        if (At(owner).Kind != JsonTokenType.StartObject) return 0;
        for (int i = owner + 1, end = After(owner); i < end; i = After(i + 1)) {
            var bytes = BytesOf(i);
            if (At(i).IsEscaped ? TextOf(i) == name : Ascii.Equals(bytes, name) || !Ascii.IsValid(bytes) && TextOf(i) == name) return i + 1;
        }
        return 0;
    }

    /// <summary>The name under which a value stands, be it in a list; none for the whole file.</summary>
    public string? NameAbove(int index) {
        for (int i = index - 1; i >= 0; i--) if (At(i).Kind == JsonTokenType.PropertyName && After(i + 1) > index) return TextOf(i);
        return null;
    }

    /// <summary>A text or name without its quotes and escapes.</summary>
    public string TextOf(int index) {
        if (!At(index).IsEscaped) {
            var bytes = BytesOf(index);
            if (bytes.Length is 0 or > 64) return Encoding.UTF8.GetString(bytes);
            ref string? known = ref recent[(bytes[0] + bytes[^1] * 5 + bytes[bytes.Length / 2] * 11 + bytes.Length * 17) & 127];
            string? seen = known;
            return seen != null && Ascii.Equals(bytes, seen) ? seen : known = Encoding.UTF8.GetString(bytes);
        }
        var reader = new Utf8JsonReader(text.Span.Slice(At(index).Start - 1, At(index).Length + 2));
        reader.Read();
        try { return reader.GetString()!; } catch (InvalidOperationException) {
            throw new ContentException(File, LineOf(index), "here stands half a character");
        }
    }
}
