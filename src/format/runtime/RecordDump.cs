using System.Text;

namespace Format;

/// <summary>Builds the text of a record, field by field; what lies in it is indented one step deeper.</summary>
readonly struct RecordDump() {
    readonly StringBuilder text = new("\t");

    public RecordDump(Offset offset) : this() => text.Append($"Offset -- {offset.Value}, Length -- {offset.Length}\n");

    public RecordDump Add(string name, string type, object? value, bool listed = true) {
        if (listed) text.Append($"{name} -- {type}:\n\t{ExportStringFormatter.Format(value)}\n");
        return this;
    }

    public override string ToString() => text.Replace("\n", "\n\t").ToString();
}
