/*
 * Reads and writes a Curve in MemoryPack's binary form, null included. The attribute hands out one
 * shared Format, which keeps no state between calls. Serialize and Deserialize mirror each other:
 * header, two wrap modes as ints, then the keys as one block, so a change to one side must be made
 * to the other.
 */
using System.Runtime.InteropServices;
using Engine.Maths;
using MemoryPack;

namespace Client.Stage;

/// <summary>How a curve lies in a file: what it does before and after, then time, value and two slopes for each key.</summary>
sealed class CurveFormatAttribute : MemoryPackCustomFormatterAttribute<MemoryPackFormatter<Curve>, Curve> {
    static readonly Format format = new();

    public override MemoryPackFormatter<Curve> GetFormatter() => format;

    sealed class Format : MemoryPackFormatter<Curve> {
        /// <summary>
        /// Counts Before, After and the key array as one member each; Deserialize refuses a header
        /// with another count.
        /// </summary>
        const byte Members = 3;

        /// <summary>
        /// Keys are copied as raw memory, 16 bytes each, so the order and types of these fields are
        /// the file layout.
        /// </summary>
        [StructLayout(LayoutKind.Sequential)]
        struct Key { public float Time, Value, In, Out; }

        public override void Serialize<TBufferWriter>(ref MemoryPackWriter<TBufferWriter> writer, scoped ref Curve? value) {
            if (value == null) {
                writer.WriteNullObjectHeader();
                return;
            }
            writer.WriteUnmanagedWithObjectHeader(Members, (int)value.Before, (int)value.After);
            var keys = value.Keys.Select(static k => new Key { Time = k.Time, Value = k.Value, In = k.InTangent, Out = k.OutTangent });
            writer.WriteUnmanagedArray<Key>([.. keys]);
        }

        public override void Deserialize(ref MemoryPackReader reader, scoped ref Curve? value) {
            value = null;
            if (!reader.TryReadObjectHeader(out byte members)) return;
            if (members != Members) MemoryPackSerializationException.ThrowInvalidPropertyCount(typeof(Curve), Members, members);
            reader.ReadUnmanaged(out int before, out int after);
            // A null array gives a curve without keys, whereas a null header above leaves the
            // whole curve null.
            var keys = (reader.ReadUnmanagedArray<Key>() ?? []).Select(static k => new CurveKey(k.Time, k.Value, k.In, k.Out));
            value = new([.. keys]) { Before = (CurveWrap)before, After = (CurveWrap)after };
        }
    }
}
