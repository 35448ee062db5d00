/*
 * Builds each root into a finished layer first, then joins the layers behind a table that holds
 * the position and length of each. One pass plans the positions, so that the file is allocated
 * once at its exact size; a second pass fills it.
 */
using System.Buffers.Binary;

namespace Format;

/// <summary>Writes data files, for tools that make content.</summary>
public static class DataFileWriter {
    const int Alignment = 16;

    /// <summary>A file with one layer for each root, in order.</summary>
    public static byte[] Write(params RecordSource[] roots) {
        var layers = roots.Select(root => new LayerWriter(root)).ToList();
        int end = DataFile.TablePosition + layers.Count * DataFile.TableEntry;
        var places = new int[layers.Count];
        for (int i = 0; i < layers.Count; i++) {
            // Rounds up to the next multiple of 16: 40 becomes 48, while 48 stays. The gaps stay
            // zero.
            places[i] = (end + Alignment - 1) & -Alignment;
            end = checked(places[i] + layers[i].Bytes.Length);
        }
        byte[] file = new byte[end];
        DataFile.MagicNumber.CopyTo(file, 0);
        PutInt(DataFile.MagicNumber.Length, layers.Count);
        for (int i = 0; i < layers.Count; i++) {
            int entry = DataFile.TablePosition + i * DataFile.TableEntry;
            PutInt(entry, places[i]);
            PutInt(entry + sizeof(int), layers[i].Bytes.Length);
            layers[i].Bytes.CopyTo(file.AsSpan(places[i]));
        }
        return file;

        void PutInt(int at, int value) => BinaryPrimitives.WriteInt32LittleEndian(file.AsSpan(at), value);
    }
}
