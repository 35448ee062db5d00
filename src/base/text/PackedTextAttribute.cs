using System.Runtime.InteropServices;
using System.Text;
using MemoryPack;

namespace Client.Base;

/// <summary>
/// Texts in packed records, in either form. No length is trusted: the package itself reads outside of the data for some, which ends the process.
/// </summary>
[AttributeUsage(AttributeTargets.Field | AttributeTargets.Property)]
public sealed class PackedTextAttribute : MemoryPackCustomFormatterAttribute<PackedTextAttribute.Format, string> {
    static readonly Format format = new();

    public override Format GetFormatter() => format;

    /// <summary>For lists of texts, which take no attribute.</summary>
    public static void Register() => MemoryPackFormatterProvider.Register(format);

    public sealed class Format : MemoryPackFormatter<string> {
        static readonly UTF8Encoding strict = new(false, throwOnInvalidBytes: true);

        public override void Serialize<TBufferWriter>(ref MemoryPackWriter<TBufferWriter> writer, scoped ref string? value) => writer.WriteString(value);

        public override void Deserialize(ref MemoryPackReader reader, scoped ref string? value) {
            int head = reader.ReadUnmanaged<int>();
            if (head is -1 or 0) { value = head == 0 ? "" : null; return; }
            if (head < 0) reader.ReadUnmanaged<int>();
            long length = head > 0 ? head * 2L : ~head;
            if (length > reader.Remaining) throw new MemoryPackSerializationException($"a text of {length} bytes goes beyond the end");
            var bytes = MemoryMarshal.CreateReadOnlySpan(ref reader.GetSpanReference((int)length), (int)length);
            value = head > 0 ? new(MemoryMarshal.Cast<byte, char>(bytes)) : strict.GetString(bytes);
            reader.Advance((int)length);
        }
    }
}
