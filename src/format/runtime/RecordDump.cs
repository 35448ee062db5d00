using System.Text;

namespace Format;

/// <summary>Builds the text of a record, field by field; what lies in it is indented one step deeper.</summary>
readonly struct RecordDump() {
    const int DepthLimit = 32;
    [ThreadStatic] static int depth;
    readonly StringBuilder text = new("\t");

    public RecordDump(Offset offset) : this() => text.Append($"Offset -- {offset.Value}, Length -- {offset.Length}\n");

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
