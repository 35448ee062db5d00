using System.Text;
using System.Text.RegularExpressions;
using Silk.NET.OpenGL;

namespace Engine.Graphics;

/// <summary>
/// Without a graphics card numbers come many times as fast out of a texture as out of a buffer, where each lane of the processor fetches its own. So
/// there draws see the buffers that they only read as textures of one row.
/// </summary>
internal static partial class BufferTexels {
    /// <summary>The texture unit of the buffer with binding 0.</summary>
    public const int FirstUnit = 40;

    /// <summary>
    /// How many bytes a buffer gets that is to have room for so many. Once it has a size of another kind, the driver translates all programs anew that
    /// read it, which takes seconds: a power of two is one kind, and a size without any of the bits from 256 to 32,768 is another. So no buffer has either.
    /// </summary>
    public static nuint Room(long bytes) {
        long room = (bytes + 15) / 16 * 16;
        if (!HasMiddleBits(room)) room += 256;
        if (BitOperations.IsPow2(room)) room += 16;
        return (nuint)room;
    }

    /// <summary>Whether a size has any of the bits from 256 to 32,768.</summary>
    public static bool HasMiddleBits(long bytes) => (bytes & 0xFF00) != 0;

    [GeneratedRegex(@"layout\(std430, binding = (\d+)\)\s*readonly buffer (\w+)\s*\{\s*(vec4|uvec4|uvec2|uint) (\w+)\[\];\s*\};")]
    private static partial Regex Block { get; }

    /// <summary>The text of a stage that reads its buffers so. They stand before all other textures, where <see cref="EvenFilters"/> looks for them.</summary>
    public static string In(string text) {
        var first = new StringBuilder();
        foreach (var block in Block.Matches(text).DistinctBy(static m => m.Value).ToArray()) {
            var (binding, name, type, member) = (int.Parse(block.Groups[1].ValueSpan), block.Groups[2].Value, block.Groups[3].Value, block.Groups[4].Value);
            first.Append($"layout(binding = {FirstUnit + binding}) uniform {(type == "vec4" ? "" : "u")}samplerBuffer {name};\n");
            text = text.Replace(block.Value, "");
            text = Fetched(text, member, name, type switch { "uint" => ".x", "uvec2" => ".xy", _ => "" });
        }
        return text.Insert(text.IndexOf("#define engine_", StringComparison.Ordinal), first.ToString());
    }

    // "lamps[i * 2]" becomes "texelFetch(Lamps, int(i * 2))".
    static string Fetched(string text, string member, string name, string part) {
        var made = new StringBuilder(text.Length + 256);
        string begin = member + "[";
        int from = 0;
        for (int at; (at = text.IndexOf(begin, from, StringComparison.Ordinal)) >= 0;) {
            if (at > 0 && (char.IsAsciiLetterOrDigit(text[at - 1]) || text[at - 1] == '_')) { made.Append(text, from, at + 1 - from); from = at + 1; continue; }
            int end = at + begin.Length;
            for (int depth = 1; depth > 0; end++) depth += text[end] == '[' ? 1 : text[end] == ']' ? -1 : 0;
            made.Append(text, from, at - from).Append($"texelFetch({name}, int(")
                .Append(Fetched(text[(at + begin.Length)..(end - 1)], member, name, part)).Append("))").Append(part);
            from = end;
        }
        return made.Append(text, from, text.Length - from).ToString();
    }

    /// <summary>What the texels of the buffers in a text are like, by binding.</summary>
    public static Dictionary<int, SizedInternalFormat> FormatsIn(string text) =>
        Block.Matches(text).DistinctBy(static m => m.Groups[1].Value)
            .ToDictionary(static m => int.Parse(m.Groups[1].ValueSpan), static m => FormatOf(m.Groups[3].Value));

    static SizedInternalFormat FormatOf(string type) => type switch {
        "vec4" => SizedInternalFormat.Rgba32f, "uvec4" => SizedInternalFormat.Rgba32ui, "uvec2" => SizedInternalFormat.RG32ui, _ => SizedInternalFormat.R32ui
    };
}
