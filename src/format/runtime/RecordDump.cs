using System.Text;

namespace Format;

/// <summary>Builds the text of a record, field by field; what lies in it is indented one step deeper.</summary>
readonly struct RecordDump() {
    const int DepthLimit = 32, LettersPerByte = 50;
    [ThreadStatic] static int depth;
    [ThreadStatic] static long room;                    // letters that its text may still take
    readonly StringBuilder text = new("\t");

    public RecordDump(Offset offset) : this() {
        if (depth == 0) room = (long)LettersPerByte * offset.Length;
        text.Append($"Offset -- {offset.Value}, Length -- {offset.Length}\n");
    }

    /// <summary>All lists of a damaged file can lead to the same other one: together they would have no end.</summary>
    public static string Counted(object? part, string text) =>
        depth == 0 || (room -= part is StringOffset or IFormattable ? text.Length + 1 : 1) >= 0 ? text
            : throw new FormatException("its lists have more in them than a file of this size can hold");

    public RecordDump Add(string name, string type, object? value, bool listed = true) {
        if (!listed) return this;
        text.Append($"{name} -- {type}:\n\t");
        if (depth < DepthLimit) {
            depth++;
            try { text.Append(ExportStringFormatter.Format(value)); } finally { depth--; }
        } else text.Append('…');                        // objects of a damaged file can be their own parents
        text.Append('\n');
        return this;
    }

    public override string ToString() => text.Replace("\n", "\n\t").ToString();
}
