/*
 * Reads a MemoryPack string by its leading number: positive for UTF-16, below -1 for UTF-8, 0 for
 * empty and -1 for null. Writing is left to MemoryPack's own string writer.
 */
using System.Runtime.InteropServices;
using System.Text;
using MemoryPack;

namespace Client.UI;

/// <summary>Texts of states, in either form. The number of letters that stands beside the bytes isn't trusted.</summary>
sealed class StateTextAttribute : MemoryPackCustomFormatterAttribute<StateTextAttribute.Format, string> {
    static readonly Format format = new();

    public override Format GetFormatter() => format;

    public sealed class Format : MemoryPackFormatter<string> {
        static readonly UTF8Encoding strict = new(false, throwOnInvalidBytes: true);

        public override void Serialize<TBufferWriter>(ref MemoryPackWriter<TBufferWriter> writer, scoped ref string? value) => writer.WriteString(value);

        public override void Deserialize(ref MemoryPackReader reader, scoped ref string? value) {
            int head = reader.ReadUnmanaged<int>();
            if (head is -1 or 0) { value = head == 0 ? "" : null; return; }
            // Only the UTF-8 form has this second number; it is read to step over it.
            if (head < 0) reader.ReadUnmanaged<int>();
            // A head of 5 means 10 bytes of UTF-16, one of -4 means 3 bytes of UTF-8. As a long,
            // the doubling can't overflow before the check below.
            long length = head > 0 ? head * 2L : ~head;
            if (length > reader.Remaining) throw new MemoryPackSerializationException($"a text of {length} bytes goes beyond the end");
            var bytes = MemoryMarshal.CreateReadOnlySpan(ref reader.GetSpanReference((int)length), (int)length);
            value = head > 0 ? new(MemoryMarshal.Cast<byte, char>(bytes)) : strict.GetString(bytes);
            reader.Advance((int)length);
        }
    }
}
