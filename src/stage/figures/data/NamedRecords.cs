/*
 * Reads a dictionary of records entry by entry, and leaves writing to MemoryPack's own
 * DictionaryFormatter. Reading goes through the count, then name and record by turns, with the
 * name read by the PackedText format.
 */
using Client.Base;
using MemoryPack;
using MemoryPack.Formatters;

namespace Client.Stage;

/// <summary>Records by name. Of two with one name the later counts.</summary>
sealed class NamedRecordsAttribute<T>
    : MemoryPackCustomFormatterAttribute<MemoryPackFormatter<Dictionary<string, T?>>, Dictionary<string, T?>>
    where T : class, IMemoryPackable<T> {
    static readonly Format format = new();

    public override MemoryPackFormatter<Dictionary<string, T?>> GetFormatter() => format;

    sealed class Format : MemoryPackFormatter<Dictionary<string, T?>> {
        readonly DictionaryFormatter<string, T?> own = new();
        readonly PackedTextAttribute.Format text = new();

        public override void Serialize<TBufferWriter>(ref MemoryPackWriter<TBufferWriter> writer, scoped ref Dictionary<string, T?>? value) =>
            own.Serialize(ref writer, ref value);

        public override void Deserialize(ref MemoryPackReader reader, scoped ref Dictionary<string, T?>? value) {
            if (!reader.TryReadCollectionHeader(out int count)) {
                // A null collection stays null and doesn't become an empty dictionary.
                value = null;
                return;
            }
            value = new(count);
            for (; count > 0; count--) {
                string? name = null;
                text.Deserialize(ref reader, ref name);
                // The indexer overwrites where Add would throw, which is how the later of two
                // equal names counts. The name is checked before its record is read; a null record
                // is kept under its name.
                value[name ?? throw new MemoryPackSerializationException("A record has no name")] = reader.ReadPackable<T>();
            }
        }
    }
}
