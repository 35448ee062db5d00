/*
 * Runs small shape programs through PostScriptFont and PostScriptOutline and compares the drawn
 * path as text. Each case is written in words, which Steps turns into bytes; List packs them into
 * the indexes of a tiny font built in memory. A null path means that the program must be refused
 * with InvalidDataException.
 */
using Engine.UI;

namespace Engine.Tests.Text;

/// <summary>Fonts whose shapes are small programs (.otf).</summary>
public sealed unsafe class PostScriptTests {
    /// <summary>
    /// The zero after the mask is its data: one byte holds up to eight stems, and the case with a
    /// mask has two, the second from the numbers right before it.
    /// </summary>
    static readonly Dictionary<string, byte[]> steps = new() {
        ["move"] = [21], ["across"] = [22], ["up"] = [4], ["line"] = [5], ["lines"] = [6],
        ["stems"] = [18], ["mask"] = [19, 0], ["turns"] = [31], ["upright"] = [26],
        ["flat"] = [12, 34], ["shared"] = [29], ["back"] = [11], ["end"] = [14],
    };

    /// <summary>
    /// Each path closes with a line to its start. In the second case 99 is dropped as the width,
    /// and the three lines alternate: 3 across, 4 up, 5 across. Shared steps are numbered from
    /// -107, so -107 calls the first and -106 the second, which calls itself.
    /// </summary>
    [Theory]
    [InlineData("10 20 move 5 0 line 0 7 line end", "M10,20 L15,20 L15,27 L10,20")]
    [InlineData("99 10 across 3 4 5 lines end", "M10,0 L13,0 L13,4 L18,4 L10,0")]                      // a width before the first move
    [InlineData("1 2 stems 3 4 mask 10 up 0 5 line end", "M0,10 L0,15 L0,10")]
    [InlineData("0 0 move 1 2 3 4 5 turns end", "M0,0 C1,0 3,3 8,7 L0,0")]                             // the last one leans
    [InlineData("0 0 move 9 1 2 3 4 upright end", "M0,0 C9,1 11,4 11,8 L0,0")]                         // the first one leans
    [InlineData("0 0 move -107 shared end", "M0,0 L7,7 L0,0")]
    [InlineData("0 0 move 1 2 3 4 5 6 7 flat end", "M0,0 C1,0 3,3 7,3 C12,3 18,0 25,0 L0,0")]
    [InlineData("0 0 move -106 shared", null)]                                                         // calls itself for ever
    [InlineData("move", null)]
    public void Shapes_are_drawn_by_their_steps(string program, string? drawn) {
        // The head, one name, where the shapes lie, no texts, the shared steps, the shapes.
        byte[] head = [1, 0, 4, 1, .. List([65]), .. List([28, 0, 0, 17]), 0, 0, .. List(Steps("7 7 line back"), Steps("-106 shared"))];
        // The shapes begin where the head ends. The 28 announces a number of two bytes, and only
        // the low one is filled in, so the head must stay under 256 bytes.
        head[Array.IndexOf(head, (byte)28) + 2] = (byte)head.Length;
        byte[] file = [.. head, .. List(Steps(program))];
        fixed (byte* start = file) {
            // A lambda may not use a fixed pointer, hence the copy. It is good only inside this
            // block.
            var data = start;
            var outline = new PostScriptOutline(new PostScriptFont(data, file.Length));
            if (drawn == null) Assert.Throws<InvalidDataException>(() => outline.Read(0));
            else {
                var lines = outline.Read(0)
                    .Select(v => v.type switch { 1 => $"M{v.x},{v.y}", 2 => $"L{v.x},{v.y}", _ => $"C{v.cx},{v.cy} {v.cx1},{v.cy1} {v.x},{v.y}" });
                Assert.Equal(drawn, string.Join(" ", lines));
            }
            // The bytes beyond the given length are still there in memory, so only a check against
            // the length can refuse the shortened head.
            for (int length = 0; length < head.Length; length++) Assert.Throws<InvalidDataException>(() => new PostScriptFont(data, length));
        }
    }

    // Numbers from -107 to 107 take a byte each.
    static byte[] Steps(string program) =>
        [.. program.Split(' ').SelectMany(word => steps.TryGetValue(word, out var step) ? step : [(byte)(int.Parse(word) + 139)])];

    /// <summary>
    /// Writes a count of two bytes, the size of an offset, and offsets from 1: items of 4 and 2
    /// bytes give 0 2 1 1 5 7. Offsets are single bytes, so the items may hold 254 bytes together.
    /// An empty index is just two zeros, which is why the head spells it out.
    /// </summary>
    static byte[] List(params byte[][] items) {
        var bytes = new List<byte> { 0, (byte)items.Length, 1, 1 };
        int end = 1;
        foreach (var item in items) bytes.Add((byte)(end += item.Length));
        return [.. bytes, .. items.SelectMany(i => i)];
    }
}
